import { afterAll } from 'vitest'
import { startWeReadGateway } from '#tests/fixtures/weread-gateway.ts'
import { startWeReadSite } from '#tests/fixtures/weread-site.ts'

/** WeRead's gateway and site for all tests of a file; `env` points an application at them. */
export async function useWeRead() {
  const [gateway, site] = await Promise.all([startWeReadGateway(), startWeReadSite()])
  afterAll(() => [gateway, site].forEach((server) => server.close()))
  const origins = { wereadGateway: gateway.origin, wereadSite: site.origin }
  return { gateway, site, env: { VARELITH_SERVICE_ORIGINS: JSON.stringify(origins) } }
}
