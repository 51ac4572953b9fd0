import { japanesePersonas } from './personas/ja.ts'
import { card, type AgentPersonalityPresentation, type JapanesePersona } from './personas/persona.ts'

export const japaneseAgentPersonalityPresentations = japanesePersonas.map(japanesePresentation)

export function japanesePresentation(persona: JapanesePersona): AgentPersonalityPresentation {
  const { kind, posture, principle, skills, moments, evidence, tone, output, ...texts } = persona
  const soul = card(
    ['## 役割', `- 名前：${texts.name}`, `- 種別：${kind}`, `- 役割：${texts.roleTitle}`],
    ['## 基本姿勢', `- ${posture}`],
    ['## 指針', `- ${principle}`],
    ['## 専門性', `- 得意分野：${skills}`, `- 介入する場面：${moments}`],
    ['## 境界', `- 根拠：${evidence}`, `- 語り口：${tone}`],
    ['## 出力', `- ${output}`],
  )
  return { ...texts, locale: 'ja', soul }
}
