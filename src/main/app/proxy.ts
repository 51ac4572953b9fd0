import type { Dispatcher } from 'undici'
import { logError } from './logger.ts'
import { systemProxyFor } from './system-proxy.ts'

type Environment = Record<string, string | undefined>

/** The browser leaves these out by itself: local models and the sign-in's callback live there. */
const LOOPBACK = ['localhost', '127.0.0.1', '[::1]']

const variable = (env: Environment, name: string) => env[name] || env[name.toUpperCase()] || ''

/** As the browser reads the variables: `all_proxy` stands in, and the scheme may be left out. SOCKS is not spoken. */
function proxyOf(env: Environment, protocol: string): string | undefined {
  const given = variable(env, `${protocol.replace(':', '')}_proxy`) || variable(env, 'all_proxy')
  const url = URL.parse(given.includes('://') ? given : `http://${given}`)
  return url && /^https?:$/.test(url.protocol) ? url.href : undefined
}

const exemptions = (env: Environment) => [
  ...variable(env, 'no_proxy')
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean),
  ...LOOPBACK,
]

/** For a client with connections of its own: the proxy through which this address is asked, if any. */
export function proxyFor(url: URL, env: Environment = process.env): string | undefined {
  const port = url.port || (url.protocol === 'https:' ? '443' : '80')
  const isExempt = exemptions(env).some((entry) => {
    const domain = `.${entry.replace(/^\*?\./, '')}`
    return (
      entry === '*' || [url.hostname, `${url.hostname}:${port}`].some((host) => `.${host}`.endsWith(domain))
    )
  })
  return isExempt ? undefined : proxyOf(env, url.protocol)
}

const isAskedOfSystem = (env: Environment) =>
  !['http_proxy', 'https_proxy', 'all_proxy'].some((name) => variable(env, name)) &&
  !exemptions(env).includes('*')

/** What the system's own settings say, as the browser follows them. Variables go first. */
export const proxyOfSystemFor = async (url: URL): Promise<string | undefined> =>
  isAskedOfSystem(process.env) ? systemProxyFor(url) : undefined

/** Sends this thread's requests through the proxy that the environment names. One of the system's is for `fetch` only. */
export function installProxy(env: Environment = process.env): void {
  const [http_proxy, https_proxy] = [proxyOf(env, 'http:'), proxyOf(env, 'https:')]
  const exempt = exemptions(env)
  if (isAskedOfSystem(env) && process.platform !== 'linux') followSystem()
  if ((!http_proxy && !https_proxy) || exempt.includes('*')) return
  try {
    // An import would load Node's whole fetch client at every start, before the browser is launched.
    process
      .getBuiltinModule('node:http')
      .setGlobalProxyFromEnv({ http_proxy, https_proxy, no_proxy: exempt.join() })
  } catch {
    // Not its message, which quotes the address with its password.
    logError('app.proxy_refused', new Error('The proxy variables name no usable address'))
  }
}

/** Chooses the way of each request anew, for the settings may change while the application runs. */
function followSystem(): void {
  const ways = new Map<string | undefined, Dispatcher>()

  async function wayTo(url: URL): Promise<Dispatcher> {
    const [{ Agent, ProxyAgent }, proxy] = await Promise.all([import('undici'), systemProxyFor(url)])
    const way = ways.get(proxy) ?? (proxy ? new ProxyAgent({ uri: proxy, proxyTunnel: false }) : new Agent())
    ways.set(proxy, way)
    return way
  }

  const dispatch: Dispatcher['dispatch'] = (options, handler) => {
    void wayTo(new URL(options.origin ?? '')).then((way) => way.dispatch(options, handler))
    return true
  }
  // Here every fetch looks for its dispatcher. To set it by `undici` would load that at each start.
  Object.assign(globalThis, { [Symbol.for('undici.globalDispatcher.2')]: { dispatch } })
}
