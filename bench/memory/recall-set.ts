/** A passage with what the reader made of it. Each is named by its key. */
export interface RecallNote {
  key: string
  quote: string
  thought?: string
  distillation?: string
}

export interface RecallSource {
  title: string
  notes: RecallNote[]
}

/** What is asked, and the notes of which one should be found. */
export type RecallQuestion = [question: string, ...keys: string[]]

/** A library of one reader, who reads in three languages and comes back to the same subjects. */
export const recallSources: RecallSource[] = [
  {
    title: 'The Slow Page',
    notes: [
      {
        key: 'rereading',
        quote:
          'The second reading is the first one in which the reader is not being pulled along by what happens next.',
        thought:
          'This is why I keep going back to the same five novels. New books give me plot, old ones give me sentences.',
        distillation: 'Rereading frees attention from the plot for the prose.',
      },
      {
        key: 'margins',
        quote: 'A pencil in the hand changes the posture of the mind.',
        thought:
          'I underline far too much. Writing a full sentence in the margin is the only mark that survives a year.',
      },
      {
        key: 'skimming',
        quote: 'Nobody skims a letter from a friend.',
      },
    ],
  },
  {
    title: 'Bread for Beginners',
    notes: [
      {
        key: 'sourdough',
        quote: 'The starter is ready when a spoonful floats in a glass of water.',
        thought: 'Mine never floated in winter. Moving it next to the boiler fixed everything.',
      },
      {
        key: 'salt',
        quote: 'Salt slows the yeast down and tightens the gluten, so it goes in after the rest.',
        distillation: 'Add salt only after the dough has rested for half an hour.',
      },
      {
        key: 'oven',
        quote: 'Steam in the first ten minutes keeps the crust soft enough to rise.',
        thought: 'A tray of boiling water works better than spraying.',
      },
    ],
  },
  {
    title: 'Working Alone Together',
    notes: [
      {
        key: 'remote-trust',
        quote: 'Remote teams run on written decisions; everything else evaporates with the call.',
        thought: 'We lost two weeks in spring because the pricing decision lived only in a video meeting.',
        distillation: 'A decision that is not written down has not been made.',
      },
      {
        key: 'meetings',
        quote: 'A recurring meeting is a debt with interest.',
        thought: 'Cancel every standing meeting in January and see which ones people ask for again.',
      },
      {
        key: 'feedback',
        quote: 'Praise in public is cheap; specific praise in private is remembered for a decade.',
        thought: 'Marta did this for me once. I should do it for the new people.',
      },
    ],
  },
  {
    title: 'A Short History of Sleep',
    notes: [
      {
        key: 'naps',
        quote:
          'Before the lamp, the night was slept in two halves with an hour of talk and prayer between them.',
        thought:
          'So waking at three is not a disorder. Knowing this made me stop worrying and fall asleep again.',
      },
      {
        key: 'caffeine',
        quote: 'Half of an afternoon coffee is still in the blood at bedtime.',
        thought: 'No coffee after lunch: tried it for a month, and I really did sleep through.',
        distillation: 'The last coffee of the day belongs before noon.',
      },
      { key: 'dreams', quote: 'Dreams are the mind sorting its post with the lights off.' },
    ],
  },
  {
    title: 'Money Without Fear',
    notes: [
      {
        key: 'index-funds',
        quote: 'Most investors would be richer had they forgotten their password.',
        thought:
          'I sold everything in the crash of 2020 and bought back higher. Never look at the portfolio in a panic.',
        distillation: 'Automate the saving, and look at the account once a year.',
      },
      {
        key: 'renting',
        quote: 'A house is a place to live that sometimes behaves like an investment.',
        thought: 'Still undecided whether to buy the flat. Renting keeps the option to move for work.',
      },
      {
        key: 'budget',
        quote: 'A budget tells you what you can stop thinking about.',
      },
    ],
  },
  {
    title: 'Raising Readers',
    notes: [
      {
        key: 'bedtime-stories',
        quote: 'Children do not imitate what we recommend; they imitate what we do on the sofa.',
        thought:
          'Emil asked why I read on my phone. It looks the same to him as scrolling. Paper in the evening from now on.',
      },
      {
        key: 'boredom',
        quote: 'Boredom is the waiting room of imagination.',
        thought:
          'Hard to hold out, but after half an hour of complaining the kids built a whole city of cardboard.',
        distillation: 'Let children be bored: invention starts after the complaints end.',
      },
      { key: 'school', quote: 'A reading list kills more curiosity than television ever did.' },
    ],
  },
  {
    title: 'Notes on Grief',
    notes: [
      {
        key: 'funeral',
        quote: 'People remember who came, not what they said.',
        thought: 'When Dad died the neighbour simply mowed our lawn. I will never forget it.',
        distillation: 'Do not ask the grieving what they need. Do something small and useful.',
      },
      {
        key: 'anniversary',
        quote: 'The second year is quieter, and in some ways harder.',
        thought: 'True. Everyone has stopped asking by then.',
      },
      { key: 'letters', quote: 'He kept her letters in the order in which he could bear to read them.' },
    ],
  },
  {
    title: 'Thinking in Systems at Home',
    notes: [
      {
        key: 'habits',
        quote: 'We do not rise to our intentions; we sink to the arrangement of our rooms.',
        thought:
          'The guitar on the wall gets played, the one in its case does not. Same with running shoes at the door.',
        distillation: 'To change a habit, change what lies within reach.',
      },
      {
        key: 'bottleneck',
        quote: 'Improving anything but the bottleneck is decoration.',
        thought: 'Our bottleneck is review, not coding. Hiring more developers would make it worse.',
      },
      { key: 'buffers', quote: 'Slack looks like waste until the first surprise.' },
    ],
  },
  {
    title: 'Machines That Talk',
    notes: [
      {
        key: 'hallucination',
        quote: 'A language model has no word for "I was not there".',
        thought:
          'It invented a court case for me, with a docket number. I now check every citation it gives.',
        distillation: 'Use AI for drafts and never for facts that you cannot verify yourself.',
      },
      {
        key: 'jobs',
        quote: 'Tasks are automated; occupations are rearranged.',
        thought: 'Translators I know earn less but edit more. Not sure that this is progress.',
      },
      { key: 'turing', quote: 'The test was never about machines. It was about our manners.' },
    ],
  },
  {
    title: 'Walking Cities',
    notes: [
      {
        key: 'cars',
        quote: 'A street that is easy to drive through is hard to live on.',
        thought: 'Since they closed our road to traffic, the old people sit outside again.',
      },
      {
        key: 'benches',
        quote: 'Count the benches and you know what a mayor thinks of the old.',
        distillation: 'Public seating is the cheapest measure against loneliness.',
      },
      { key: 'maps', quote: 'A map is an argument with a legend.' },
    ],
  },
  {
    title: '慢读的手艺',
    notes: [
      {
        key: 'zh-slow',
        quote: '读得慢的人，往往走得更远，因为他把每一句话都当成一次对话。',
        thought: '一年读一百本没有意义。今年改成只读十二本，每本写一页心得。',
        distillation: '数量是虚荣，真正留下来的是反复读过的那几本。',
      },
      {
        key: 'zh-notes',
        quote: '抄写不是记忆，重新说一遍才是。',
        thought: '以后做读书笔记不再摘抄，合上书用自己的话复述。',
      },
      { key: 'zh-classics', quote: '经典是那些你以为读过、其实只是听说过的书。' },
    ],
  },
  {
    title: '注意力的代价',
    notes: [
      {
        key: 'zh-phone',
        quote: '每一次亮起的屏幕，都在向你借一分钟，却从不归还。',
        thought: '把手机放在另一个房间以后，我下午能专心写两个小时。',
        distillation: '专注不是靠意志力，而是把干扰移到够不着的地方。',
      },
      {
        key: 'zh-multitask',
        quote: '所谓同时做两件事，不过是把两件事都做坏的快捷方式。',
        thought: '开会时回邮件，结果两边都要返工。',
      },
      { key: 'zh-short-video', quote: '短视频把时间切得很碎，碎到让人不觉得疼。' },
    ],
  },
  {
    title: '独处与孤独',
    notes: [
      {
        key: 'zh-solitude',
        quote: '孤独是无人可说，独处是无需多言。',
        thought: '搬到杭州的第一年很孤独，后来学会一个人吃饭、看电影，反而自在了。',
        distillation: '能享受独处的人，才不会因为害怕寂寞而将就一段关系。',
      },
      {
        key: 'zh-friends',
        quote: '成年人的友谊，靠的是有人先开口约下一次。',
        thought: '每个月主动联系一个老朋友，已经坚持了半年。',
      },
      { key: 'zh-city', quote: '城市越大，人越容易在人群里消失。' },
    ],
  },
  {
    title: '父母与我们',
    notes: [
      {
        key: 'zh-parents',
        quote: '父母老去的速度，总是快过我们成熟的速度。',
        thought: '上次回家发现妈妈看不清药瓶上的字。下次给她买一个放大镜，再陪她去医院检查眼睛。',
      },
      {
        key: 'zh-expectation',
        quote: '期待是一种温柔的债务。',
        thought: '爸爸希望我当医生，我花了十年才敢说自己不愿意。',
        distillation: '活在别人的期望里，最后谁都不会满意。',
      },
      { key: 'zh-dinner', quote: '一家人最难得的不是团圆饭，而是饭桌上还有话说。' },
    ],
  },
  {
    title: '小店经营笔记',
    notes: [
      {
        key: 'zh-pricing',
        quote: '降价最容易，涨回去最难。',
        thought: '咖啡店去年打折拉来的客人，恢复原价之后几乎都没再来。',
        distillation: '不要靠打折吸引顾客，要给他们一个回来的理由。',
      },
      {
        key: 'zh-hiring',
        quote: '招人时看简历，留人时看尊重。',
        thought: '小林离职不是因为工资，是因为排班从来没人问过他的意见。',
      },
      { key: 'zh-location', quote: '好地段的租金，其实是提前支付的广告费。' },
    ],
  },
  {
    title: '身体不会说谎',
    notes: [
      {
        key: 'zh-running',
        quote: '跑步的前二十分钟属于借口，之后才属于身体。',
        thought: '膝盖疼是因为步子太大，换成小步快跑以后就好了。',
      },
      {
        key: 'zh-insomnia',
        quote: '失眠的人不是睡不着，而是放不下白天。',
        thought: '睡前把明天要做的事写在纸上，入睡快了很多。',
        distillation: '把担心写下来，大脑才肯下班。',
      },
      { key: 'zh-sugar', quote: '糖给的快乐，下午三点就要还。' },
    ],
  },
  {
    title: '写作这件小事',
    notes: [
      {
        key: 'zh-draft',
        quote: '初稿的任务只有一个：存在。',
        thought: '总想第一遍就写好，结果一个月没动笔。先写烂的，再改。',
        distillation: '拖延多半来自完美主义，允许自己写出糟糕的第一稿。',
      },
      {
        key: 'zh-editing',
        quote: '删掉你最得意的那一句，文章往往就好了。',
      },
      {
        key: 'zh-reader',
        quote: '写给所有人的文章，没有一个人会读完。',
        thought: '每次动笔前先想好是写给谁看的，我现在想象的读者是表妹。',
      },
    ],
  },
  {
    title: '技术与人',
    notes: [
      {
        key: 'zh-ai',
        quote: '人工智能替我们写字，却不能替我们想清楚要说什么。',
        thought: '用ＡＩ写周报很方便，但写完之后我自己都不记得这周做过什么。',
        distillation: '可以让机器润色，不能让机器替自己思考。',
      },
      {
        key: 'zh-privacy',
        quote: '免费的软件，用你的秘密结账。',
        thought: '删掉了三个天气应用，它们居然都要读取通讯录。',
      },
      { key: 'zh-open-source', quote: '开源不是免费的午餐，是大家一起洗碗的厨房。' },
    ],
  },
  {
    title: '历史的缝隙',
    notes: [
      {
        key: 'zh-canal',
        quote: '运河改变的不只是粮食的路线，还有方言的边界。',
        thought: '难怪扬州话和淮安话听起来那么近。',
      },
      {
        key: 'zh-records',
        quote: '史书记下的是胜利者的名字，账本记下的是普通人的日子。',
        distillation: '想了解一个时代，先看它的物价和账本。',
      },
      { key: 'zh-wall', quote: '城墙防得住骑兵，防不住饥荒。' },
    ],
  },
  {
    title: '一个人的旅行',
    notes: [
      {
        key: 'zh-travel',
        quote: '旅行的意义不在抵达，而在迷路之后有人给你指路。',
        thought: '在京都迷路那天下午，比所有景点都难忘。以后行程每天只安排一件事。',
      },
      {
        key: 'zh-luggage',
        quote: '行李的重量，等于你对未来的担心。',
        thought: '七天只带一个背包完全够用，鞋子只带一双。',
        distillation: '轻装出门：带不走的，当地都买得到。',
      },
      { key: 'zh-photos', quote: '忙着拍照的人，把风景留给了硬盘。' },
    ],
  },
  {
    title: '静かな台所',
    notes: [
      {
        key: 'ja-dashi',
        quote: '出汁を急ぐと、味噌汁は必ずそれを覚えている。',
        thought: '昆布を前の晩から水に浸けておくだけで、朝の味噌汁がまったく違う。',
      },
      {
        key: 'ja-knife',
        quote: 'よく切れる包丁は、料理人を丁寧にする。',
        thought: '月に一度、日曜日に包丁を研ぐことにした。',
        distillation: '道具の手入れは、料理の腕より先に上達する。',
      },
      { key: 'ja-leftovers', quote: '残り物には、昨日の自分からの手紙が入っている。' },
    ],
  },
  {
    title: '本を手放す',
    notes: [
      {
        key: 'ja-tsundoku',
        quote: '積読とは、未来の自分への信頼である。',
        thought: '買った本を読まないことに罪悪感があったが、本棚は予定表ではないと思えるようになった。',
        distillation: '読めない本があるのは、好奇心が残っている証拠だ。',
      },
      {
        key: 'ja-library',
        quote: '図書館の本には、知らない人の付箋の跡が残っている。',
        thought: '子どもと毎週土曜日に図書館へ通う習慣ができた。',
      },
      { key: 'ja-cover', quote: '表紙を外すと、本は急に無口になる。' },
    ],
  },
  {
    title: '働き方の断片',
    notes: [
      {
        key: 'ja-overtime',
        quote: '残業は、計画の失敗を体力で払うことだ。',
        thought: '今月から夜七時にパソコンを閉じる。最初の週は不安だったが、仕事の量は変わらなかった。',
        distillation: '締め切りより先に、終業の時刻を決める。',
      },
      {
        key: 'ja-email',
        quote: 'メールの返事が早い人は、他人の予定で生きている。',
        thought: 'メールは一日二回だけ確認すると決めたら、集中できるようになった。',
      },
    ],
  },
  {
    title: 'On Gardens and Time',
    notes: [
      {
        key: 'pruning',
        quote: 'Prune in winter, when the tree cannot argue.',
        thought: 'Cut the apple tree too late last year and got no fruit at all.',
      },
      {
        key: 'patience',
        quote:
          'The gardener who digs up the seed to see whether it grows has learnt nothing of gardens or of seeds.',
        thought: 'Same with checking on the new team every day. Patience is a kind of trust.',
        distillation: 'Patience means leaving things alone on purpose.',
      },
      { key: 'weeds', quote: 'A weed is a plant with a poor sense of property.' },
    ],
  },
]

export const recallQuestions: RecallQuestion[] = [
  ['Why do I reread the same novels?', 'rereading'],
  ['What did I write about underlining and notes in the margin?', 'margins'],
  ['how do I get my sourdough starter going in winter', 'sourdough'],
  ['When should salt be added to the dough?', 'salt'],
  ['Why did we lose weeks over the pricing decision?', 'remote-trust'],
  ['What was my idea about cancelling meetings?', 'meetings'],
  ['Is it normal to wake up at three at night?', 'naps'],
  ['does drinking coffee in the afternoon hurt my sleep?', 'caffeine'],
  ['What did I learn from selling in the crash?', 'index-funds'],
  ['Should I buy a flat or keep renting?', 'renting'],
  ['What do I think about bored children?', 'boredom'],
  ['How can I help someone who is grieving?', 'funeral'],
  ['What helps to change habits?', 'habits'],
  ['Can I trust citations from an AI?', 'hallucination'],
  ['What happened when our road was closed to cars?', 'cars'],
  ['When is the right time for pruning apple trees?', 'pruning'],
  ['What have I noted on being patient?', 'patience'],
  ['我对一年读很多本书是怎么看的？', 'zh-slow'],
  ['读书笔记应该怎么做才记得住？', 'zh-notes'],
  ['怎样才能不被手机打扰、专心工作？', 'zh-phone'],
  ['我写过关于孤独的什么想法？', 'zh-solitude'],
  ['怎么和老朋友保持联系？', 'zh-friends'],
  ['妈妈的眼睛该怎么办？', 'zh-parents'],
  ['关于父母的期望我说过什么', 'zh-expectation'],
  ['打折到底能不能留住顾客？', 'zh-pricing'],
  ['小林为什么离职？', 'zh-hiring'],
  ['跑步膝盖疼怎么办', 'zh-running'],
  ['晚上失眠有什么办法？', 'zh-insomnia'],
  ['为什么我写作总是拖延？', 'zh-draft'],
  ['用AI写周报有什么问题？', 'zh-ai'],
  ['手机应用读取通讯录的那件事', 'zh-privacy'],
  ['怎么了解一个时代的普通人？', 'zh-records'],
  ['在京都迷路是什么感觉？', 'zh-travel'],
  ['出门旅行要带多少行李？', 'zh-luggage'],
  ['美味しい味噌汁の作り方は？', 'ja-dashi'],
  ['包丁はどのくらいの頻度で研ぐ？', 'ja-knife'],
  ['積読についてどう思っていた？', 'ja-tsundoku'],
  ['残業を減らすために何をした？', 'ja-overtime'],
  ['メールを確認する回数は？', 'ja-email'],
  ['写文章前要想清楚读者是谁吗？', 'zh-reader'],
]

/** Nothing is ever tuned on these. */
export const unseenQuestions: RecallQuestion[] = [
  ['How do I get a soft crust on my loaf?', 'oven'],
  ['What did Marta do that I want to copy?', 'feedback'],
  ['why is the second year after a death so hard', 'anniversary'],
  ['What is the bottleneck in our team?', 'bottleneck'],
  ['Are translators losing their work to machines?', 'jobs'],
  ['What did Emil ask me about the phone?', 'bedtime-stories'],
  ['Do benches help lonely people?', 'benches'],
  ['What makes budgeting worth it?', 'budget'],
  ['一边开会一边回邮件行不行？', 'zh-multitask'],
  ['短视频对时间有什么影响', 'zh-short-video'],
  ['扬州话为什么像淮安话？', 'zh-canal'],
  ['好地段的房租值得吗？', 'zh-location'],
  ['下午吃糖会怎么样？', 'zh-sugar'],
  ['改文章的时候要删什么？', 'zh-editing'],
  ['我是怎么理解开源软件的？', 'zh-open-source'],
  ['旅行时一直拍照好吗？', 'zh-photos'],
  ['一家人吃饭的时候', 'zh-dinner'],
  ['子どもと図書館に行くのは何曜日？', 'ja-library'],
  ['残り物について書いたこと', 'ja-leftovers'],
  ['本の表紙を外したらどうなる？', 'ja-cover'],
]

/** Passages that a reader selects in another item, and notes that bear on them. */
export const recallSelections: RecallQuestion[] = [
  [
    'What we call willpower is mostly furniture: people keep the habits that their rooms make easy.',
    'habits',
  ],
  ['The children complained of boredom all morning, and by noon they had invented a kingdom.', 'boredom'],
  [
    'Every decision of the committee was written down the same day, or it was not a decision at all.',
    'remote-trust',
  ],
  [
    'She slept badly and blamed the moon, though it was the third cup of coffee that kept her awake.',
    'caffeine',
  ],
  ['Patience, he told his apprentice, is knowing when to leave the seed in the ground.', 'patience'],
  ['真正的专注来自环境的安排：把手机留在门外，注意力自然会回来。', 'zh-phone'],
  ['她渐渐发现，独处并不等于孤独，一个人的晚餐也可以很丰盛。', 'zh-solitude'],
  ['完美主义者最大的敌人是空白页，他们宁可拖延也不愿写出一篇糟糕的初稿。', 'zh-draft'],
  ['商家一旦习惯用打折吸引顾客，就再也回不到原来的价格。', 'zh-pricing'],
  ['本棚に並んだ読んでいない本は、好奇心の記録でもある。', 'ja-tsundoku'],
]
