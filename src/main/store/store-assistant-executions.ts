import {
  getAssistantExecutionRunDetail,
  listAssistantExecutionRuns,
} from '#main/assistant/execution-queries.ts'
import { insertAssistantExecutionRun } from '#main/assistant/execution-repository.ts'
import { summarizeAssistantExecutions } from '#main/assistant/execution-summary.ts'
import { onOpenDatabase } from './on-open-database.ts'

export const recordAssistantExecutionRun = onOpenDatabase(insertAssistantExecutionRun)
export const queryAssistantExecutionRuns = onOpenDatabase(listAssistantExecutionRuns)
export const queryAssistantExecutionRunDetail = onOpenDatabase(getAssistantExecutionRunDetail)
export const queryAssistantExecutionSummary = onOpenDatabase(summarizeAssistantExecutions)
