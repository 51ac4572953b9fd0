import { escapeText } from 'entities'
import { formulaPart } from '#core/page/formula-text.ts'
import { normalizeAnchorQuote } from '#shared/text-anchor.ts'

/** An open element within a formula. */
interface FormulaPart {
  name: string
  attributes: Map<string, string>
  /** The elements inside this one, as they would be typed: `r^3`. */
  parts: string[]
  text: string
  /** Where the element begins in the text of its block. */
  start: number
}

/**
 * Reads the formulas of a chapter from its parser's events. The plain text of a formula may be misleading, e.g. `r3`
 * for r³. Its block then also gets a `<template>` with both `r3` and `r^3`. With these, the text for AI agents gets
 * `r^3` instead of `r3`. Templates aren't part of the text that users read.
 */
export function createFormulaReader() {
  const openParts: FormulaPart[] = []
  let templates = ''

  return {
    startElement(name: string, start: number): void {
      if (name === 'math' || openParts.length > 0)
        openParts.push({ name, attributes: new Map(), parts: [], text: '', start })
    },
    addAttribute(name: string, value: string): void {
      openParts.at(-1)?.attributes.set(name, value)
    },
    addText(text: string): void {
      const part = openParts.at(-1)
      if (part) part.text += text
    },
    endElement(blockText: string): void {
      const part = openParts.pop()
      if (!part) return
      const formula = formulaPart(part.name, part.parts, part.text, (name) => part.attributes.get(name))
      const outer = openParts.at(-1)
      if (outer) {
        outer.parts.push(formula)
        return
      }
      const [shown, typed] = [blockText.slice(part.start), formula].map(normalizeAnchorQuote)
      if (shown && typed && shown.replaceAll(' ', '') !== typed.replaceAll(' ', ''))
        templates += `<template>${escapeText(shown)}\n${escapeText(typed)}</template>`
    },
    /** Returns the templates for the block that ends now. */
    takeTemplates(): string {
      const taken = templates
      templates = ''
      return taken
    },
  }
}
