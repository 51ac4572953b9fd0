import type { Comment } from '#shared/annotations.ts'

/** With the name, where a blank or a sign ends it. One after a letter belongs to a mail address. */
const mentions =
  /(?<![\p{Script=Latin}\p{N}_])[@＠](?:[\p{Script=Latin}\p{N}_-]+|[\p{L}ー]{1,6}(?=[^\p{L}]|$))?[\s,，、:：]*/gu
const quotations = /"[^"\n]*"|[“「『《][^“”「」『』《》\n]*[”」』》]/gu
const courtesies = /\b(?:please|pl[sz]|thanks|thank you|thx)\b/giu
const sentences = /[^.!?。！？…\n]+[.!?。！？…]*/gu
/** Chinese is also parted by blanks. */
const clauseEnds = /[.!?。！？…,，、;；]|(?<=\p{Script=Han})\s+(?=\p{Script=Han})/u
const openings =
  /^(?:(?:hi|hey|hello|ok|okay|got it|sorry|wait|and|but|so|then|now|lol|x(?=\s+(?:wh|how)))\b\s*|谢谢|你好|好的|那么?(?!个|些|种|是)|你(?=再|先|来|帮|给)|ありがとう(?:ございます)?|すみません|じゃあ?)+/iu

const verb = '(?:is|are|was|were|am|do|does|did|can|could|would|will|should|has|have|had)'
const pronoun = '(?:i|u|you|he|she|it|we|they|this|that|these|those|there)'
const subject = `(?:${pronoun}|the|his|her|my|our|their|any\\w*|some\\w*|every\\w*|people|(?-i:[A-Z])\\w*)`

/** People leave out question marks. 安いのか has understood. */
const questions = [
  new RegExp(String.raw`^${verb}(?:n['’]?t)? ${subject}\b`, 'i'),
  new RegExp(String.raw`^(?:what|why|how)(?! (?:an?|the|true|${pronoun})\b)`, 'i'),
  new RegExp(String.raw`^(?:when|where|which(?: (?!${pronoun}\b)\w+){0,3}?) ${verb}\b(?! why)`, 'i'),
  /^(?:who|whose|whom|where['’]?s|when['’]?s|any|thoughts|wondering)\b/i,
  /[吗呢么]$|(\p{Script=Han})不\1|有没有|是否|能否/u,
  /^(?!原来|难怪|怪不得|.{0,6}(?<!不)(?:觉得|认为|知道|明白|相信)).*(?:为[什啥]|怎样|如何|为何|干[嘛吗]|(?<!没|没有)(?:什么|怎么|哪(?!有)|谁(?!不)|多少|啥|咋)(?!.{0,3}[都也]|破|有[点些]))/u,
  /(?:かな|かしら|でしょう|っけ|(?<!も)の|(?<!の)か)$/u,
  /^(?!.*ても).*(?:なぜ|なんで|どうして|どういう|どんな|(?:[誰何]|だれ|なに|どこ|いつ|どれ|どう|どの)(?!.{0,4}[もか]|せ|で))/u,
]
/** What is said to a companion without a subject, and that something was not understood. */
const requests = [
  /^(?:(?:correct|get|give|help|let|remind|show|tell|walk) (?:me|us|an?|some|more)|(?:need|want|i['’]?d like) (?:an?|some|more))\b/i,
  /^(?:act|check|choose|clarify|compare|contrast|define|describe|elaborate|expand|explain|find|list|look|make|name|outline|pick|quote|rate|recap|repeat|rephrase|rewrite|say|search|shorten|simplify|sum|summari[sz]e|translate|write)\b/i,
  /^(?:another|just|more|next|pros|same)\b(?!.*\b(?:i|we|is|are|was|were|should|would|will|can|happen\w*)\b)/i,
  /^i (?:do|did|ca)(?:n['’]?t| not) (?:really )?(?:know|get|understand|follow) (?:this|that|it|the|what|who)\b/i,
  /^(?:i['’]?m (?:lost|confused)|not clear|(?:i have )?no idea|never heard of|i forgot wh|i wonder|i want to know)/i,
  /^(?:请(?!客)|麻烦|帮(?:我|忙)|给(?:我|个|出|点|几)|告诉我|[跟和]我[说讲聊]|最好(?!的)|我?.?想(?:知道|问|了解|听|看看))/u,
  /^[再先来多]?(?:继续|接着|展开|详细|具体|解释|总结|概括|翻译|分析|介绍|推荐|补充|比如|例如|列[出举]|举[个一几些例]|换[个一成]|来[一个]|[比对]较?一?下|[说讲聊谈想看找查教画](?:[说讲聊谈想看找查教下一]|人话|$)|画个|把.{1,8}成|用.{1,8}[说讲写])(?![得的是就太才很也都再])/u,
  /^[^我你他她它]{1,4}(?:一[点些下遍]|[点些下])$/u,
  /^(?:我(?:还是|真的|也)?|[这那][^人种]{0,5})?[看读听搞]?[不没]太?[看读听搞]?(?:懂|明白|理解|认识|清楚)(?!.*[人种])|^我?忘了.*[谁什哪]/u,
  /(?:[^く]て|[をでにくはと]|ください|下さい|お願い(?:します)?|ちょうだい|頼む|ほしい|(?:知り|見|聞き)たい|例えば|続き|要約|説明|解説|翻訳|比較)$/u,
  /^(?:この|その|ここ|これ|単語|意味|読み).*(?:(?:わか|分か|知)(?:らない|りません)|読めない|不明|忘れた)$/u,
]
/** Said before a question in the same sentence: "I think he is wrong, do you agree?" */
const views =
  /^(?:i (?:(?:do|ca)(?:n['’]t| not) )?(?:think|believe|agree|disagree|doubt|like|love|hate)\b|我.{0,2}(?:觉得|认为|同意|赞成|反对|相信|喜欢)|私は.*(?:反対|賛成|思))/iu
/** Whoever wants to know what a companion thinks of it has said something. */
const opinionAsked =
  /^(?:what do you think|(?:do|don['’]?t) you (?:agree|think)|right$|no$|\w+n['’]?t \w+$|你怎么看|你觉得呢|你同意吗|[是对]吧|[是对]不[是对]|どう思)/iu
/** Three English words state something only with one of these. */
const stating =
  /\b(?:i|he|she|it|we|they|you|this|that|is|are|was|were|has|had|makes?|never|no|nope|yes|yep|agreed?|disagreed?|true|false|right|wrong|nonsense|love|hate)\b|['’]/i

/**
 * Tells a question to a companion from a view of the reader's: the comment calls one, or answers one's thought, and
 * states nothing beside what it asks.
 */
export function onlyAsksCompanion(content: string, answersCompanion: boolean): boolean {
  const text = content.replace(mentions, ' ')
  if (text === content && !answersCompanion) return false
  return !(text.replace(quotations, ' x ').replace(courtesies, '').match(sentences) ?? []).some(holdsView)
}

function holdsView(sentence: string): boolean {
  const clauses = sentence
    .split(clauseEnds)
    .map((clause) => clause.trim().replace(openings, ''))
    .filter((clause) => /\p{L}/u.test(clause))
  const last = clauses.at(-1) ?? ''
  const isQuestion = /[?？]\s*$/.test(sentence) || isOneOf(questions, last)
  if (!isQuestion || opinionAsked.test(last)) return clauses.some(states)
  return clauses.slice(0, -1).some((clause) => views.test(clause))
}

function isOneOf(forms: RegExp[], clause: string): boolean {
  return forms.some((form) => form.test(clause))
}

function states(clause: string): boolean {
  const isShort = /^[\x20-\x7e’]+$/.test(clause) && clause.split(/\s+/).length <= 3
  const asks = isOneOf(questions, clause) || isOneOf(requests, clause)
  return !asks && (!isShort || stating.test(clause))
}

/** Without a mention the companion that began a thread answers it. */
export function answersCompanion({ replyTo }: Comment, thread: readonly Comment[]): boolean {
  return thread.some(({ id, author }) => id === replyTo && author.kind === 'agent')
}
