const utf8 = new TextDecoder('utf-8', { fatal: true })
/** Other encodings' names come out in it with some of these narrow letters. */
const NARROW_KANA = /[\uff61-\uff9f]/

function decodeWith(decoder: TextDecoder, name: Uint8Array): string | null {
  try {
    return decoder.decode(name)
  } catch {
    return null
  }
}

/**
 * The names in an archive are in UTF-8, whatever its flags say, or else in the encoding of the computer that
 * packed it, which is mostly a Chinese or Japanese one.
 */
export function decodeEntryNames(names: Uint8Array[]): string[] {
  const decoded = names.map((name) => decodeWith(utf8, name))
  if (!decoded.includes(null)) return decoded.map(String)
  // Two bytes of such an encoding may be a letter in UTF-8, too: 图片 comes out as ͼƬ.
  const isLocal = decoded.map((name) => name === null || /[\u0080-\u07ff]/.test(name))
  const others = names.filter((_, index) => isLocal[index])
  const japanese = new TextDecoder('shift_jis', { fatal: true })
  const isJapanese = others.every((name) => !NARROW_KANA.test(decodeWith(japanese, name) ?? '\uff61'))
  const local = new TextDecoder(isJapanese ? 'shift_jis' : 'gb18030')
  return names.map((name, index) => (isLocal[index] ? local.decode(name) : (decoded[index] ?? '')))
}
