import { resolveBookPath } from '#core/ebook/book-paths.ts'
import type { PackageDocument } from './package-document.ts'

const CANONICAL_FRAGMENT = /^[^#]*#epubcfi\(\/\d+(?:\[[^\]]*\])?\/(\d+)(?!\d)(.*)\)$/

/**
 * A link that counts its way from the package document (`package.opf#epubcfi(/6/4!/4/2[intro])`) as a plain
 * one: to the document, and there to the innermost element whose id it names. Null for any other link.
 */
export function plainLinkOfCanonical(href: string, base: string, opf: PackageDocument): string | null {
  const [, step, path = ''] = CANONICAL_FRAGMENT.exec(href.replace(/%5B/gi, '[').replace(/%5D/gi, ']')) ?? []
  // Elements are counted in even numbers.
  const item = step && resolveBookPath(href, base) === opf.path && opf.spine[Number(step) / 2 - 1]?.item
  if (!item) return null
  const id = [...path.matchAll(/\/\d+\[([^\];]+)/g)].at(-1)?.[1]
  return `/${encodeURIComponent(item.href)}${id ? `#${id}` : ''}`
}
