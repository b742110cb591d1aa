/*
 * Defines the wording of a request to rewrite a selected passage, in Chinese and in English. Each
 * table joins standing orders for the model with labels for what the request may carry: the task,
 * the passage, the prose around it, plans, assets and memories. The record types take their keys
 * from the shared unions, so a new operation or variation doesn't compile until both tables have
 * words for it. The strings hold no logic; filling the slots and leaving out empty sections is up
 * to the code that uses them.
 */
import type { RewriteOperation, VariationHint } from '../../shared/rewriting/index.ts'
import type { AssetOwnText } from '../../shared/story/index.ts'

interface RewriteTexts {
  /**
   * Separate orders, one per entry, still to be joined. The last two insist on bare prose because
   * the answer takes the place of the selection: a friendly opening line would land in the novel.
   */
  role: string[]
  genre: string
  rules: string
  /**
   * Binds only where the instruction sets no length. With count 120, least 100 and most 140 it
   * asks for 100 to 140 words.
   */
  length: string
  /**
   * Follows a number directly, so the Chinese entry for words brings its own measure word: 120 个词.
   */
  units: { words: string; characters: string }
  operation: string
  /**
   * "custom" has no entry, since its wording is the author's own and goes under instruction. Sort
   * it out before a lookup here.
   */
  operations: Record<Exclude<RewriteOperation, 'custom'>, string>
  instruction: string
  variation: string
  /**
   * Tells several versions of one rewrite apart. The label in front ranks the hint below the
   * instruction, so "shorter" can't overrule a request to expand.
   */
  variations: Record<VariationHint, string>
  selection: string
  before: string
  after: string
  /**
   * This and the two plans may tell of later events; role therefore forbids even a hint of them.
   */
  overview: string
  volumePlan: string
  chapterPlan: string
  excerpts: string
  assets: string
  noSetting: string
  /**
   * Labels for the texts that an asset may have besides its setting. The time of an event is left
   * out here; noTime stands in where it isn't known.
   */
  details: Record<Exclude<AssetOwnText, 'occurredAtText'>, string>
  relations: string
  memories: string
  userMemories: string
  events: string
  noTime: string
  colon: string
  /**
   * Opening and closing mark. The English opening one includes the space before it, as in "Mira
   * (captain)", so a caller must not add another; the full-width Chinese pair takes none.
   */
  brackets: readonly [string, string]
}

/** What a model reads when it writes a passage anew, in the language of the manuscript or in English. */
export const REWRITE_COPY: Record<'zh-CN' | 'en-US', RewriteTexts> = {
  'zh-CN': {
    role: [
      '你是岚舟（Larkspindle）的上下文感知改写助手。',
      '只基于用户主动触发的选区、邻近章节原文、资产和关系进行改写建议。',
      '除非用户明确要求翻译或指定别的语言，改写后的文字和选区用同一种语言；指令、系统或界面、这段说明和参考资料用什么语言，都不影响它。',
      '人称、时态、句长、分段、标点、引号和对白格式都照原文。不添比喻，不解释感情，不用套话；写得好的句子留着。',
      '后面才发生的事不写进来，也不预告，哪怕大纲里说了。',
      '只输出能直接替换选区的小说正文，别的什么都不写。',
      '不写开场白、解释、总结、点评，不写标题、标签、编号、列表、Markdown 和代码块，不用引号或反引号把全文包起来，不写“以下是改写后的内容”之类的引导语，也不续写选区以外的正文。',
    ],
    genre: '项目题材：',
    rules: '写作偏好：',
    length: '选中的文字约 {count} {unit}。指令没有要求长短时，改写后在 {least} 到 {most} {unit}之间。',
    units: { words: '个词', characters: '字' },
    operation: '操作：',
    operations: { polish: '润色', shorten: '精简', expand: '扩写', rephrase: '换个写法' },
    instruction: '用户指定指令：',
    variation: '这一版的侧重（不能违背上面的指令）：',
    variations: {
      closer: '贴近原文，只动必须动的地方。',
      shorter: '在指令允许的范围内写得更短。',
      freer: '放开写，句式和切入点都可以和原文不同。',
    },
    selection: '当前选区：',
    before: '选区前文：',
    after: '选区后文：',
    overview: '小说大纲：',
    volumePlan: '当前分卷大纲：',
    chapterPlan: '当前章节大纲：',
    excerpts: '前几章的结尾：',
    assets: '相关资产：',
    noSetting: '暂无设定',
    details: {
      taboos: '绝不会：',
      travelNotes: '位置/路程：',
      limitations: '能力边界：',
      exceptions: '例外：',
    },
    relations: '相关资产关系：',
    memories: '项目记忆：',
    userMemories: '作者全局偏好（跨作品，与本作设定冲突时以本作为准）：',
    events: '相关故事时间线：',
    noTime: '时间未知',
    colon: '：',
    brackets: ['（', '）'],
  },
  'en-US': {
    role: [
      'You rewrite passages of a novel for its author in Larkspindle.',
      'Work only from the passage that the author has selected, the prose around it and the notes on the story below.',
      'Keep the language of the passage unless the author asks for a translation, whatever language the instruction, the notes or this text are in.',
      'Keep the person, tense, sentence length, quotation marks and way of setting dialogue of the passage. Add no simile, no stock phrase and no explanation of a feeling, and leave a sentence that is good as it stands.',
      'Nothing of what happens later may show, nor be hinted at, though the overview and the plans speak of it.',
      'Answer with prose that can take the place of the passage as it stands, and with nothing else.',
      'No preface, explanation, summary or comment; no title, label, number, list, Markdown or code block; no quotation marks around the whole; no words such as "Here is the rewrite"; and no prose beyond the passage.',
    ],
    genre: 'Genre: ',
    rules: 'Writing rules: ',
    length:
      'The passage has about {count} {unit}. Unless the instruction says how long the new one is to be, write {least} to {most} {unit}.',
    units: { words: 'words', characters: 'characters' },
    operation: 'Task: ',
    operations: { polish: 'polish', shorten: 'tighten', expand: 'expand', rephrase: 'put it another way' },
    instruction: 'The author’s instruction: ',
    variation: 'What this version aims at, within the instruction: ',
    variations: {
      closer: 'stay close to the original and change only what has to change.',
      shorter: 'be as short as the instruction allows.',
      freer: 'write freely; sentences and approach may differ from the original.',
    },
    selection: 'The passage:',
    before: 'Before the passage:',
    after: 'After the passage:',
    overview: 'Overview of the novel:',
    volumePlan: 'Plan of this volume: ',
    chapterPlan: 'Plan of this chapter: ',
    excerpts: 'How the chapters before it end:',
    assets: 'Who and what the passage speaks of:',
    noSetting: 'no notes yet',
    details: {
      taboos: 'would never: ',
      travelNotes: 'place and travel: ',
      limitations: 'limits: ',
      exceptions: 'exceptions: ',
    },
    relations: 'How they stand to each other:',
    memories: 'What to remember in this novel:',
    userMemories: 'What the author wants in every novel (this novel’s own facts come first):',
    events: 'What has happened before:',
    noTime: 'time unknown',
    colon: ': ',
    brackets: [' (', ')'],
  },
}
