/** A separately loaded part of the window's code, loaded once whoever asks first. */
export interface LazyModule<Module> {
  /** The module, once it has arrived. */
  loaded: () => Module | undefined
  /** Joins a load in flight; after a failure it starts afresh. */
  load: () => Promise<Module>
}

export function createLazyModule<Module>(importModule: () => Promise<Module>): LazyModule<Module> {
  let module: Module | undefined
  let loading: Promise<Module> | undefined

  const start = () =>
    importModule().then(
      (arrived) => (module = arrived),
      (error: unknown) => {
        loading = undefined
        throw error
      },
    )

  return { loaded: () => module, load: () => (loading ??= start()) }
}
