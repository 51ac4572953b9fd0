import { setImmediate as nextTurn } from 'node:timers/promises'

/** Loads on the first call and shares the result, also a failure, with every later one. */
export function lazy<Module>(load: () => Promise<Module>): () => Promise<Module> {
  let loading: Promise<Module> | undefined
  return () => (loading ??= load())
}

/** For a large part of many: all in one turn of the event loop, they would hold up the windows. */
export async function inItsOwnTurn<Module>(load: () => Promise<Module>): Promise<Module> {
  await nextTurn()
  const loaded = await load()
  await nextTurn()
  return loaded
}
