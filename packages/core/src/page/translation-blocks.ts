import { hashText } from '#shared/ids.ts'
import { normalizeAnchorQuote } from '#shared/text-anchor.ts'
import { textWithoutReadingAids } from './reading-aids.ts'

/** A paragraph-sized piece to translate. The main process and the windows derive the same id for it. */
export interface BilingualTranslationBlock {
  id: string
  /** Counts the blocks that are not translated too. */
  order: number
  text: string
  textHash: string
}

const translatableBlockSelector = 'p, li, blockquote, h1, h2, h3, h4, h5, h6'
const codeBlockSelector = 'pre, code, kbd, samp'

export function extractBilingualTranslationBlocks(root: Element): BilingualTranslationBlock[] {
  return translationBlockEntries(root).map((entry) => entry.block)
}

export function translationBlockEntries(
  root: Element,
): { block: BilingualTranslationBlock; element: Element }[] {
  return [...root.querySelectorAll(translatableBlockSelector)]
    .filter((element) => !element.parentElement?.closest(translatableBlockSelector))
    .flatMap((element, order) => {
      const text = normalizeAnchorQuote(textWithoutReadingAids(element))
      if (!shouldTranslateBlock(element, text)) return []
      const textHash = hashText(text)
      return [{ block: { id: `block_${order + 1}_${textHash}`, order, text, textHash }, element }]
    })
}

function shouldTranslateBlock(element: Element, text: string): boolean {
  if (/^https?:\/\/\S+$/.test(text) || element.querySelector(codeBlockSelector)) return false
  if (element.localName.startsWith('h')) return text.length >= 2
  return text.length >= 12 || /[\u3400-\u9fff]/.test(text)
}
