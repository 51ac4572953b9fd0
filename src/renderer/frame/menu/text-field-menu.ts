import type { Menu, MenuAction } from '#preload/menu.ts'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { shortcutLabel } from './shortcut-label.ts'
import '#renderer/app/kit/popup.css'
import './menu.css'

const EDGE_GAP = 8
const pointerEvents = ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'contextmenu'] as const
const arrowSteps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 }

/**
 * Opens the Edit menu on a right click in a text field. Doesn't use the usual menu component, because that would take
 * the focus from the field. The listeners run before all others. Otherwise, if the field is in a dialog, a click in the
 * menu would count as a click outside the dialog, and close it.
 */
export function installTextFieldMenu(): void {
  let open: ReturnType<typeof openMenu> | undefined

  function close() {
    open?.element.remove()
    open = undefined
  }

  function choose(id: string | undefined) {
    if (id === undefined) return
    close()
    getDesktopApi().menu.run(id)
  }

  function onPointer(event: MouseEvent) {
    if (event.target instanceof Element && open?.element.contains(event.target)) {
      event.stopImmediatePropagation()
      event.preventDefault()
      if (event.type === 'click') choose(event.target.closest<HTMLElement>('[data-id]')?.dataset['id'])
    } else if (event.type === 'pointerdown') {
      close()
    } else if (event.type === 'contextmenu' && isTextField(event.target)) {
      const menu = getDesktopApi().menu.current()
      event.preventDefault()
      close()
      open = menu && openMenu(menu, event)
    }
  }

  function onKey(event: KeyboardEvent) {
    if (!open) return
    const step = arrowSteps[event.key]
    if (step) open.moveHighlight(step)
    else if (event.key === 'Enter') choose(open.highlighted())
    else close()
    if (!step && event.key !== 'Enter' && event.key !== 'Escape') return
    event.stopImmediatePropagation()
    event.preventDefault()
  }

  for (const type of pointerEvents) addEventListener(type, onPointer, { capture: true })
  addEventListener('keydown', onKey, { capture: true })
  for (const type of ['blur', 'resize', 'wheel', 'focusout']) addEventListener(type, close, { passive: true })
}

function isTextField(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement && target.selectionStart !== null) return true
  return target instanceof HTMLElement && target.matches('textarea, :read-write')
}

function openMenu({ textFieldItems, language }: Menu, { clientX, clientY }: MouseEvent) {
  const element = make('div', 'ui-popup ui-menu text-field-menu', {
    role: 'menu',
    lang: language,
    popover: 'manual',
  })
  element.append(
    ...textFieldItems.map((item) =>
      item === 'separator' ? make('div', 'ui-menu-separator', { role: 'separator' }) : makeItem(item),
    ),
  )
  document.body.append(element)
  element.showPopover()
  const top =
    clientY + element.offsetHeight + EDGE_GAP > innerHeight ? clientY - element.offsetHeight : clientY
  element.style.left = `${Math.min(clientX, innerWidth - element.offsetWidth - EDGE_GAP)}px`
  element.style.top = `${Math.max(top, EDGE_GAP)}px`

  const rows = [...element.querySelectorAll<HTMLElement>('[data-id]')]
  let current: HTMLElement | undefined
  function highlight(next: HTMLElement | undefined) {
    current = next
    for (const row of rows) row.toggleAttribute('data-highlighted', row === next)
  }
  for (const row of rows) {
    row.addEventListener('pointerenter', () => highlight(row))
    row.addEventListener('pointerleave', () => highlight(undefined))
  }

  return {
    element,
    highlighted: () => current?.dataset['id'],
    moveHighlight: (step: number) =>
      highlight(rows.at(current ? (rows.indexOf(current) + step) % rows.length : Math.min(step, 0))),
  }
}

function makeItem({ id, label, shortcut }: MenuAction): HTMLElement {
  const item = make('div', 'ui-menu-item', { role: 'menuitem', textContent: label })
  item.dataset['id'] = id
  if (shortcut) {
    const textContent = shortcutLabel(shortcut, getDesktopApi().platform)
    item.append(make('kbd', 'app-menu-shortcut', { ariaHidden: 'true', textContent }))
  }
  return item
}

const make = (tag: string, className: string, properties: Partial<HTMLElement>): HTMLElement =>
  Object.assign(document.createElement(tag), { className }, properties)
