create table reading_memory_entries (
  id text not null unique,
  article_id text not null references articles(id) on delete cascade,
  kind text not null,
  scope text not null,
  visibility text not null,
  payload_version integer not null,
  chapter_id text,
  segment_id text,
  paragraph_id text,
  text_start integer,
  text_end integer,
  agent_id text,
  reader_id text,
  source_type text not null,
  source_id text,
  source_annotation_id text,
  source_comment_id text,
  source_task_id text,
  source_entry_ids text not null,
  supersedes_entry_id text,
  anchor text,
  payload text not null,
  created_at text not null,
  updated_at text not null,
  deleted_at text,
  deletion_reason text,
  fts_key integer primary key
);
create index reading_memory_entries_article on reading_memory_entries(article_id, created_at, id);
create index reading_memory_entries_supersedes
  on reading_memory_entries(supersedes_entry_id) where supersedes_entry_id is not null;

create virtual table reading_memory_entry_fts using fts5(
  entry_id unindexed, article_id unindexed, kind unindexed, scope unindexed, search_text, tokenize = 'unicode61'
);

create trigger reading_memory_entries_deleted after delete on reading_memory_entries
begin
  delete from reading_memory_entry_fts where rowid = old.fts_key;
end;

create table reading_memory_projections (
  id text primary key not null,
  article_id text not null references articles(id) on delete cascade,
  view_type text not null,
  view_key text not null,
  payload text not null,
  source_entry_ids text not null,
  updated_at text not null,
  unique (article_id, view_type, view_key)
);
