import { appInfo } from '#main/app/environment.ts'
import { lazy } from '#main/app/lazy.ts'
import { logError, logInfo } from '#main/app/logger.ts'
import { serviceOrigin } from '#main/app/service-origins.ts'

/** The AI package, loaded on first use and told about the application. */
export const getAiModule = lazy(async () => {
  const ai = await import('#ai/index.ts')
  const { name, version } = appInfo()
  ai.setAiLogger({ info: logInfo, error: logError })
  ai.setAiHost({ userAgent: `${name}/${version}`, openAiOrigin: () => serviceOrigin('openai') })
  return ai
})
