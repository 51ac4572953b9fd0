import type { Comment } from '#shared/annotations.ts'

/** With the name, where a blank or a sign ends it. One after a letter belongs to a mail address. */
const mentions =
  /(?<![\p{Script=Latin}\p{N}_])[@＠](?:[\p{Script=Latin}\p{N}_-]+|[\p{L}ー]{1,6}(?=[^\p{L}]|$))?[\s,，、:：]*/gu
const sentences = /[^.!?。！？…\n]+[.!?。！？…]*/gu

// People leave out question marks.
const verb = '(?:is|are|was|were|am|do|does|did|can|could|would|will|should|has|have|had)'
const subject = '(?:i|you|he|she|it|we|they|this|that|these|those|there)'
const questions = [
  /[?？]$/,
  new RegExp(String.raw`^${verb}(?:n['’]t)? ${subject}\b`, 'i'),
  new RegExp(
    String.raw`^(?:what|who|whose|when|where|why|how|which)(?: (?!${subject}\b)\w+){0,3}? ${verb}\b(?! why)`,
    'i',
  ),
  /^(?:(?:what|how) about|what if|why not|thoughts|any (?:thoughts|ideas))\b/i,
  /[吗呢么]$/,
  /^(?!.*我.?(?:觉得|认为|知道|明白|相信)).*(?:什么|为何|怎么|怎样|如何|哪|谁|是不是|有没有|是否|能不能|对不对|多少)/,
  /(?:か|かな|かしら|でしょう|っけ)$/,
]
const requests = [
  /^(?:explain|summari[sz]e|translate|tell|give|show|help|find|list|compare|define|describe|elaborate|check|remind)\b/i,
  /^(?:请|麻烦|帮|给我|告诉我|解释|总结|翻译|说说|讲讲|举)/,
  /(?:教えて|説明して|まとめて|訳して|調べて|比べて|ください|下さい|お願い(?:します)?)$/,
]
const courtesy =
  /^(?:(?:hi|hey|hello|thanks|thank you|ok|okay|please|and|but|so)\b|谢谢|你好|好的|ありがとう(?:ございます)?)[\s,，]*/i

/**
 * Tells a question to a companion from a view of the reader's: the comment calls one, or answers one's thought, and does
 * nothing but ask.
 */
export function onlyAsksCompanion(content: string, answersCompanion: boolean): boolean {
  const text = content.replace(mentions, ' ')
  if (text === content && !answersCompanion) return false
  return (text.match(sentences) ?? []).every((written) => {
    const sentence = written
      .trim()
      .replace(/(?<![.!。！…])[.!。！…]+$/, '')
      .replace(courtesy, '')
    return !/\p{L}/u.test(sentence) || [...questions, ...requests].some((form) => form.test(sentence))
  })
}

/** Without a mention the companion that began a thread answers it. */
export function answersCompanion({ replyTo }: Comment, thread: readonly Comment[]): boolean {
  return thread.some(({ id, author }) => id === replyTo && author.kind === 'agent')
}
