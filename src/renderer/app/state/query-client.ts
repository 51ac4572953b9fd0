import { QueryClient, type QueryCacheNotifyEvent } from '@tanstack/react-query'

/** Every read crosses the bridge, not the network, so what the page believes about being online is ignored. */
export function createAppQueryClient() {
  return new QueryClient({
    defaultOptions: {
      queries: { retry: false, refetchOnWindowFocus: false, networkMode: 'always' },
      mutations: { networkMode: 'always' },
    },
  })
}

/** True when the event tells of data that was fetched or set under a key beginning with `prefix`. */
export function storedDataUnder(prefix: readonly string[], event: QueryCacheNotifyEvent) {
  return (
    event.type === 'updated' &&
    event.action.type === 'success' &&
    prefix.every((part, index) => event.query.queryKey[index] === part)
  )
}
