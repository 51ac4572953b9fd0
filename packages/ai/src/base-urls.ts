import { isHttpUrl } from '#shared/http-url.ts'
import { getAiHost, OFFICIAL_OPENAI_ORIGIN } from './host.ts'

/**
 * Used instead of an invalid base URL. A path such as "/v1" is appended later. It would turn "http:" into a valid URL
 * with the host "v1".
 */
const NO_ADDRESS = '?'

export function trimSlash(baseUrl: string): string {
  return isHttpUrl(baseUrl) ? baseUrl.trim().replace(/(?<!\/)\/+$/, '') : NO_ADDRESS
}

export function officialOpenAIBaseUrl(): string {
  return `${getAiHost().openAiOrigin()}/v1`
}

export function isOfficialOpenAIBase(baseUrl: string): boolean {
  const origin = URL.parse(baseUrl)?.origin
  return origin === OFFICIAL_OPENAI_ORIGIN || origin === getAiHost().openAiOrigin()
}

export function openAIBaseUrl(baseUrl: string): string {
  const trimmed = trimSlash(baseUrl)
  const base = isOfficialOpenAIBase(trimmed)
    ? trimmed.replace(OFFICIAL_OPENAI_ORIGIN, getAiHost().openAiOrigin())
    : trimmed
  return /\/v\d+(beta)?$/.test(base) ? base : `${base}/v1`
}

export function anthropicBaseUrl(baseUrl: string): string {
  const base = trimSlash(baseUrl)
  return /\/v\d+$/.test(base) ? base : `${base}/v1`
}

export function geminiBaseUrl(baseUrl: string): string {
  return `${trimSlash(baseUrl).replace(/\/v1beta$/, '')}/v1beta`
}
