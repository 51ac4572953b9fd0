import type { Provider } from '#shared/providers.ts'

export const TEST_PROVIDER_BASE_URL = 'https://e2e.invalid/varelith-ai'

/** In a test of the running application, a provider at this address needs no key and is never called. */
export function isTestProvider(provider: Pick<Provider, 'baseUrl'> | undefined): boolean {
  return process.env['VARELITH_E2E'] === '1' && provider?.baseUrl === TEST_PROVIDER_BASE_URL
}
