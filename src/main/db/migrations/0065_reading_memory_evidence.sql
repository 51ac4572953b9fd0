create table reading_memory_projection_jobs (
  target_type text not null check (target_type = 'annotation_thread'),
  target_id text not null,
  article_id text not null references articles(id) on delete cascade,
  source_version text not null,
  operation text not null check (operation in ('upsert', 'delete')),
  queued_at text not null,
  attempt_count integer not null default 0 check (attempt_count between 0 and 2147483647),
  available_at text not null,
  last_error_at text,
  primary key (target_type, target_id)
);
create index reading_memory_projection_jobs_queued
  on reading_memory_projection_jobs(queued_at, target_type, target_id);
create index reading_memory_projection_jobs_due
  on reading_memory_projection_jobs(available_at, queued_at, target_type, target_id);
create index reading_memory_projection_jobs_article on reading_memory_projection_jobs(article_id);

create table reading_memory_evidence_receipts (
  target_type text not null check (target_type = 'annotation_thread'),
  target_id text not null,
  article_id text not null references articles(id) on delete cascade,
  source_version text not null,
  projector_version text not null,
  projected_at text not null,
  primary key (target_type, target_id)
);
create index reading_memory_evidence_receipts_article
  on reading_memory_evidence_receipts(article_id, projector_version, target_id);

create table reading_memory_evidence_entries (
  id text not null unique,
  article_id text not null references articles(id) on delete cascade,
  target_type text not null,
  target_id text not null,
  asset_type text not null check (asset_type in ('annotation', 'comment', 'distillation')),
  source_comment_id text,
  source_version text not null,
  projector_version text not null,
  is_judgment integer not null check (is_judgment in (0, 1)),
  is_user_authored integer not null check (is_user_authored in (0, 1)),
  search_text text not null,
  source_created_at text not null,
  source_updated_at text not null,
  fts_key integer primary key,
  foreign key (target_type, target_id)
    references reading_memory_evidence_receipts(target_type, target_id) on delete cascade
);
create index reading_memory_evidence_entries_target
  on reading_memory_evidence_entries(target_type, target_id);
create index reading_memory_evidence_entries_article
  on reading_memory_evidence_entries(article_id, projector_version, asset_type, source_updated_at desc, id);

create virtual table reading_memory_evidence_fts using fts5(
  entry_id unindexed, article_id unindexed, asset_type unindexed, search_text, tokenize = 'trigram'
);

create trigger reading_memory_evidence_inserted after insert on reading_memory_evidence_entries
begin
  insert into reading_memory_evidence_fts(rowid, entry_id, article_id, asset_type, search_text)
  values (new.fts_key, new.id, new.article_id, new.asset_type, new.search_text);
end;

create trigger reading_memory_evidence_updated
after update of id, article_id, asset_type, search_text on reading_memory_evidence_entries
begin
  update reading_memory_evidence_fts
  set entry_id = new.id, article_id = new.article_id, asset_type = new.asset_type, search_text = new.search_text
  where rowid = old.fts_key;
end;

create trigger reading_memory_evidence_deleted after delete on reading_memory_evidence_entries
begin
  delete from reading_memory_evidence_fts where rowid = old.fts_key;
end;
