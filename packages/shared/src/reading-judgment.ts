import type { ModelFailure } from './model-failure.ts'
import type { ReadingEvidence } from './reading-memory.ts'

export const readingRelationKinds = ['same', 'complementary', 'opposite'] as const

export interface ReadingJudgmentClaim {
  text: string
  evidenceIds: string[]
}

export interface ReadingRelation {
  evidenceId: string
  relation: (typeof readingRelationKinds)[number]
  explanation: string
}

/** What a model made of the reader's evidence, after validation. */
export type ReadingJudgment =
  | {
      kind: 'library-answer'
      judgments: ReadingJudgmentClaim[]
      supporting: ReadingJudgmentClaim[]
      opposingOrLimiting: ReadingJudgmentClaim[]
      gaps: ReadingJudgmentClaim[]
    }
  | { kind: 'reading-relations' | 'evidence-comparison'; relations: ReadingRelation[] }

export type ReadingJudgmentInput =
  | { kind: 'reading-relations'; selection: string; question?: string; paragraph?: string }
  | { kind: 'library-answer'; question: string }
  /** The passage is what the judgment is about. */
  | { kind: 'evidence-comparison'; judgment: string; passage?: string }

export type ReadingJudgmentKind = ReadingJudgmentInput['kind']
export type LocalJudgmentReason = 'unconfigured' | 'no_evidence' | 'input_too_large' | 'failed'

/** A local result stands in for an answer that was not asked for, or failed: the evidence is shown alone. */
export type ReadingJudgmentResult = (
  | { state: 'generated'; output: ReadingJudgment }
  | { state: 'local'; reason: LocalJudgmentReason; failure?: ModelFailure }
) & {
  evidence: ReadingEvidence[]
  inputTruncated: boolean
  /** How many items left the machine, also when the request then failed. */
  sentEvidenceCount: number
}
