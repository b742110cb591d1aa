/*
 * Holds what a model is told about the format of a chapter settlement, in Chinese and in English.
 * recordsIn fixes the shape of the example records and RECORDS fills it with words for each
 * language; formatNotes hands these records out singly, while exampleIn builds a whole YAML
 * document from two of them. changesetFormat joins hint, guide, example, schema and size limit for
 * the document tools. It calls exampleIn while the module loads, so RECORDS has to be initialised
 * above it.
 */
import { toolInputSchema } from '../../../../shared/assistant/tool-input/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { chapterStoryChangeset } from '../../../story/index.ts'
import type { DocumentFormat } from '../../documents/family.ts'
import { serializeDocumentYaml } from '../../yaml/parse.ts'
import { CHAPTER_SYNC_DOCUMENT_MAX_CHARS } from './changeset-text.ts'

// What a model is told of a settlement's records. The short hint and the examples come with every preparation, the rest when
// it asks.

const CHINESE_HINT =
  '整章结算 YAML：events/states/knowledge/awareness/plotlines 五数组；旧记录逐条把 REVIEW_REQUIRED 改为 keep/revise/retract，新记录 create。程序绑定正文基线，不修改 ID/hash。stage_chapter_story_change(ref, ops, keep) 批量暂存，最后 sync_chapter_story(ref) 一次提交。'

/**
 * Both guides state the same rules, so a changed rule has to be changed in each. The limit is
 * filled in from the constant that also bounds parsing, and reads 200000 here.
 */
const CHINESE_GUIDE = `先 prepare_chapter_sync，读取返回的只读 baseline 和需要的正文，再用 stage_chapter_story_change 批量暂存 ops 和显式 keep 索引；草稿句柄不变，版本由 runtime 绑定。五个数组必需，无变更也保留空数组；字段为 null 与省略相同，修订时保留原值，空文本清空；runtime 绑定章节/正文 hash/依赖，YAML 中不能填 chapterId、expectedBodyHash 或派生状态。旧记录必须按数组 index 逐条明确 keep/revise/retract，不能保留 REVIEW_REQUIRED，不能遗漏或重复；新记录用 append/create。字段细节按需读 schema.json。
事件 events.links 的 involved 是参与关系，至少一个参与者；aware 是角色现场知情记录，参与不自动等于知情。其他章事件的本章知情变化写 awareness。state.action=set 需要 value，clear 清空该侧面；这与 retract 撤销本章记录不同。
plotlines 是本章对已接受剧情线的效果，不是正式线定义。create/revise/retract 增加/修正/撤回效果；opensPromises 的完整集合表示本章埋设的承诺，paysOffPromiseRefs 回收前章未兑现承诺。省略这些可选集合保留，空数组清空；null 与省略相同。引用存在依赖时撤回可能失败，不能绕过 compiler。不存在独立 plot_foreshadowing 写表。
events.create.tempRef 可被同份 changeset 的 eventTempRefs 使用；不得把临时 ref 当跨提交持久 ID。新剧情线先通过提案让作者接受，未接受的 proposalId 不能用作 plotlineRef。不能引用跨项目或未来不可见记录。
appearingAssetRefs 是本章资产关联的完整集合；null/省略保留，[] 清空声明关联。支持引文仅用于定位，不要求虚构逐字证据；缺失或未匹配不单独阻止结算。
仅 sync_chapter_story 提交此草稿，不允许部分落账。完整事务包括五结构、出场关联、同步标记和 receipt，正文不会改变。正文或依赖变动后重新 prepare，保留旧草稿用于对比，不自动重基。每份文档最多${CHAPTER_SYNC_DOCUMENT_MAX_CHARS}字符。`

/**
 * The names in this text are literals that other code compares: REVIEW_REQUIRED is what the
 * skeleton writes into undecided items, create is what stageChanges looks for, and ref, ops and
 * keep are fields of stagedChanges. Renaming one there leaves this hint wrong without a type
 * error.
 */
const ENGLISH_HINT =
  'YAML for the whole chapter, with five lists: events, states, knowledge, awareness, plotlines. Turn each REVIEW_REQUIRED of an old record into keep, revise or retract; new records have create. IDs and hashes are bound by the program. Stage many changes at once with stage_chapter_story_change(ref, ops, keep), then submit them all with sync_chapter_story(ref).'

/**
 * Several of these rules are carried out by stageChanges. It drops null fields from a change
 * before checking it, and refuses a second change for one place: an op that sets events index 0
 * together with keep.events [0] fails with INVALID_INDEX. Indexes mean the lists as they were
 * before the call, so removing index 0 doesn't shift index 2 for a later op of that call.
 */
const ENGLISH_GUIDE = `Call prepare_chapter_sync first. Read the baseline that it returns, and as much of the prose as you need. Then stage ops and the indexes to keep with stage_chapter_story_change: the ref of the draft stays the same. All five lists must be there, also when they are empty. A field that is null or left out keeps its value in a revision; an empty text clears it. The program binds chapter, text and what the records rest on: never write chapterId, expectedBodyHash or derived states. Each old record needs keep, revise or retract by its index, once; none may stay REVIEW_REQUIRED. New records are appended with create. schema.json has the fields.
events.links: "involved" has taken part, and each event needs one; "aware" is a character who knows of it on the spot. Taking part doesn't mean knowing. Whoever learns in this chapter of an event of another one belongs to awareness. A state with action "set" needs a value, "clear" ends it; retract says that this chapter never changed it.
plotlines hold what this chapter does to plotlines that the author has accepted, not the plotlines themselves. opensPromises is the complete list of what this chapter promises its readers; paysOffPromiseRefs names promises of earlier chapters that it keeps. Left out or null, they stay; an empty list clears them. What others rest on can't always be retracted.
eventTempRefs may name the tempRef of an event that is created in the same changeset; outside of it a tempRef means nothing. A new plotline is proposed to the author first; until it is accepted it can't be a plotlineRef. Nothing of another novel or a later chapter can be named.
appearingAssetRefs is the complete list of what appears in the chapter. Left out or null, it stays; [] clears it. Quotations only help to find a place: invent none, and leave them out where there is none.
Only sync_chapter_story submits this draft, all of it or nothing: the five lists, who appears, and the mark that the chapter is recorded. The prose doesn't change. When the prose or anything that the records rest on has changed, prepare again; the old draft stays for comparison. A document has up to ${CHAPTER_SYNC_DOCUMENT_MAX_CHARS} characters.`

/** A new record of each list, as it may stand there, and what else its fields can hold. */
const recordsIn = (words: ExampleWords) => ({
  events: {
    disposition: 'create',
    tempRef: 'harbor-discovery',
    name: words.event,
    summary: words.summary,
    // Who took part and knows of it has both.
    links: [
      { assetId: 'REF', role: 'involved' },
      { assetId: 'REF', role: 'aware' },
    ],
  },
  states: { disposition: 'create', assetRef: 'REF', facet: words.facet, action: 'set', value: words.place },
  knowledge: { disposition: 'create', characterRef: 'REF', newClaim: words.claim, stance: 'believes' },
  awareness: {
    disposition: 'create',
    characterRef: 'REF',
    eventRef: 'REF of an earlier event',
    awareness: 'aware',
  },
  plotlines: {
    disposition: 'create',
    plotlineRef: 'REF',
    meaning: words.meaning,
    newCurrentState: words.state,
    eventTempRefs: ['harbor-discovery'],
    opensPromises: [{ description: words.promise, dueChapterOrder: 8 }],
    paysOffPromiseRefs: ['REF of an open promise'],
  },
})

/**
 * An example can show just one value for a field, such as stance "believes", so the alternatives
 * are named here. The text is the same for both languages.
 */
const CHOICES =
  'states.action: set, or clear without a value. knowledge: claimRef instead of newClaim for a claim of the baseline; stance: believes, suspects, rejects, unknown. awareness: aware, unknown.'

/**
 * A closed set of keys: a language that lacks one of these words, or a new word that only one
 * language has, fails the type check.
 */
type ExampleWords = Record<
  'event' | 'summary' | 'facet' | 'place' | 'claim' | 'meaning' | 'state' | 'promise',
  string
>

/** What stands in an example ends up in the ledger, so it is in its author's language. */
const RECORDS = {
  'zh-CN': recordsIn({
    event: '发现旧信',
    summary: '林安在码头找到父亲留下的旧信。',
    facet: '位置',
    place: '码头',
    claim: '父亲还活着。',
    meaning: '旧信使失踪调查出现新方向。',
    state: '林安决定寻找寄信人。',
    promise: '寄信人的身份尚待揭晓。',
  }),
  'en-US': recordsIn({
    event: 'The old letter is found',
    summary: 'On the quay Ann finds the old letter that her father left.',
    facet: 'place',
    place: 'quay',
    claim: 'Her father is alive.',
    meaning: 'The old letter gives the search a new direction.',
    state: 'Ann wants to find out who sent it.',
    promise: 'Who sent the letter?',
  }),
}

/** Or nobody would be found in the chapters that they are in. */
const APPEARING = {
  section: 'appearingAssetRefs',
  action: 'set',
  appearingAssetRefs: ['REF of every character, place and thing that is in the chapter'],
}

/**
 * Each section has a single record here, not a list, because one op stages one record. The records
 * are the shared objects themselves, so a caller that changed them would change the examples for
 * later calls. changesetFormat is declared further down, which works because it is read only when
 * this function is called.
 */
export const formatNotes = (language: ToolScope['language']) => ({
  format: changesetFormat.texts[language].hint,
  records: RECORDS[language],
  choices: CHOICES,
  appearing: APPEARING,
})

/**
 * Unlike the single records, this shows a complete document, with placeholders where real ids have
 * to be copied in.
 */
function exampleIn(language: ToolScope['language']): string {
  // States, knowledge and awareness are left as empty arrays, which shows that a list without
  // changes still has to be there.
  const { events, plotlines } = RECORDS[language]
  // The order of the spreads matters: links comes after the event's own fields and replaces its
  // two links with one. The event's tempRef arrives with the spread, and eventTempRefs has to
  // repeat the same text, 'harbor-discovery', or the plotline would name an event that this
  // document doesn't create. The promise gets a tempRef here and takes its description and
  // dueChapterOrder 8 from the record.
  return serializeDocumentYaml({
    events: [{ ...events, links: [{ assetId: 'COPY_CHARACTER_ID', role: 'involved' }] }],
    states: [],
    knowledge: [],
    awareness: [],
    plotlines: [
      {
        disposition: 'create',
        plotlineRef: 'COPY_ACCEPTED_PLOTLINE_ID',
        meaning: plotlines.meaning,
        newCurrentState: plotlines.newCurrentState,
        eventTempRefs: ['harbor-discovery'],
        opensPromises: [{ tempRef: 'letter-sender', ...plotlines.opensPromises[0] }],
      },
    ],
    appearingAssetRefs: ['COPY_CHARACTER_ID'],
  })
}

/**
 * The examples are serialised once, at load, and then kept as plain strings.
 */
export const changesetFormat: DocumentFormat = {
  type: 'yaml',
  texts: {
    'zh-CN': { hint: CHINESE_HINT, guide: CHINESE_GUIDE, example: exampleIn('zh-CN') },
    'en-US': { hint: ENGLISH_HINT, guide: ENGLISH_GUIDE, example: exampleIn('en-US') },
  },
  // This describes the whole changeset and is built when asked for, not at load. Single changes
  // are checked against the schema of their own section instead.
  schema: () => toolInputSchema(chapterStoryChangeset),
  maxChars: CHAPTER_SYNC_DOCUMENT_MAX_CHARS,
}
