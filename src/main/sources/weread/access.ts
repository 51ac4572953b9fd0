import { serviceOrigin } from '#main/app/service-origins.ts'
import { readWeReadAccess, type WeReadAccess } from '#main/store/store-weread.ts'
import { GATEWAY_TIMING, openGateway, type Gateway, type GatewayTiming } from './gateway.ts'

export interface ServiceOptions {
  signal?: AbortSignal
  timing?: Partial<GatewayTiming>
}

export const API_KEY_REQUIRED = 'WEREAD_API_KEY_REQUIRED'

export async function requireAccess(): Promise<WeReadAccess> {
  const access = await readWeReadAccess()
  if (!access.apiKey) throw new Error(API_KEY_REQUIRED)
  return access
}

export function gatewayFor({ apiKey }: { apiKey: string }, { signal, timing }: ServiceOptions): Gateway {
  return openGateway({
    origin: serviceOrigin('wereadGateway'),
    apiKey,
    signal,
    timing: { ...GATEWAY_TIMING, ...timing },
  })
}
