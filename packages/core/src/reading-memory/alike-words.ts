import { foldText } from './fold-text.ts'

/**
 * Everyday words for one thing, in the languages of the application. Readers remember what a note was about, and rarely
 * how they put it.
 */
const groups = `
  child children kid son daughter toddler 孩子 小孩 儿子 女儿 娃 子ども 子供 息子 娘
  mother mom mum mama 妈妈 我妈 母亲 老妈 母 お母さん
  father dad papa 爸爸 我爸 父亲 老爸 父 お父さん
  parents 父母 爸妈 両親
  grandmother grandma granny nan 奶奶 外婆 姥姥 祖母 おばあちゃん
  grandfather grandpa granddad 爷爷 外公 姥爷 祖父 おじいちゃん
  husband 丈夫 老公 旦那
  wife 妻子 老婆 太太 媳妇 妻 奥さん
  brother sister sibling 哥哥 弟弟 姐姐 妹妹 兄弟 姉妹
  relative aunt uncle cousin 亲戚 舅舅 堂妹 表弟 叔叔 阿姨 親戚 叔父 叔母
  friend buddy 朋友 闺蜜 友だち 友達 友人
  neighbour neighbor 邻居 隔壁 隣 隣人 近所
  boss manager supervisor 老板 领导 上司 经理 社長
  colleague coworker 同事 同僚
  doctor physician surgeon 医生 大夫 医師 医者
  hospital clinic 医院 住院 病院 入院
  surgery operation 手术 开刀 手術
  medicine pill drug 药 吃药 薬
  ill sick illness disease 生病 疾病 得病 病気
  pain hurt ache 疼 疼痛 痛み 痛い
  die died death dead funeral 去世 死亡 过世 葬礼 亡くな 葬式 死
  baby birth pregnant 婴儿 怀孕 出生 赤ちゃん 妊娠 出産
  marry married wedding marriage 结婚 婚姻 婚礼 結婚
  divorce divorced breakup 离婚 分手 離婚
  quarrel 吵架 争吵 喧嘩
  money cash 钱 现金 お金 現金
  price cost expensive cheap fee fare 价格 价钱 费用 便宜 涨价 値段 価格 料金 高い 安い 値上げ
  salary wage income 工资 薪水 收入 給料 収入
  donate donation donated charity 捐款 捐钱 慈善 寄付 募金
  fined penalty punishment punish 罚款 罚钱 惩罚 罰金 罰
  tax taxes 税 税金
  job work employment career 工作 职业 就业 仕事 職業
  interview 面试 求职 应聘 面接 就職
  fired layoff unemployed unemployment 失业 裁员 下岗 失業 解雇
  overtime 加班 残業
  resign resigned 辞职 离职 退職 辞め
  office company 公司 办公室 単位 会社 職場
  factory steelworks 工厂 厂子 工場
  shop 商店 店铺 お店
  presentation slides talk lecture speech 演讲 幻灯片 讲座 発表 スライド 講演
  school pupil class teacher 学校 老师 上学 教師 授業
  university college degree 大学 专业 学历 学部
  exam test 考试 测验 試験 テスト
  home house flat apartment 房子 公寓 住处 アパート 住まい
  rent landlord tenant 房租 租房 房东 家賃
  kitchen cook cooking recipe 厨房 做饭 菜谱 台所 料理 レシピ
  food meal dinner lunch breakfast 食物 吃饭 晚饭 早饭 午饭 食べ物 食事 夕食 朝食
  alcohol beer wine 喝酒 酒 お酒 飲み
  garden plant flowers 花园 植物 种花 庭 花
  tree forest 树 植树 种树 森林 植树造林
  dog puppy 狗 犬
  cat kitten 猫 猫咪
  insect bee wasp 昆虫 蜜蜂 虫
  car driving driver 汽车 开车 司机 車 運転
  train subway underground metro 火车 地铁 電車 地下鉄
  bicycle bike cycling 自行车 骑车 自転車
  plane flight flying airport 飞机 航班 飛行機 空港
  travel trip journey holiday vacation 旅行 旅游 出差 旅 休暇
  walk walking stroll 散步 走路 散歩 歩く 歩け
  run running jog jogging marathon 跑步 马拉松 走る ランニング マラソン ランナー
  sport exercise workout gym 运动 锻炼 健身 筋トレ
  sleep asleep insomnia nap 睡觉 睡眠 失眠 午睡 眠り 寝る 不眠 昼寝
  morning 早上 早晨 早起 朝 早起き
  late delay delayed unpunctual 迟到 晚到 遅刻 遅れ
  clock watch alarm 手表 闹钟 时钟 時計 目覚まし
  phone smartphone 手机 屏幕 スマホ 携帯 電話
  app 应用 软件 アプリ
  computer software code programming 电脑 编程 代码 程序 パソコン プログラム
  letter 写信 书信 手紙
  film movie cinema 电影 映画
  music song singing 音乐 歌曲 唱歌 音楽 歌
  picture photo photograph 照片 拍照 写真
  language dialect accent 语言 方言 口音 外语 言語 訛り 訛
  foreign abroad emigrant emigrate emigration immigrant homesick 国外 出国 移民 思乡 外国 海外 移住
  country countries nation border frontier 国家 边境 国境
  war soldier 战争 打仗 戦争 兵隊
  government politics political politician petition 政府 政治 政治家
  environment climate pollution 环境 环保 气候 污染 環境 気候
  weather rain storm 天气 下雨 天気 雨
  earthquake flood disaster 地震 洪水 灾难 災害
  angry anger furious annoyed 生气 愤怒 发火 怒り 怒る 怒っ
  sad sadness grief cry cried 难过 悲伤 哭 悲しい 悲しみ 泣い
  afraid fear scared anxious anxiety worry 害怕 恐惧 焦虑 担心 不安 怖い 恐れ
  happy happiness joy 幸福 快乐 开心 幸せ 喜び
  lonely loneliness alone solitude 孤独 寂寞 独处 寂し
  tired exhausted burnout 累 疲惫 倦怠 疲れ
  regret apology apologise apologize 后悔 道歉 抱歉 後悔 謝る 謝罪
  guilt guilty shame ashamed 内疚 愧疚 羞耻 罪悪感 恥
  lie lying liar 撒谎 说谎 谎言 嘘
  mistake error 错误 犯错 失误 間違い 失敗
  simple simplicity 简单 简洁 極简 シンプル 簡単
  gift bribe 礼物 送礼 收礼 红包 贈り物 プレゼント
  tattoo 纹身 刺青 入れ墨 タトゥー
  bath bathing bathhouse 洗澡 澡堂 浴池 風呂 銭湯 入浴
  date 约会 デート
`

const byWord = new Map<string, Set<string>>()
for (const line of groups.split('\n')) {
  const words = foldText(line).split(/\s+/).filter(Boolean)
  for (const word of words) for (const other of words) byWord.getOrInsert(word, new Set()).add(other)
}

/** The other words for what a word of a query stands for, also where it is only a part of that word. */
export function alikeWords(word: string, query: string): string[] {
  const known = byWord.has(word)
    ? [word]
    : longWords.filter((long) => long.includes(word) && query.includes(long))
  return known.flatMap((one) => [...(byWord.get(one) ?? [])]).filter((other) => other !== word)
}

const longWords = [...byWord.keys()].filter((word) => word.length > 2 && !/[a-z]/.test(word))
