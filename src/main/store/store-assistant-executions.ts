// The way in to the record of agent runs.

export { getAssistantExecutionRunDetail, listAssistantExecutionRuns } from './agents/execution-queries.ts'
export { insertAssistantExecutionRun } from './agents/execution-repository.ts'
export { summarizeAssistantExecutions } from './agents/execution-summary.ts'
