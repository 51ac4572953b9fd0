import { formulaText } from './formula-text.ts'
import { translationBlockEntries, type BilingualTranslationBlock } from './translation-blocks.ts'
import { writtenFigures } from './written-figures.ts'

export interface WrittenBlock extends BilingualTranslationBlock {
  /** What a model is to translate, where the page's layout says more than its text: 10⁶ is no 106, nor M/s Ms. */
  written?: string
}

/** Changes the tree. Ids and texts of the blocks are as the windows derive them. */
export function writtenBlocks(tree: Element): WrittenBlock[] {
  const entries = translationBlockEntries(tree)
  if (!tree.querySelector('math, sup, sub')) return entries.map(({ block }) => block)
  for (const formula of tree.querySelectorAll('math')) formula.textContent = formulaText(formula)
  for (const raised of tree.querySelectorAll('sup')) setFigures(raised, 'raised')
  for (const lowered of tree.querySelectorAll('sub')) setFigures(lowered, 'lowered')

  const changed = new Map(translationBlockEntries(tree).map((entry) => [entry.block.order, entry]))
  return entries.map(({ block, element, last }) => {
    const now = changed.get(block.order)
    // Longer lines may end elsewhere.
    const isSame = now?.element === element && now.last === last
    return isSame && now.block.text !== block.text ? { ...block, written: now.block.text } : block
  })
}

function setFigures(element: Element, place: 'raised' | 'lowered'): void {
  const written = writtenFigures(element.textContent.trim(), place)
  if (written) element.textContent = written
}
