export const startup = {
  library: '阅读库',
  agents: '助手',
  stats: '统计',
}
