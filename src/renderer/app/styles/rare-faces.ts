import slices from '@fontsource/noto-serif-sc/unicode.json'

const files = import.meta.glob<string>(
  '../../../../node_modules/@fontsource/noto-serif-sc/files/noto-serif-sc-*[0-9]-{400,600}-normal.woff2',
  { eager: true, query: '?no-inline', import: 'default' },
)
const ranges: Partial<Record<string, string>> = slices

/** The characters that the one large file lacks, in slices of which the browser fetches those it shows. */
export const rareFaces = Object.entries(files)
  .map(([path, url]) => {
    const [, slice, weight] = /-(\d+)-(\d+)-normal/.exec(path) ?? []
    return `@font-face {
      font-family: 'Rare Serif'; font-weight: ${weight}; font-display: block;
      src: url('${url}'); unicode-range: ${ranges[`[${slice}]`]};
    }`
  })
  .join('')
