export const theme = {
  title: '主题',
  light: '亮色',
  dark: '暗色',
  system: '跟随系统',
  readerPaperNames: {
    纸白: '纸白',
    暖米: '暖米',
    淡绿: '淡绿',
    冷灰: '冷灰',
    米色: '米色',
    松烟: '松烟',
    黛蓝: '黛蓝',
    纯白: '纯白',
    深蓝: '深蓝',
  },
}
