const chinese = {
  solid: '基本站得住',
  mixed: '有亮点也有缺口',
  weak: '仍需补强',
  evidence: '证据',
  logic: '逻辑',
  coverage: '覆盖',
  clarity: '表达',
  actionability: '行动',
  high: '关键',
  medium: '一般',
  low: '轻微',
}

const english: typeof chinese = {
  solid: 'Solid',
  mixed: 'Mixed',
  weak: 'Needs work',
  evidence: 'Evidence',
  logic: 'Logic',
  coverage: 'Coverage',
  clarity: 'Clarity',
  actionability: 'Action',
  high: 'High',
  medium: 'Medium',
  low: 'Low',
}

/** The names of a review's stances, categories and severities. */
export function reviewItemLabels(language: string) {
  return language.startsWith('zh') ? chinese : english
}
