import type { Comment } from '#shared/annotations.ts'

/** With the name, where a blank or a sign ends it. One after a letter belongs to a mail address. */
const mentions =
  /(?<![\p{Script=Latin}\p{N}_])[@＠](?:[\p{Script=Latin}\p{N}_-]+|[\p{L}ー]{1,6}(?=[^\p{L}]|$))?[\s,，、:：]*/gu
const sentences = /[^.!?。！？…\n]+[.!?。！？…]*/gu

// People leave out question marks.
const verb = '(?:is|are|was|were|am|do|does|did|can|could|would|will|should|has|have|had)'
const subject = '(?:i|u|you|he|she|it|we|they|this|that|these|those|there)'
const questions = [
  /[?？]$/,
  new RegExp(String.raw`^${verb}(?:n['’]t)? ${subject}\b`, 'i'),
  new RegExp(
    String.raw`^(?:what|who|whose|when|where|why|how|which)(?: (?!${subject}\b)\w+){0,3}? ${verb}\b(?! why)`,
    'i',
  ),
  /^(?:(?:what|how) about|what if|why not|thoughts|any (?:thoughts|ideas|examples|evidence|sources))\b/i,
  /[吗呢么]$/,
  /^(?!.*我.?(?:觉得|认为|知道|明白|相信)).*(?:为什么|什么是|为何|怎样|如何|是不是|有没有|是否|能不能|对不对|(?<!没|没有)(?:什么|怎么|哪|谁|多少)(?!.{0,3}[都也]|破|有[点些]))/,
  /(?:か|かな|かしら|でしょう|っけ|なぜ|どうして)$/,
  /^i (?:do|ca)(?:n['’]?t| not) (?:get|understand|follow) (?:this|that|it|the)(?: \w+)?$/i,
  /^我?[看读]?[不没]太?[看读]?(?:懂|明白|理解)$/,
]
const requests = [
  /^(?:explain|summari[sz]e|translate|find|list|compare|define|describe|elaborate|check|(?:tell|give|show|help|remind) (?:me|us|an?|some|more))\b/i,
  /^(?:请(?!客)|麻烦|帮(?![人助])|给我|告诉我|解释|总结|翻译|说说|讲讲|举[个一几些例])/,
  /(?:教えて|(?:説明|解説|要約|翻訳|比較)して|まとめて|訳して|調べて|比べて|挙げて|ください|下さい|お願い(?:します)?)$/,
]
/** Said before a question in the same sentence: "I think he is wrong, do you agree?" */
const views =
  /^(?:i (?:(?:do|ca)(?:n['’]?t| not) )?(?:think|believe|agree|disagree|doubt|like|love|hate)\b|我[^，,]{0,2}(?:觉得|认为|同意|赞成|反对|相信|喜欢)|私は[^、,]{0,40}(?:反対|賛成|思))[^,，、;；]{0,200}[,，、;；]/i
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
    if (!/\p{L}/u.test(sentence)) return true
    return !views.test(sentence) && [...questions, ...requests].some((form) => form.test(sentence))
  })
}

/** Without a mention the companion that began a thread answers it. */
export function answersCompanion({ replyTo }: Comment, thread: readonly Comment[]): boolean {
  return thread.some(({ id, author }) => id === replyTo && author.kind === 'agent')
}
