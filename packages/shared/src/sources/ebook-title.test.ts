import { expect, test } from 'vitest'
import { cleanEpubDisplayTitle } from './ebook-title.ts'

test.each([
  ['Walden (Annotated)', 'x.epub', undefined, 'Walden (Annotated)'],
  ['1984', 'x.epub', undefined, '1984'],
  ['Unknown', 'The_Long_Way.azw3', undefined, 'The Long Way'],
  ['urn:uuid:1234', 'Tides (books.example.org).epub', undefined, 'Tides'],
  ['9787020002207', '红楼梦【精校版】.mobi', undefined, '红楼梦'],
  ['鲁迅 - 呐喊', 'x.epub', '鲁迅', '呐喊'],
  ['Emma by Jane Austen', 'x.epub', 'Jane Austen', 'Emma'],
  ['鲁迅全集', 'x.epub', '鲁迅', '鲁迅全集'],
  ['Mark Twain: A Life', 'x.epub', 'Mark Twain', 'Mark Twain: A Life'],
  [' ', '[epub].epub', undefined, '未命名电子书'],
])('%j in %j by %j is shown as %j', (title, fileName, creator, expected) => {
  expect(cleanEpubDisplayTitle(title, fileName, creator)).toBe(expected)
})
