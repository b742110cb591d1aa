/*
 * Holds the built-in rules for Chinese prose as plain data, which the analysis filters by
 * configuration and then runs. The same phrase groups serve two rules: one reports each phrase,
 * the other reports phrases only where they gather. At medium and high sensitivity the second has
 * a cluster minimum of `Infinity`, so a paragraph doesn't report the same phrase twice. Its
 * chapter check is gated separately, by 800 characters and 4 hits. The structure rules carry no
 * words, only the name of a detector and, for repetition and modifiers, a threshold that falls
 * from 4 to 3 at high sensitivity.
 */
import type { LexiconGroup, LintRule } from './types.ts'

/**
 * Terms are split at any white space, so line breaks and indentation in the lists mean nothing,
 * and a phrase can't contain a blank. Trimming prevents empty terms at either end. All groups
 * share one category, so muting it silences both cliché rules.
 */
const group = (id: string, terms: string): LexiconGroup => ({
  id,
  category: 'phrasing.cliche',
  messageKey: `textLint.rule.${id}`,
  densityMessageKey: 'textLint.rule.clicheDensity',
  terms: terms.trim().split(/\s+/),
})

/** Phrases that machines write all the time, and readers overlook. */
const AI_CLICHE_GROUPS = [
  // Faces, looks and voices
  group(
    'manner',
    `嘴角勾起 唇角微扬 眼眸深处 闪过一丝 闪过一抹 不易察觉 微不可查 若有所思地 若无其事 不动声色 面无表情地 淡淡地开口 意味深长 讳莫如深 不置可否
     眉头微皱 眉头紧锁 剑眉星目 深邃的眼眸 目光如炬 目光灼灼 眼神骤然一冷 一字一顿 咬牙切齿 斩钉截铁 不容拒绝 不容置疑 波澜不惊 云淡风轻 娓娓道来 侃侃而谈
     语重心长 一抹苦涩 沉默了片刻 嘴角泛起 眼底闪烁 心照不宣 不约而同 异口同声 面面相觑 如释重负 喜出望外 大惊失色 瞠目结舌 哑口无言 欲言又止
     含情脉脉 脉脉不语`,
  ),
  group(
    'stock',
    `空气仿佛凝固 时间仿佛静止 仿佛过了一个世纪 只留下一个背影 意料之中 不出所料 一切尽在不言中 千言万语 无声胜有声 五味杂陈 百感交集 思绪万千 涌上心头 恍如隔世
     如坠冰窟 如遭雷击 醍醐灌顶 豁然开朗 不寒而栗 毛骨悚然 惊为天人 倾国倾城 绝世无双 举世无双 睥睨天下 气势磅礴 排山倒海 惊天动地 石破天惊 雷霆万钧 摧枯拉朽
     势如破竹 兵不血刃 不可思议 难以置信 无与伦比 前所未有 空前绝后 宿命的安排 冥冥之中 鬼使神差 阴差阳错 戛然而止 呼之欲出 跃然纸上 不言而喻 与生俱来
     一缕青丝 一股寒意 良久之后 不知过了多久 时间一分一秒 夜色如墨 月光如水 晨光熹微 华灯初上 灯火阑珊 万籁俱寂 鸦雀无声 死一般的寂静 空气中弥漫着`,
  ),
]

/**
 * Derived from the groups, so a phrase added there appears here too.
 */
export const AI_CLICHE_TERMS = AI_CLICHE_GROUPS.flatMap(({ terms }) => terms)

/** What Chinese prose is checked for, whoever wrote it. */
export const AI_FLAVOR_RULES: readonly LintRule[] = [
  {
    kind: 'lexicon',
    id: 'phrasing.cliche',
    tier: 'medium',
    severity: 'info',
    mode: 'each',
    groups: AI_CLICHE_GROUPS,
    thresholds: {},
    gates: {},
  },
  {
    kind: 'lexicon',
    id: 'phrasing.cliche-cluster',
    tier: 'low',
    severity: 'info',
    mode: 'cluster',
    groups: AI_CLICHE_GROUPS,
    thresholds: { clusterMinHits: 2, densityPerThousand: 2 },
    // From here on each one is told of anyway.
    sensitivityOverrides: { medium: { clusterMinHits: Infinity }, high: { clusterMinHits: Infinity } },
    gates: { densityMinChars: 800, densityMinHits: 4 },
  },
  {
    kind: 'structure',
    id: 'phrasing.expository',
    tier: 'medium',
    severity: 'info',
    category: 'phrasing.expository',
    messageKey: 'textLint.rule.expository',
    detector: 'expository',
    thresholds: {},
    gates: {},
  },
  {
    kind: 'structure',
    id: 'phrasing.repetition',
    tier: 'medium',
    severity: 'info',
    category: 'phrasing.repetition',
    messageKey: 'textLint.rule.repetition',
    detector: 'sentence-head-repetition',
    thresholds: { headRepeatMinRun: 4 },
    sensitivityOverrides: { high: { headRepeatMinRun: 3 } },
    gates: {},
  },
  {
    kind: 'structure',
    id: 'phrasing.modifiers',
    tier: 'medium',
    severity: 'info',
    category: 'phrasing.modifiers',
    messageKey: 'textLint.rule.modifiers',
    detector: 'adjective-stack',
    thresholds: { modifierMinCount: 4 },
    sensitivityOverrides: { high: { modifierMinCount: 3 } },
    gates: {},
  },
  {
    kind: 'structure',
    id: 'phrasing.ending',
    tier: 'medium',
    severity: 'info',
    category: 'phrasing.ending',
    messageKey: 'textLint.rule.ending',
    detector: 'sentimental-ending',
    thresholds: {},
    gates: {},
  },
]
