import { useEffect, useMemo } from 'react'
import { createStore, useStore } from 'zustand'
import { mergeAssistantRuns, type LiveAssistantRun } from './live-runs.ts'
import { bindAssistantRuns } from './runs-client.ts'

function createRunStore(articleId: string, scope: string) {
  const store = createStore<LiveAssistantRun[]>(() => [])
  return {
    store,
    bind: () =>
      bindAssistantRuns(articleId, (events, initial) =>
        store.setState((runs) => mergeAssistantRuns(runs, events, { articleId, scope }, initial), true),
      ),
    settle: (runKey: string) => store.setState((runs) => runs.filter((run) => run.runKey !== runKey), true),
  }
}

/** The live runs of one scope. `settle` drops a run whose answer the caller has taken in. */
export function useAssistantRuns(articleId: string, scope: string) {
  const { store, bind, settle } = useMemo(() => createRunStore(articleId, scope), [articleId, scope])
  useEffect(bind, [bind])
  return { runs: useStore(store), settle }
}
