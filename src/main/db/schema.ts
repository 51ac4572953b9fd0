import { blob, integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core'
import { flag, json } from './columns.ts'

// The migrations define the tables; these objects only type the queries. They repeat every default, because
// drizzle writes NULL for an omitted column, and leave out `fts_key` and the computed columns.

const authorColumns = () => ({
  author: text('author').notNull(),
  agentId: text('agent_id'),
  agentUsername: text('agent_username'),
  agentNickname: text('agent_nickname'),
  agentAvatar: text('agent_avatar'),
  agentAnnotationColor: text('agent_annotation_color'),
  userId: text('user_id'),
  userUsername: text('user_username'),
  userNickname: text('user_nickname'),
  userAvatar: text('user_avatar'),
  userAnnotationColor: text('user_annotation_color'),
})

export const userProfiles = sqliteTable('user_profiles', {
  id: text('id').primaryKey(),
  nickname: text('nickname').notNull(),
  username: text('username').notNull(),
  avatar: text('avatar').notNull(),
  annotationColor: text('annotation_color').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const appSettings = sqliteTable('app_settings', {
  id: text('id').primaryKey(),
  uiLanguage: text('ui_language').notNull().default('zh-CN'),
  themeId: text('theme_id').notNull().default('system'),
  soundEffectsEnabled: flag('sound_effects_enabled').notNull().default(true),
  soundEffectsVolume: real('sound_effects_volume').notNull().default(0.7),
  appLockEnabled: flag('app_lock_enabled').notNull().default(false),
  appLockLocked: flag('app_lock_locked').notNull().default(false),
  appLockLockOnStartup: flag('app_lock_lock_on_startup').notNull().default(false),
  appLockShortcut: text('app_lock_shortcut'),
  libraryPageSize: integer('library_page_size'),
  libraryContentSources: json('library_content_sources'),
  defaultProviderId: text('default_provider_id'),
  readingAssistantProviderId: text('reading_assistant_provider_id'),
  reviewAssistantProviderId: text('review_assistant_provider_id'),
  bilingualTranslationProviderId: text('bilingual_translation_provider_id'),
  bilingualTranslationTargetLanguage: text('bilingual_translation_target_language')
    .notNull()
    .default('zh-CN'),
  bilingualTranslationStyle: text('bilingual_translation_style').notNull().default('dashedLine'),
  bilingualTranslationAiContextAware: flag('bilingual_translation_ai_context_aware').notNull().default(false),
  messageSendShortcut: text('message_send_shortcut').notNull().default('enter'),
  selectionActionShortcuts: json('selection_action_shortcuts'),
  saveArticleImages: flag('save_article_images').notNull().default(false),
  readingMemoryRemoteConsent: flag('reading_memory_remote_consent').notNull().default(false),
  developerModeEnabled: flag('developer_mode_enabled').notNull().default(false),
  logRetentionDays: integer('log_retention_days').notNull().default(90),
  onboardingCompletedAt: text('onboarding_completed_at'),
  lastSeenVersion: text('last_seen_version'),
  annotationMemoryBackfillVersion: text('annotation_memory_backfill_version'),
  updatedAt: text('updated_at').notNull(),
  telemetryEnabled: flag('telemetry_enabled').notNull().default(true),
})

export const providers = sqliteTable('providers', {
  id: text('id').primaryKey(),
  name: text('name').notNull(),
  type: text('type').notNull(),
  presetId: text('preset_id'),
  logo: text('logo'),
  baseUrl: text('base_url').notNull(),
  apiKey: text('api_key').notNull().default(''),
  apiKeyRef: text('api_key_ref'),
  modelName: text('model_name').notNull(),
  modelNames: json('model_names'),
  modelInputMode: text('model_input_mode').notNull().default('list'),
  reasoningEffort: text('reasoning_effort'),
  createdAt: text('created_at').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const agents = sqliteTable('agents', {
  id: text('id').primaryKey(),
  kind: text('kind').notNull(),
  presetId: text('preset_id'),
  enabled: flag('enabled').notNull().default(true),
  providerId: text('provider_id').notNull(),
  nickname: text('nickname').notNull(),
  username: text('username').notNull(),
  avatar: text('avatar').notNull(),
  annotationColor: text('annotation_color').notNull(),
  annotationDensity: text('annotation_density').notNull(),
  temperature: real('temperature').notNull(),
  soul: text('soul').notNull(),
  createdAt: text('created_at').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const secretDeletionTasks = sqliteTable('secret_deletion_tasks', {
  secretRef: text('secret_ref').primaryKey(),
  createdAt: text('created_at').notNull(),
})

export const articles = sqliteTable('articles', {
  id: text('id').notNull(),
  url: text('url').notNull().default(''),
  canonicalUrl: text('canonical_url').notNull().default(''),
  sourceType: text('source_type').notNull().default('web'),
  title: text('title').notNull().default(''),
  byline: text('byline'),
  excerpt: text('excerpt'),
  siteName: text('site_name'),
  siteIconUrl: text('site_icon_url'),
  themeColor: text('theme_color'),
  contentHash: text('content_hash'),
  ebookMetadata: json('ebook_metadata'),
  pdfMetadata: json('pdf_metadata'),
  textMetadata: json('text_metadata'),
  readingProgress: json('reading_progress'),
  readerChatState: json('reader_chat_state'),
  createdAt: text('created_at').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const articleBodies = sqliteTable('article_bodies', {
  articleId: text('article_id').primaryKey(),
  leadImageUrl: text('lead_image_url'),
  contentHtml: text('content_html'),
  ebookChapters: json('ebook_chapters'),
  ebookIndex: json('ebook_index'),
  focusCoReadingPlan: json('focus_co_reading_plan'),
})

export const annotations = sqliteTable('annotations', {
  id: text('id').notNull(),
  articleId: text('article_id').notNull(),
  anchor: json('anchor').notNull(),
  ...authorColumns(),
  annotationType: text('annotation_type'),
  readingIntent: text('reading_intent'),
  moveType: text('move_type'),
  whyHere: text('why_here'),
  evidenceUsed: json('evidence_used'),
  confidence: text('confidence'),
  shouldShow: flag('should_show'),
  color: text('color').notNull().default(''),
  distillationStatus: text('distillation_status'),
  distillationContent: text('distillation_content'),
  distillationPublishedAt: text('distillation_published_at'),
  distillationUpdatedAt: text('distillation_updated_at'),
  distillationRevision: text('distillation_revision').notNull().default('initial'),
  distillationReviewSessions: json('distillation_review_sessions'),
  createdAt: text('created_at').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const comments = sqliteTable('comments', {
  id: text('id').primaryKey(),
  annotationId: text('annotation_id').notNull(),
  ...authorColumns(),
  content: text('content').notNull().default(''),
  assetRevision: text('asset_revision').notNull().default('initial'),
  createdAt: text('created_at').notNull(),
  replyTo: text('reply_to'),
  readingIntent: text('reading_intent'),
  reviewLabel: text('review_label'),
  assistantProgress: json('assistant_progress'),
  pending: flag('pending'),
})

export const articleSourceCleanupTasks = sqliteTable('article_source_cleanup_tasks', {
  articleId: text('article_id').primaryKey(),
  sourceType: text('source_type').notNull(),
  createdAt: text('created_at').notNull(),
})

export const articleTranslations = sqliteTable('article_translations', {
  id: text('id').primaryKey(),
  articleId: text('article_id').notNull(),
  sourceId: text('source_id').notNull(),
  sourceContentHash: text('source_content_hash').notNull(),
  targetLanguage: text('target_language').notNull(),
  promptVersion: integer('prompt_version').notNull(),
  providerId: text('provider_id'),
  providerName: text('provider_name'),
  modelName: text('model_name'),
  status: text('status').notNull(),
  error: text('error'),
  createdAt: text('created_at').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const articleTranslationSegments = sqliteTable('article_translation_segments', {
  id: text('id').primaryKey(),
  translationId: text('translation_id').notNull(),
  sourceBlockId: text('source_block_id').notNull(),
  sourceTextHash: text('source_text_hash').notNull(),
  sourceText: text('source_text').notNull(),
  translatedText: text('translated_text'),
  status: text('status').notNull(),
  error: text('error'),
  orderIndex: integer('order_index').notNull(),
  createdAt: text('created_at').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const collections = sqliteTable('collections', {
  id: text('id').notNull(),
  name: text('name').notNull(),
  desc: text('desc'),
  createdAt: text('created_at').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const collectionMembers = sqliteTable('collection_members', {
  collectionId: text('collection_id').notNull(),
  memberKind: text('member_kind').notNull(),
  memberId: text('member_id').notNull(),
  addedAt: text('added_at').notNull(),
})

export const libraryPins = sqliteTable('library_pins', {
  targetKind: text('target_kind').notNull(),
  targetId: text('target_id').notNull(),
  pinnedAt: text('pinned_at').notNull(),
})

export const wereadAccounts = sqliteTable('weread_accounts', {
  id: text('id').primaryKey(),
  apiKeyRef: text('api_key_ref'),
  openMethod: text('open_method'),
  syncMode: text('sync_mode'),
  status: text('status'),
  message: text('message'),
  lastSyncAt: text('last_sync_at'),
  lastTestAt: text('last_test_at'),
  updatedAt: text('updated_at').notNull(),
})

export const wereadBooks = sqliteTable('weread_books', {
  bookId: text('book_id').notNull(),
  title: text('title').notNull(),
  author: text('author'),
  cover: text('cover'),
  intro: text('intro'),
  reviewCount: integer('review_count').notNull().default(0),
  noteCount: integer('note_count').default(0),
  bookmarkCount: integer('bookmark_count').notNull().default(0),
  readingProgress: integer('reading_progress').default(0),
  markedStatus: integer('marked_status'),
  sort: integer('sort'),
  currentChapterUid: integer('current_chapter_uid'),
  currentChapterOffset: integer('current_chapter_offset'),
  readingTime: integer('reading_time'),
  recordReadingTime: integer('record_reading_time'),
  lastReadAt: integer('last_read_at'),
  syncedAt: text('synced_at'),
  updatedAt: text('updated_at').notNull(),
})

export const wereadChapters = sqliteTable('weread_chapters', {
  bookId: text('book_id').notNull(),
  chapterUid: integer('chapter_uid').notNull(),
  chapterIdx: integer('chapter_idx').notNull(),
  title: text('title').notNull().default(''),
  level: integer('level'),
})

export const wereadHighlights = sqliteTable('weread_highlights', {
  id: integer('id').primaryKey(),
  bookId: text('book_id').notNull(),
  chapterUid: integer('chapter_uid').notNull(),
  range: text('range'),
  markText: text('mark_text').notNull(),
  createTime: integer('create_time').notNull().default(0),
})

export const wereadThoughts = sqliteTable('weread_thoughts', {
  bookId: text('book_id').notNull(),
  reviewId: text('review_id').notNull(),
  userVid: integer('user_vid'),
  chapterUid: integer('chapter_uid'),
  chapterName: text('chapter_name'),
  range: text('range'),
  abstract: text('abstract'),
  content: text('content').notNull(),
  createTime: integer('create_time').notNull().default(0),
})

export const wereadReadingStats = sqliteTable('weread_reading_stats', {
  id: text('id').primaryKey(),
  mode: text('mode').notNull(),
  periodStart: integer('period_start').notNull(),
  sourceBaseTime: integer('source_base_time'),
  data: json('data').notNull(),
  fetchedAt: text('fetched_at').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const assistantExecutionRuns = sqliteTable('assistant_execution_runs', {
  id: text('id').primaryKey(),
  createdAt: text('created_at').notNull(),
  agentId: text('agent_id').notNull(),
  agentUsername: text('agent_username'),
  agentNickname: text('agent_nickname'),
  taskType: text('task_type').notNull(),
  requestedMode: text('requested_mode').notNull(),
  effectiveMode: text('effective_mode').notNull(),
  providerId: text('provider_id').notNull(),
  providerName: text('provider_name').notNull(),
  modelName: text('model_name').notNull(),
  status: text('status').notNull(),
  fallbackReason: text('fallback_reason'),
  inputTokens: integer('input_tokens'),
  outputTokens: integer('output_tokens'),
  reasoningTokens: integer('reasoning_tokens'),
  cachedInputTokens: integer('cached_input_tokens'),
  cacheWriteTokens: integer('cache_write_tokens'),
  totalTokens: integer('total_tokens'),
  estimatedCostMicros: integer('estimated_cost_micros'),
  currency: text('currency'),
  durationMs: integer('duration_ms'),
  stepCount: integer('step_count').notNull().default(0),
  traceJson: json('trace_json'),
})

export const modelPriceRecords = sqliteTable('model_price_records', {
  id: text('id').primaryKey(),
  providerId: text('provider_id').notNull(),
  modelId: text('model_id').notNull(),
  inputCostPerMillion: real('input_cost_per_million'),
  outputCostPerMillion: real('output_cost_per_million'),
  cacheReadCostPerMillion: real('cache_read_cost_per_million'),
  cacheWriteCostPerMillion: real('cache_write_cost_per_million'),
  currency: text('currency').notNull().default('USD'),
  source: text('source').notNull(),
  fetchedAt: text('fetched_at'),
  updatedAt: text('updated_at').notNull(),
})

export const telemetryState = sqliteTable('telemetry_state', {
  id: text('id').primaryKey(),
  installId: text('install_id').notNull(),
  lastHeartbeatDay: text('last_heartbeat_day'),
  updatedAt: text('updated_at').notNull(),
})

export const readingMemoryEntries = sqliteTable('reading_memory_entries', {
  id: text('id').notNull(),
  articleId: text('article_id').notNull(),
  kind: text('kind').notNull(),
  scope: text('scope').notNull(),
  visibility: text('visibility').notNull(),
  payloadVersion: integer('payload_version').notNull(),
  chapterId: text('chapter_id'),
  segmentId: text('segment_id'),
  paragraphId: text('paragraph_id'),
  textStart: integer('text_start'),
  textEnd: integer('text_end'),
  agentId: text('agent_id'),
  readerId: text('reader_id'),
  sourceType: text('source_type').notNull(),
  sourceId: text('source_id'),
  sourceAnnotationId: text('source_annotation_id'),
  sourceCommentId: text('source_comment_id'),
  sourceTaskId: text('source_task_id'),
  sourceEntryIds: json('source_entry_ids').notNull(),
  supersedesEntryId: text('supersedes_entry_id'),
  anchor: json('anchor'),
  payload: json('payload').notNull(),
  createdAt: text('created_at').notNull(),
  updatedAt: text('updated_at').notNull(),
  deletedAt: text('deleted_at'),
  deletionReason: text('deletion_reason'),
})

export const readingMemoryProjections = sqliteTable('reading_memory_projections', {
  id: text('id').primaryKey(),
  articleId: text('article_id').notNull(),
  viewType: text('view_type').notNull(),
  viewKey: text('view_key').notNull(),
  payload: json('payload').notNull(),
  sourceEntryIds: json('source_entry_ids').notNull(),
  updatedAt: text('updated_at').notNull(),
})

export const readingMemoryProjectionJobs = sqliteTable('reading_memory_projection_jobs', {
  targetType: text('target_type').notNull(),
  targetId: text('target_id').notNull(),
  articleId: text('article_id').notNull(),
  sourceVersion: text('source_version').notNull(),
  operation: text('operation').notNull(),
  queuedAt: text('queued_at').notNull(),
  attemptCount: integer('attempt_count').notNull().default(0),
  availableAt: text('available_at').notNull(),
  lastErrorAt: text('last_error_at'),
})

export const readingMemoryEvidenceReceipts = sqliteTable('reading_memory_evidence_receipts', {
  targetType: text('target_type').notNull(),
  targetId: text('target_id').notNull(),
  articleId: text('article_id').notNull(),
  sourceVersion: text('source_version').notNull(),
  projectorVersion: text('projector_version').notNull(),
  projectedAt: text('projected_at').notNull(),
})

export const readingMemoryEvidenceEntries = sqliteTable('reading_memory_evidence_entries', {
  id: text('id').notNull(),
  articleId: text('article_id').notNull(),
  targetType: text('target_type').notNull(),
  targetId: text('target_id').notNull(),
  assetType: text('asset_type').notNull(),
  sourceCommentId: text('source_comment_id'),
  sourceVersion: text('source_version').notNull(),
  projectorVersion: text('projector_version').notNull(),
  isJudgment: flag('is_judgment').notNull(),
  isUserAuthored: flag('is_user_authored').notNull(),
  searchText: text('search_text').notNull(),
  sourceCreatedAt: text('source_created_at').notNull(),
  sourceUpdatedAt: text('source_updated_at').notNull(),
})

export const readingMemoryEvidenceVectors = sqliteTable('reading_memory_evidence_vectors', {
  evidenceId: text('evidence_id').notNull(),
  modelVersion: text('model_version').notNull(),
  sourceVersion: text('source_version').notNull(),
  projectorVersion: text('projector_version').notNull(),
  dimension: integer('dimension').notNull(),
  vector: blob('vector', { mode: 'buffer' }).notNull(),
})

export const readingMemorySemanticState = sqliteTable('reading_memory_semantic_state', {
  id: integer('id').primaryKey(),
  activeModelVersion: text('active_model_version').notNull(),
})

export const readingMemoryReviews = sqliteTable('reading_memory_reviews', {
  id: text('id').primaryKey(),
  articleId: text('article_id').notNull(),
  annotationId: text('annotation_id').notNull(),
  assetType: text('asset_type').notNull(),
  assetId: text('asset_id').notNull(),
  assetVersion: text('asset_version').notNull(),
  judgmentSnapshot: text('judgment_snapshot').notNull(),
  judgmentDigest: text('judgment_digest').notNull(),
  previousReviewId: text('previous_review_id'),
  decision: text('decision').notNull(),
  answer: text('answer').notNull().default(''),
  createdAt: text('created_at').notNull(),
})

export const chatgptOauthAccounts = sqliteTable('chatgpt_oauth_accounts', {
  id: text('id').primaryKey(),
  hostId: text('host_id').notNull(),
  clientId: text('client_id'),
  credentialRef: text('credential_ref'),
  accountEmail: text('account_email'),
  accountName: text('account_name'),
  accountSubject: text('account_subject'),
  status: text('status').notNull().default('disconnected'),
  updatedAt: text('updated_at').notNull(),
  modelCapabilitiesJson: json('model_capabilities_json'),
})
