import type { Locator } from 'playwright-core'

/** A way to operate the application, so that the same test can run by mouse and by keyboard alone. */
export interface InputDevice {
  name: string
  press: (control: Locator) => Promise<void>
  /** Replaces the text of a field. */
  write: (field: Locator, text: string) => Promise<void>
}

const MAX_STEPS = 150

/** Moves the focus to a control: with the arrow keys in a menu or list, else with Tab. */
export async function focusByKeyboard(control: Locator): Promise<void> {
  await control.waitFor()
  for (let step = 0; step < MAX_STEPS; step++) {
    const key = await control.evaluate(async (element) => {
      // Menus and dialogs move the focus a frame after they open.
      await new Promise(requestAnimationFrame)
      const focused = document.activeElement
      if (!focused || focused === element) return null
      const ahead = focused.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING
      const list = element.closest('[role=menu], [role=listbox]')
      if (list) return ahead || !list.contains(focused) ? 'ArrowDown' : 'ArrowUp'
      return ahead ? 'Tab' : 'Shift+Tab'
    })
    if (!key) return
    await control.page().keyboard.press(key)
  }
  throw new Error(`The keyboard does not reach ${control.toString()}`)
}

function createInputDevice(
  name: string,
  focus: InputDevice['press'],
  press: InputDevice['press'],
): InputDevice {
  return {
    name,
    press,
    async write(field, text) {
      await focus(field)
      await field.page().keyboard.press('ControlOrMeta+A')
      await field.page().keyboard.type(text)
    },
  }
}

const click = (control: Locator) => control.click()

export const mouse = createInputDevice('mouse', click, click)

export const keyboard = createInputDevice('keyboard', focusByKeyboard, async (control) => {
  await focusByKeyboard(control)
  await control.page().keyboard.press('Enter')
})
