import { emblem } from './article-start.ts'
import { comparable } from './dom.ts'
import { furnitureLine } from './furniture-names.ts'
import type { PageFacts } from './page-facts.ts'

const MIN_ALT_LENGTH = 2
/** Of "Profile picture of" beside a name. */
const MAX_PORTRAIT_LENGTH = 16

export const fileOf = (image: Element): string | undefined =>
  URL.parse(image.getAttribute('src') ?? '')?.pathname

/** Tells the picture under a title, of which many pages name another cut to those who share them, by what it shows. */
export function leadPictureTest({ byline = '', siteName = '' }: PageFacts, url: string) {
  const authors = byline.split(', ').map(comparable).filter(Boolean)
  const siteNames = [siteName, ...(URL.parse(url)?.hostname.split('.') ?? [])].map(comparable)
  const isPortrait = (name: string) =>
    authors.some((author) => name.includes(author) && name.length <= author.length + MAX_PORTRAIT_LENGTH)

  return (image: Element): boolean => {
    const alt = image.getAttribute('alt') ?? ''
    const file = fileOf(image) ?? ''
    return (
      alt.length > MIN_ALT_LENGTH &&
      !furnitureLine.test(alt) &&
      !siteNames.includes(comparable(alt)) &&
      !isPortrait(comparable(alt)) &&
      !emblem.test(`${alt} ${file}`) &&
      !/\.(?:gif|svg|png|php)$/i.test(file) &&
      !image.matches('a img, .inline, [data-shown-width]')
    )
  }
}
