import { createLazyModule } from '#renderer/app/kit/lazy-module.ts'

// The shelves are drawn without the code of their menus, which follows in idle time.
export const menus = createLazyModule(() => import('#renderer/app/kit/dropdown-menu.tsx'))
export const selects = createLazyModule(() => import('#renderer/app/kit/select.tsx'))
export const itemMenus = createLazyModule(() => import('./shelf/item-menu.tsx'))

export const loadLibraryPopups = () => Promise.all([menus.load(), selects.load(), itemMenus.load()])
