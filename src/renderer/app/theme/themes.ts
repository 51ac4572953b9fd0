import { withAlpha } from './colors.ts'
import { darkReaderTheme, lightReaderTheme } from './reader-themes.ts'
import { darkSurfaces, lightSurfaces } from './surfaces.ts'
import type { ThemeId } from './theme-preference.ts'

type Tokens = typeof lightTokens

export interface AppTheme extends Tokens {
  meta: { id: ThemeId; name: string; description: string; tone: ThemeId }
}

export const appThemeZIndex = {
  floating: '80',
  dropdown: '130',
  popover: '160',
  panel: '240',
  overlay: '260',
  modal: '320',
  tooltip: '340',
  topOverlay: '360',
}

const font = {
  ui: "'PingFang SC', 'Microsoft YaHei UI', 'Noto Sans SC', system-ui, sans-serif",
  mono: "'JetBrains Mono', ui-monospace, SFMono-Regular, Menlo, Consolas, monospace",
  readerSerif: "'Source Serif 4', 'Noto Serif SC', 'Songti SC', Georgia, serif",
}

const sharedEffects = {
  radius: '0.85rem',
  resizeDuration: '300ms',
  resizeEase: 'cubic-bezier(0.22, 1, 0.36, 1)',
  zIndex: appThemeZIndex,
}

function interactive(
  colors: Record<
    'link' | 'linkHover' | 'selectedBackground' | 'selectedBorder' | 'hoverBackground' | 'successForeground',
    string
  >,
) {
  return {
    ...colors,
    selectedForeground: colors.link,
    hoverBorder: colors.selectedBorder,
    focusRing: colors.link,
    badgeBackground: colors.selectedBackground,
    badgeForeground: colors.link,
    badgeBorder: colors.selectedBorder,
    successBackground: withAlpha(colors.successForeground, 0.12),
    warningForeground: 'hsl(36 87% 52%)',
  }
}

const lightTokens = {
  font,
  /** Bare HSL triples, so that a style rule can add its own alpha. */
  palette: {
    background: '45 22% 96%',
    foreground: '36 10% 10%',
    card: '0 0% 100%',
    cardForeground: '36 10% 10%',
    popover: '0 0% 100%',
    popoverForeground: '36 10% 10%',
    primary: '36 10% 10%',
    primaryForeground: '0 0% 100%',
    secondary: '43 18% 92%',
    secondaryForeground: '37 9% 18%',
    muted: '43 18% 92%',
    mutedForeground: '37 7% 38%',
    accent: '16 38% 92%',
    accentForeground: '6 67% 42%',
    destructive: '4 63% 46%',
    destructiveForeground: '0 0% 100%',
    border: '40 18% 87%',
    input: '40 18% 87%',
    ring: '6 67% 42%',
  },
  effect: { ...sharedEffects, shellBackground: '#f1efeb', overlayScrim: 'rgba(28, 26, 23, 0.32)' },
  surface: lightSurfaces,
  action: {
    primary: {
      background: '#1c1a17',
      foreground: '#ffffff',
      border: '#1c1a17',
      hoverBackground: '#403b35',
      disabledBackground: '#e4e0d8',
      disabledForeground: '#75706a',
    },
    danger: { background: '#c0352b', foreground: '#ffffff', border: '#c0352b' },
  },
  interactive: interactive({
    link: '#b23223',
    linkHover: '#8f2519',
    selectedBackground: 'rgba(178, 50, 35, 0.08)',
    selectedBorder: 'rgba(178, 50, 35, 0.45)',
    hoverBackground: '#efede8',
    successForeground: 'hsl(142 44% 30%)',
  }),
  dataColor: { chart1: 'hsl(83 24% 35%)', chart2: 'hsl(8 45% 46%)', chart3: 'hsl(205 30% 38%)' },
  reader: lightReaderTheme,
}

export const lightTheme: AppTheme = {
  meta: {
    id: 'light',
    name: '亮色',
    description: '暖白面板配墨色主操作，品牌红只留给选中、链接与批注。',
    tone: 'light',
  },
  ...lightTokens,
}

const darkTheme: AppTheme = {
  meta: { id: 'dark', name: '暗色', description: '暖黑面板配浅墨色主操作，以底色区分层次。', tone: 'dark' },
  font,
  palette: {
    background: '40 6% 10%',
    foreground: '38 22% 90%',
    card: '36 8% 12%',
    cardForeground: '38 22% 90%',
    popover: '36 8% 12%',
    popoverForeground: '38 22% 90%',
    primary: '39 16% 82%',
    primaryForeground: '40 6% 10%',
    secondary: '36 6% 15%',
    secondaryForeground: '39 15% 81%',
    muted: '36 6% 15%',
    mutedForeground: '38 8% 60%',
    accent: '13 23% 16%',
    accentForeground: '9 75% 64%',
    destructive: '4 62% 47%',
    destructiveForeground: '0 0% 100%',
    border: '37 9% 18%',
    input: '37 9% 18%',
    ring: '9 75% 64%',
  },
  effect: { ...sharedEffects, shellBackground: '#121110', overlayScrim: 'rgba(0, 0, 0, 0.5)' },
  surface: darkSurfaces,
  action: {
    primary: {
      background: '#d9d4cb',
      foreground: '#1a1917',
      border: '#d9d4cb',
      hoverBackground: '#f6f3ee',
      disabledBackground: '#33302b',
      disabledForeground: '#8f897f',
    },
    danger: { background: '#c4392e', foreground: '#ffffff', border: '#c4392e' },
  },
  interactive: interactive({
    link: '#e8735f',
    linkHover: '#f08b79',
    selectedBackground: 'rgba(232, 115, 95, 0.12)',
    selectedBorder: 'rgba(232, 115, 95, 0.5)',
    hoverBackground: '#2a2825',
    successForeground: 'hsl(140 50% 72%)',
  }),
  dataColor: { chart1: 'hsl(140 30% 52%)', chart2: 'hsl(8 56% 60%)', chart3: 'hsl(205 46% 60%)' },
  reader: darkReaderTheme,
}

export const themeRegistry: Record<ThemeId, AppTheme> = { light: lightTheme, dark: darkTheme }
