export type { Menu, MenuAction, MenuItem } from '#shell/menu.ts'
