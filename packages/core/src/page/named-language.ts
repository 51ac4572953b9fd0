import { writtenLanguage } from './written-language.ts'

export const isEastAsian = (language: string) => /^(?:zh|ja|chi|zho|cmn|yue|jpn)(?![a-z])/i.test(language)

/**
 * The language of a text that names one itself, which is often that of the program or shop it came from.
 * Undefined stands for that of the text around it.
 */
export function settledLanguage(named: string | undefined, text: string): string | undefined {
  const written = writtenLanguage(text)
  if (written && written !== 'und') return written
  const isContradicted =
    named && isEastAsian(named) ? written === 'und' : /\p{sc=Han}/u.test(text) && !written
  return isContradicted ? written : named || written
}

/** Leaves a language named only by elements that are written in another one than the text around them. */
export function settleLanguages(root: Element, language: string | undefined): void {
  for (const element of root.querySelectorAll(String.raw`[*|lang], [xml\:lang]`)) {
    const settled = settledLanguage(namedLanguage(element), element.textContent)
    const around = element.parentElement?.closest('[lang]')
    const isSame = settled === (around && root.contains(around) ? namedLanguage(around) : language)
    setLanguage(element, isSame ? undefined : settled)
  }
}

export function namedLanguage(element: Element): string | undefined {
  return element.getAttribute('xml:lang') || element.getAttribute('lang') || undefined
}

export function setLanguage(element: Element, language: string | undefined): void {
  // Browsers heed it before the other.
  element.removeAttribute('xml:lang')
  if (language) element.setAttribute('lang', language)
  else element.removeAttribute('lang')
}
