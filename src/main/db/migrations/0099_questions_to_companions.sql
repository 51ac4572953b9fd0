-- Evidence no longer counts questions to companions as judgments, and knows a distillation that was written alone.
-- What was made of these threads before is made anew.

delete from reading_memory_evidence_receipts
where target_id in (
  select annotation_id from comments
  where author <> 'ai' and (reply_to is not null or content like '%@%' or content like '%＠%')
  union all
  select id from annotations where distillation_status = 'published'
);
