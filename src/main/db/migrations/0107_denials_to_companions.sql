-- Evidence counts "Not my experience", said to a companion, as a view.
-- What was made of these threads before is made anew. Their receipts stay, or their vectors would go with them.

update reading_memory_evidence_receipts set projector_version = ''
where target_id in (
  select c.annotation_id from comments c left join comments thought on thought.id = c.reply_to
  where c.author <> 'ai' and (thought.author = 'ai' or c.content like '%@%' or c.content like '%＠%')
    and c.content like '%not%'
);
