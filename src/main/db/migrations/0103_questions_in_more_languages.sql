-- Evidence tells questions to companions from views in Korean, Russian and Arabic, too.
-- What was made of these threads before is made anew.

delete from reading_memory_evidence_receipts
where target_id in (
  select c.annotation_id from comments c left join comments thought on thought.id = c.reply_to
  where c.author <> 'ai' and (thought.author = 'ai' or c.content like '%@%' or c.content like '%＠%')
    and c.content glob '*[а-яёА-ЯЁ؀-ۿ가-힣]*'
);
