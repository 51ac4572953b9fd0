import type { Menu, MenuAction } from '#preload/menu.ts'
import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'
import { shortcutLabel } from './shortcut-label.ts'
import '#renderer/app/kit/popup.css'
import './menu.css'

const EDGE_GAP = 8
const pointerEvents = ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'contextmenu'] as const

/**
 * Opens the Edit menu on a right click in a text field. Doesn't use the usual menu component, because that would take
 * the focus from the field. The listeners run before all others. Otherwise, if the field is in a dialog, a click in the
 * menu would count as a click outside the dialog, and close it.
 */
export function installTextFieldMenu(): void {
  let menu: ReturnType<typeof showMenu> | undefined

  function openAtPointer(event: MouseEvent) {
    const content = getDesktopApi().menu.current()
    event.preventDefault()
    close()
    menu = content && showMenu(content, event)
  }

  function close() {
    menu?.element.remove()
    menu = undefined
  }

  function choose(id: string | undefined) {
    if (id === undefined) return
    close()
    getDesktopApi().menu.run(id)
  }

  function onPointer(event: MouseEvent) {
    const { target, type } = event
    const isInMenu = target instanceof Element && menu?.element.contains(target)
    if (isInMenu) {
      event.stopImmediatePropagation()
      event.preventDefault()
      if (type === 'click') choose(target.closest<HTMLElement>('[data-id]')?.dataset['id'])
      return
    }
    if (type === 'pointerdown') close()
    if (type === 'contextmenu' && isTextField(target)) openAtPointer(event)
  }

  function onKey(event: KeyboardEvent) {
    if (!menu) return
    switch (event.key) {
      case 'ArrowDown':
        menu.moveHighlight(1)
        break
      case 'ArrowUp':
        menu.moveHighlight(-1)
        break
      case 'Enter':
        choose(menu.highlightedId())
        break
      case 'Escape':
        close()
        break
      default:
        // The field gets all other keys.
        close()
        return
    }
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

function showMenu({ textFieldItems, language }: Menu, pointer: MouseEvent) {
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
  moveToPointer(element, pointer)

  const rows = [...element.querySelectorAll<HTMLElement>('[data-id]')]
  let highlightedRow: HTMLElement | undefined
  function highlight(next: HTMLElement | undefined) {
    highlightedRow = next
    for (const row of rows) row.toggleAttribute('data-highlighted', row === next)
  }
  for (const row of rows) {
    row.addEventListener('pointerenter', () => highlight(row))
    row.addEventListener('pointerleave', () => highlight(undefined))
  }

  return {
    element,
    highlightedId: () => highlightedRow?.dataset['id'],
    moveHighlight(step: 1 | -1) {
      const firstOrLast = step === 1 ? 0 : -1
      const next = highlightedRow ? (rows.indexOf(highlightedRow) + step) % rows.length : firstOrLast
      highlight(rows.at(next))
    },
  }
}

/** Opens the menu above the pointer if there is no room below. */
function moveToPointer(element: HTMLElement, { clientX, clientY }: MouseEvent): void {
  const { offsetWidth: width, offsetHeight: height } = element
  const fitsBelow = clientY + height + EDGE_GAP <= innerHeight
  const top = fitsBelow ? clientY : clientY - height
  element.style.left = `${Math.min(clientX, innerWidth - width - EDGE_GAP)}px`
  element.style.top = `${Math.max(top, EDGE_GAP)}px`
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
