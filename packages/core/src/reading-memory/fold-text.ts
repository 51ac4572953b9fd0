/**
 * Returns the form in which texts are compared. Differences in case, width and Unicode composition are removed, and so
 * are the dots of "ё" and "İ".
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
