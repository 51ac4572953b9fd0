import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { textKeys } from './tour.ts'

declare global {
  interface Window {
    axe?: typeof axe
  }
}

/** What no screen may show: a serious barrier, a text's key or placeholder, a label cut short, a sideways scroll. */
export async function flawsOf(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source)
  return page.evaluate(async (keys) => {
    const found = await window.axe?.run({ resultTypes: ['violations'], iframes: false })
    const barriers = (found?.violations ?? [])
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .flatMap(({ id, nodes }) =>
        nodes.map(({ target, any }) => `${id}: ${target.join(' ')} ${any[0]?.message ?? ''}`),
      )

    const labels = [...document.querySelectorAll('[aria-label]')].map(({ ariaLabel }) => ariaLabel)
    const words = new Set([document.body.innerText, ...labels].join(' ').split(/\s+/))
    const raw = [...words].filter(
      (word) => word.includes('{{') || (word.includes('.') && keys.includes(word)),
    )

    const cut = [
      ...document.querySelectorAll<HTMLElement>('html, .ui-button, [role="tab"], [role="radio"], nav button'),
    ]
      .filter(
        (box) => box.checkVisibility() && box.innerText.length > 1 && box.scrollWidth > box.clientWidth + 1,
      )
      .map((box) => `cut: ${box.innerText.slice(0, 40)}`)
    return [...barriers, ...raw, ...cut]
  }, textKeys)
}
