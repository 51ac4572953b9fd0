import { getAssistantExecutionRunDetail, listAssistantExecutionRuns } from './agents/execution-queries.ts'
import { insertAssistantExecutionRun } from './agents/execution-repository.ts'
import { summarizeAssistantExecutions } from './agents/execution-summary.ts'
import { onOpenDatabase } from './on-open-database.ts'

export const recordAssistantExecutionRun = onOpenDatabase(insertAssistantExecutionRun)
export const queryAssistantExecutionRuns = onOpenDatabase(listAssistantExecutionRuns)
export const queryAssistantExecutionRunDetail = onOpenDatabase(getAssistantExecutionRunDetail)
export const queryAssistantExecutionSummary = onOpenDatabase(summarizeAssistantExecutions)
