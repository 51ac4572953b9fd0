create table weread_accounts (
  id text primary key not null,
  api_key_ref text,
  open_method text,
  sync_mode text,
  status text,
  message text,
  last_sync_at text,
  last_test_at text,
  updated_at text not null
);

create table weread_books (
  book_id text not null unique,
  title text not null,
  author text,
  cover text,
  intro text,
  review_count integer not null default 0,
  note_count integer default 0,
  bookmark_count integer not null default 0,
  reading_progress integer default 0,
  marked_status integer,
  sort integer,
  current_chapter_uid integer,
  current_chapter_offset integer,
  reading_time integer,
  record_reading_time integer,
  last_read_at integer,
  synced_at text,
  updated_at text not null,
  fts_key integer primary key
);

create table weread_chapters (
  book_id text not null references weread_books(book_id) on delete cascade,
  chapter_uid integer not null,
  chapter_idx integer not null,
  title text not null default '',
  level integer,
  primary key (book_id, chapter_uid)
);

create table weread_highlights (
  id integer primary key,
  book_id text not null references weread_books(book_id) on delete cascade,
  chapter_uid integer not null,
  "range" text,
  mark_text text not null,
  create_time integer not null default 0
);
create index weread_highlights_book on weread_highlights(book_id);

create table weread_thoughts (
  book_id text not null references weread_books(book_id) on delete cascade,
  review_id text not null,
  user_vid integer,
  chapter_uid integer,
  chapter_name text,
  "range" text,
  abstract text,
  content text not null,
  create_time integer not null default 0,
  primary key (book_id, review_id)
);

create table weread_reading_stats (
  id text primary key not null,
  mode text not null,
  period_start integer not null,
  source_base_time integer,
  data text not null,
  fetched_at text not null,
  updated_at text not null
);
