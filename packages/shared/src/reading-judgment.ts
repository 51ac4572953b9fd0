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
