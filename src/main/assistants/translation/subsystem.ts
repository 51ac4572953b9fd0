import { lazy } from '#main/app/lazy.ts'

export type TranslationSubsystem = ReturnType<typeof createTranslationSubsystem>

/**
 * When the application quits, running translations are only aborted. Their unfinished blocks are marked as failed when
 * the translation is next read.
 */
export function createTranslationSubsystem() {
  const life = new AbortController()
  return {
    runtime: lazy(async () => (await import('./runtime.ts')).createArticleTranslationRuntime(life.signal)),
    dispose: () => life.abort(),
  }
}
