import { describe, expect, test } from 'vitest'
import { uiLanguages } from '#shared/settings-types.ts'
import {
  agentPersonalityPresentations,
  localizedAgentPersonality,
  resolveAgentPersonalityPresentation,
  resolveAgentPublicIdentity,
  resolvePromptAgentIdentity,
} from './agent-presentations.ts'
import { agentPersonalities } from './agent-presets.ts'
import type { Agent } from './agents.ts'
import type { PersonaTexts } from './personas/persona.ts'

type Lengths = Partial<Record<keyof PersonaTexts, [least: number, most: number]>>

function expectLengths(texts: PersonaTexts, lengths: Lengths) {
  for (const [field, text] of Object.entries(texts)) {
    const [least, most] = Object.entries(lengths).find(([name]) => name === field)?.[1] ?? []
    if (least === undefined || most === undefined) continue
    expect(String(text).length, field).toBeGreaterThanOrEqual(least)
    expect(String(text).length, field).toBeLessThanOrEqual(most)
  }
}

/** Headings and bullet labels of a card, one text for each section. */
const outline = (soul: string) =>
  soul.split('\n\n').map((section) =>
    section
      .split('\n')
      .map((line, index) => (index === 0 ? line : (/^- ([^:：]{1,20})[:：]/.exec(line)?.[1] ?? '-')))
      .join('|'),
  )

test('every persona is presented once in each language, in the same order', () => {
  expect(agentPersonalities.map(({ kind }) => kind)).toEqual([
    ...Array<string>(6).fill('annotation'),
    ...Array<string>(6).fill('review'),
  ])
  expect(agentPersonalityPresentations.map(({ id, locale }) => `${locale} ${id}`)).toEqual(
    uiLanguages.flatMap((locale) => agentPersonalities.map(({ id }) => `${locale} ${id}`)),
  )
  expect(new Set(agentPersonalityPresentations.map(({ soul }) => soul)).size).toBe(36)
})

describe.for(agentPersonalities)('$id', (persona) => {
  const reads = persona.kind === 'annotation'
  const type = reads ? 'reading' : 'review'

  test('keeps its Chinese form', () => {
    expectLengths(persona, {
      roleTitle: [4, 5],
      description: [18, 25],
      introduction: [38, 54],
      selfIntroduction: [189, 273],
      sceneDescription: [22, 28],
      portraitPrompt: [116, 150],
      scenePrompt: [101, 131],
      soul: [399, 454],
    })
    expect(persona.introduction.startsWith(persona.name)).toBe(true)
    expect(persona.pinyin !== undefined).toBe(reads)
    expect(persona.soul).toContain(`- 名称：${persona.name}\n- 类型：${type}\n`)
    expect(outline(persona.soul)).toEqual([
      '## 角色身份|名称|类型|工作位置|服务对象',
      '## 核心气质|工作姿态|判断习惯|语言质感',
      '## 观点指引|-',
      '## 专业能力|主要能力|高价值介入点',
      '## 边界与约束|证据边界|语气边界|信息边界',
      '## 输出偏好|信息密度|句式|标注方式',
    ])
  })

  test('keeps its English form', () => {
    const english = localizedAgentPersonality(persona, 'en')
    expectLengths(english, {
      description: [72, 114],
      introduction: [125, 208],
      selfIntroduction: [623, 895],
      sceneDescription: [75, 105],
      portraitPrompt: [147, 187],
      soul: [1132, 1280],
    })
    expect(english).toMatchObject({ pinyin: undefined, scenePrompt: persona.scenePrompt, icon: persona.icon })
    expect(english.soul).toContain(`- Name: ${english.name}\n- Type: ${type}\n`)
    expect(outline(english.soul)).toEqual([
      '## Role Identity|Name|Type|Workspace|Serves',
      '## Core Temperament|Posture|Judgment habit|Voice',
      '## Guiding Principle|-',
      '## Professional Capabilities|Core skills|High-value moments',
      '## Boundaries & Constraints|Evidence|Tone|Information',
      '## Output Preferences|Density|Sentences|Phrasing',
    ])
  })

  test('keeps its Japanese form', () => {
    const japanese = localizedAgentPersonality(persona, 'ja')
    expectLengths(
      japanese,
      reads
        ? { description: [29, 37], introduction: [50, 59], selfIntroduction: [143, 158], soul: [259, 321] }
        : { description: [25, 32], introduction: [38, 49], selfIntroduction: [64, 80], soul: [259, 321] },
    )
    expect(japanese.introduction.startsWith(japanese.name.replace(' ', ''))).toBe(true)
    expect(japanese.pinyin).toMatch(/^[A-Za-z]+ [A-Za-z]+ \p{Script=Hiragana}+ \p{Script=Hiragana}+$/u)
    expect(japanese.soul).toContain(`- 名前：${japanese.name}\n- 種別：${persona.kind}\n`)
  })
})

describe('an agent', () => {
  const card = (locale: string) => resolveAgentPersonalityPresentation('logic-auditor', locale)?.soul ?? ''
  const agent: Agent = {
    id: 'a',
    kind: 'review',
    enabled: true,
    providerId: 'p',
    nickname: 'Own',
    username: 'own',
    avatar: 'O',
    annotationColor: '#000',
    annotationDensity: 'low',
    temperature: 0.5,
    soul: 'Own words',
    createdAt: '',
    updatedAt: '',
  }

  test.for<[string, Partial<Agent>, string, string]>([
    ['of a persona takes its handle', { presetId: 'reading-partner' }, 'ja', 'AoiTakahashi'],
    ['falls back to Chinese', { presetId: 'reading-partner' }, 'en-US', '林知微'],
    ['is known by its Chinese card', { presetId: '', soul: card('zh-CN') }, 'en', 'SimoneCarter'],
    ['is not known by a changed card', { soul: `${card('zh-CN')}\n` }, 'en', 'own'],
    ['is not known by an English card', { soul: card('en') }, 'en', 'own'],
    ['of an unknown persona stays itself', { presetId: 'other', soul: card('zh-CN') }, 'en', 'own'],
  ])('%s', ([, changes, locale, username]) => {
    expect(resolveAgentPublicIdentity({ ...agent, ...changes }, locale)).toMatchObject({
      username,
      avatar: 'O',
    })
  })

  test('of a persona speaks with that persona’s card, not with an edited one', () => {
    expect(resolvePromptAgentIdentity({ ...agent, presetId: 'logic-auditor' }, 'en').soul).toBe(card('en'))
    expect(resolvePromptAgentIdentity(agent, 'en').soul).toBe('Own words')
  })
})
