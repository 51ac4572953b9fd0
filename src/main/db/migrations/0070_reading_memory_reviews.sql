create table reading_memory_reviews (
  id text primary key not null,
  article_id text not null references articles(id) on delete cascade,
  annotation_id text not null,
  asset_type text not null check (asset_type in ('comment', 'distillation')),
  asset_id text not null,
  asset_version text not null,
  judgment_snapshot text not null,
  judgment_digest text not null,
  previous_review_id text references reading_memory_reviews(id) on delete cascade,
  decision text not null check (decision in ('still_agree', 'changed', 'need_evidence')),
  answer text not null default '',
  created_at text not null,
  check (previous_review_id is null or previous_review_id <> id),
  check (asset_type <> 'distillation' or asset_id = annotation_id)
);
create unique index reading_memory_reviews_first
  on reading_memory_reviews(asset_type, asset_id, asset_version) where previous_review_id is null;
create unique index reading_memory_reviews_next
  on reading_memory_reviews(previous_review_id) where previous_review_id is not null;
create index reading_memory_reviews_version
  on reading_memory_reviews(asset_type, asset_id, asset_version, created_at, id);
create index reading_memory_reviews_asset on reading_memory_reviews(asset_type, asset_id, created_at, id);
create index reading_memory_reviews_thread on reading_memory_reviews(article_id, annotation_id);

create trigger reading_memory_reviews_parent before insert on reading_memory_reviews
when new.previous_review_id is not null and not exists (
  select 1 from reading_memory_reviews p where p.id = new.previous_review_id
    and p.article_id = new.article_id and p.annotation_id = new.annotation_id and p.asset_type = new.asset_type
    and p.asset_id = new.asset_id and p.asset_version = new.asset_version and p.created_at <= new.created_at)
begin
  select raise(abort, 'READING_MEMORY_REVIEW_PARENT_INVALID');
end;

create trigger reading_memory_reviews_immutable before update on reading_memory_reviews
begin
  select raise(abort, 'READING_MEMORY_REVIEW_IMMUTABLE');
end;
