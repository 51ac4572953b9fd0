/**
 * The form in which texts are compared: case, full width and the ways to compose a letter do not count, nor do ё and
 * the dot that "İ" keeps as a small letter.
 */
export function foldText(text: string): string {
  return text
    .replaceAll('\0', '')
    .trim()
    .normalize('NFKC')
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replaceAll('i\u0307', 'i')
}
