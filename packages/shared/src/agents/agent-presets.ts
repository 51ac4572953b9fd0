import type { AgentPersonality } from './personas/persona.ts'
import { annotationAgentPersonalities } from './personas/zh-annotation.ts'
import { reviewAgentPersonalities } from './personas/zh-review.ts'

/** The twelve built-in personas: six reading companions, then six reviewers. */
export const agentPersonalities: readonly AgentPersonality[] = [
  ...annotationAgentPersonalities,
  ...reviewAgentPersonalities,
]
