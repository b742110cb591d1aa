// What the check knows of Chinese prose.

/** Words with which somebody explains rather than tells, the longest first. */
export const CONNECTIVES_BY_LENGTH = [
  '综上所述',
  '总而言之',
  '换句话说',
  '由此可见',
  '值得注意的是',
  '值得一提的是',
  '不得不说的是',
  '需要指出的是',
  '更重要的是',
  '与此同时',
  '总的来说',
  '简而言之',
  '不难看出',
  '毫无疑问',
  '首先',
  '其次',
  '第一',
  '第二',
  '第三',
  '总之',
  '此外',
].sort((one, other) => other.length - one.length)

/** What must follow such a word: without it, "第一" begins "第一个人". */
export const SEPARATORS: ReadonlySet<string> = new Set('，,、：:')

export const ENUMERATION_PATTERN =
  /^(?:[（(][一二三四五六七八九十\d]{1,2}[)）]|[一二三四五六七八九十]{1,2}、|\d{1,2}[.．、](?!\d))\s*/
export const CIRCLED_ENUMERATION_PATTERN = /^[①-⑳]\s*/

const IDEOGRAPH = /^\p{sc=Han}$/u

/** 地 makes an adverb of what stands before it, unless it is the ground: in these it ends a word. */
const ADVERBIAL_STOPLIST = new Set(
  `土地 大地 天地 场地 基地 营地 草地 领地 墓地 陆地 当地 原地 各地 外地 本地 遍地 落地 就地 满地 倒地 此地 圣地 腹地 境地
   余地 的地 战地 田地 荒地 空地 平地 山地 高地 低地 湿地 沼地 林地 雪地 沙地 盆地 耕地 心地 质地 产地 驻地 阵地 重地
   禁地 绝地 极地 飞地 工地 胜地 故地 异地 内地 谷地 洼地 封地 席地 着地 触地 伏地 跪地 坐地 拔地 扫地 随地 特地 忽地 蓦地
   霍地 暗地 背地 坡地 坟地 园地 菜地 宝地 属地 民地 险地 死地 之地 某地 两地 多地 四地 在地 于地 该地 整地 种地 离地 占地
   实地 见地 一地 这地 那地 入地 下地 贴地 撑地 点地 拖地 租地 旧地 要地 别地 福地 凶地 隙地 海地 旷地 泥地 石地`
    .trim()
    .split(/\s+/),
)

/** And in these it begins one. */
const GROUND = new Set(
  '方下面上点位图区球狱形板牢道步盘带窖震铁址主毯平底势理窟穴洞域表砖宫府心气脉界里名契基貌层雷产皮段',
)

/** How many 地 say how something is done. */
export function countAdverbials(text: string): number {
  let count = 0
  for (let at = text.indexOf('地'); at >= 0; at = text.indexOf('地', at + 1)) {
    const [before, after] = [text.charAt(at - 1), text.charAt(at + 1)]
    if (!IDEOGRAPH.test(before) || !IDEOGRAPH.test(after)) continue
    if (!ADVERBIAL_STOPLIST.has(`${before}地`) && !GROUND.has(after)) count++
  }
  return count
}

let chineseWords: Intl.Segmenter | undefined

/**
 * Whether two characters are no word where they stand, since the next one begins with the second of them: what looks like 大麻
 * is 麻烦 in 大麻烦. Longer words stand nowhere by chance.
 */
export function onlyMeet(text: string, start: number, end: number): boolean {
  if (end - start !== 2) return false
  chineseWords ??= new Intl.Segmenter('zh', { granularity: 'word' })
  const last = chineseWords.segment(text).containing(start + 1)
  return last?.index === start + 1 && last.segment.length > 1
}

/** Adjectives that are quickly at hand. */
export const MODIFIERS =
  `淡淡的 深深的 冷冷的 轻轻的 缓缓的 静静的 微微的 冰冷的 温柔的 深邃的 璀璨的 绚烂的 斑驳的 氤氲的 朦胧的 迷离的
  苍白的 苍凉的 孤独的 孤寂的 寂静的 幽深的 幽暗的 漆黑的 浓重的 浓郁的 柔和的 柔软的 炽热的 滚烫的 清冷的 清澈的 凛冽的 刺骨的
  古老的 神秘的 沉重的 复杂的 坚定的 坚毅的 倔强的 疲惫的 锐利的 凌厉的 耀眼的 刺眼的 晶莹的 无尽的 无边的 巨大的 细密的 细碎的
  悠长的 低沉的 沙哑的 磁性的 修长的 纤细的 精致的 完美的 绝美的 莫名的 难以言喻的 不易察觉的 若有若无的`
    .trim()
    .split(/\s+/)

const SENTIMENTAL = [
  /(?:才|只是)刚刚?开始[。！…”]*$/,
  /(?:只是|仅仅是|不过是)(?:一个)?开始[。！…”]*$/,
  /命运的(?:齿轮|车轮|轮盘)/,
  /^(?:那|这)一刻.*(?:终于|忽然|突然)?(?:明白|懂得|懂了|知道|意识到)/,
  /(?:从此|从今往后|从这一刻起).*(?:不再|再也|永远|都将)/,
  /(?:未来|明天|前路).*(?:等待着|在等着|等着(?:他|她|他们|她们|我|我们))/,
  /(?:故事|传说|传奇|征途|旅程).*(?:还在继续|仍在继续|还没有结束|远未结束|才刚)/,
  /(?:也许|或许)，?这(?:就|便)是.*(?:意义|答案|宿命|人生|爱|成长)/,
  /(?:希望|光明|黎明|爱).*(?:终将|总会|终究会)/,
]

/** Whether a sentence closes a story with a formula that would close any other as well. */
export const isSentimentalClosingSentence = (text: string): boolean =>
  SENTIMENTAL.some((formula) => formula.test(text))

/** Something happens where one of these stands. */
export const EVENT_VERBS =
  `推开 拉开 打开 关上 合上 站起 起身 坐下 跪下 倒下 跌倒 摔倒 转身 回头 抬头 低头 点头 摇头 伸手 挥手 握住 抓住 抓起 拿起 拿出 掏出
  拔出 抽出 举起 放下 扔下 扔进 丢下 递给 接过 推倒 踢开 撞开 冲进 冲出 冲向 跑向 跑进 跑出 走进 走出 走向 走到 走过 离开 追上 追了 跳下 跳上 跳进 爬上
  爬起 扑向 扑倒 砍下 砍向 刺向 刺进 射向 开枪 扣动 点燃 点着 吹灭 熄灭 敲门 敲响 响起 响了 炸开 爆炸 落下 掉下 掉进 沉下 沉入 断了 碎了 倒了 灭了 锁上 撕开
  撕掉 咬住 吞下 喝下 签下 写下 按下 拨通 挂断 开走 驶向 驶出 上了船 上了车`
    .trim()
    .split(/\s+/)
