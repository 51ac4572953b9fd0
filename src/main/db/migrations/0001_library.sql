-- fts_key ties a row to its full-text row. It is declared because VACUUM may renumber implicit row ids.

create table user_profiles (
  id text primary key not null,
  nickname text not null,
  username text not null,
  avatar text not null,
  annotation_color text not null,
  updated_at text not null
);

create table app_settings (
  id text primary key not null,
  ui_language text not null default 'zh-CN',
  theme_id text not null default 'system',
  sound_effects_enabled integer not null default 1,
  sound_effects_volume real not null default 0.7,
  app_lock_enabled integer not null default 0,
  app_lock_locked integer not null default 0,
  app_lock_lock_on_startup integer not null default 0,
  app_lock_shortcut text,
  library_page_size integer,
  library_content_sources text,
  default_provider_id text,
  reading_assistant_provider_id text,
  review_assistant_provider_id text,
  bilingual_translation_provider_id text,
  bilingual_translation_target_language text not null default 'zh-CN',
  bilingual_translation_style text not null default 'dashedLine',
  bilingual_translation_ai_context_aware integer not null default 0,
  message_send_shortcut text not null default 'enter',
  selection_action_shortcuts text,
  save_article_images integer not null default 0,
  reading_memory_remote_consent integer not null default 0,
  developer_mode_enabled integer not null default 0,
  log_retention_days integer not null default 90,
  onboarding_completed_at text,
  last_seen_version text,
  annotation_memory_backfill_version text,
  updated_at text not null
);

create table providers (
  id text primary key not null,
  name text not null,
  type text not null,
  preset_id text,
  logo text,
  base_url text not null,
  api_key text not null default '',
  api_key_ref text,
  model_name text not null,
  model_names text,
  model_input_mode text not null default 'list',
  reasoning_effort text,
  created_at text not null,
  updated_at text not null
);

create table agents (
  id text primary key not null,
  kind text not null,
  preset_id text,
  enabled integer not null default 1,
  provider_id text not null references providers(id) on delete cascade,
  nickname text not null,
  username text not null,
  avatar text not null,
  annotation_color text not null,
  annotation_density text not null,
  temperature real not null,
  soul text not null,
  created_at text not null,
  updated_at text not null
);
create index agents_provider on agents(provider_id);

create table secret_deletion_tasks (
  secret_ref text primary key not null,
  created_at text not null
);

create table articles (
  id text not null unique,
  url text not null default '',
  canonical_url text not null default '',
  source_type text not null default 'web',
  title text not null default '',
  byline text,
  excerpt text,
  site_name text,
  site_icon_url text,
  theme_color text,
  content_hash text,
  ebook_metadata text,
  pdf_metadata text,
  text_metadata text,
  reading_progress text,
  reader_chat_state text,
  created_at text not null,
  updated_at text not null,
  fts_key integer primary key,
  search_text text generated always as (
    title || ' ' || coalesce(byline, '') || ' ' || coalesce(site_name, '') || ' ' || coalesce(excerpt, '')
    || ' ' || url || ' ' || canonical_url
    || ' ' || coalesce(ebook_metadata, '') || ' ' || coalesce(pdf_metadata, '') || ' ' || coalesce(text_metadata, '')
  ) virtual
);
create index articles_updated on articles(updated_at);
create index articles_source on articles(source_type, created_at desc, title, id);
create index articles_recent on articles(source_type, updated_at);
create index articles_url on articles(url);
create index articles_canonical_url on articles(canonical_url);

create table article_bodies (
  article_id text primary key not null references articles(id) on delete cascade,
  lead_image_url text,
  content_html text,
  ebook_chapters text,
  ebook_index text,
  focus_co_reading_plan text
);

create table annotations (
  id text not null unique,
  article_id text not null references articles(id) on delete cascade,
  anchor text not null,
  author text not null,
  annotation_type text,
  reading_intent text,
  move_type text,
  why_here text,
  evidence_used text,
  confidence text,
  should_show integer,
  color text not null default '',
  agent_id text,
  agent_username text,
  agent_nickname text,
  agent_avatar text,
  agent_annotation_color text,
  user_id text,
  user_username text,
  user_nickname text,
  user_avatar text,
  user_annotation_color text,
  distillation_status text,
  distillation_content text,
  distillation_published_at text,
  distillation_updated_at text,
  distillation_revision text not null default 'initial',
  distillation_review_sessions text,
  created_at text not null,
  updated_at text not null,
  fts_key integer primary key,
  distillation_listed integer generated always as (
    distillation_status = 'published'
    and trim(distillation_content, char(9,10,11,12,13,32,160,5760,8192,8193,8194,
      8195,8196,8197,8198,8199,8200,8201,8202,8232,8233,8239,8287,12288,65279)) <> ''
  ) virtual
);
create index annotations_article on annotations(article_id, id, distillation_status);
create index annotations_listed
  on annotations(distillation_updated_at desc, updated_at desc, id desc) where distillation_listed = 1;
create index annotations_sessions on annotations(article_id) where distillation_review_sessions is not null;

create table comments (
  id text primary key not null,
  annotation_id text not null references annotations(id) on delete cascade,
  author text not null,
  agent_id text,
  agent_username text,
  agent_nickname text,
  agent_avatar text,
  agent_annotation_color text,
  user_id text,
  user_username text,
  user_nickname text,
  user_avatar text,
  user_annotation_color text,
  content text not null default '',
  asset_revision text not null default 'initial',
  created_at text not null,
  reply_to text,
  reading_intent text,
  review_label text,
  assistant_progress text,
  pending integer
);
create index comments_annotation on comments(annotation_id, created_at, id);

create table article_source_cleanup_tasks (
  article_id text primary key not null,
  source_type text not null,
  created_at text not null
);

create table article_translations (
  id text primary key not null,
  article_id text not null references articles(id) on delete cascade,
  source_id text not null,
  source_content_hash text not null,
  target_language text not null,
  prompt_version integer not null,
  provider_id text,
  provider_name text,
  model_name text,
  status text not null,
  error text,
  created_at text not null,
  updated_at text not null
);
create unique index article_translations_current_idx
  on article_translations(article_id, source_id, source_content_hash, target_language, prompt_version);

create table article_translation_segments (
  id text primary key not null,
  translation_id text not null references article_translations(id) on delete cascade,
  source_block_id text not null,
  source_text_hash text not null,
  source_text text not null,
  translated_text text,
  status text not null,
  error text,
  order_index integer not null,
  created_at text not null,
  updated_at text not null
);
create unique index article_translation_segments_block_idx
  on article_translation_segments(translation_id, source_block_id);
create index article_translation_segments_order on article_translation_segments(translation_id, order_index);
