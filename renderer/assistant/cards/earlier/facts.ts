/*
 * Turns the stored result of an earlier story-reading call into groups of short facts under
 * headings. `settledFacts` is asked first, and if it knows the shape its answer is returned as it
 * is. Otherwise `rowsOf` finds the rows, `labelOf` picks a heading for each, `factOf` tells the
 * row itself and `partsOf` tells what hangs on it, such as relations or promises. A Map keyed by
 * heading gathers the facts, so rows of one sort end up together. A single row without a heading
 * makes the whole result undefined.
 */
import type { ToolName } from '../../../../shared/assistant/index.ts'
import { isRecord } from '../../../../shared/json.ts'
import { ASSET_TYPES, PLOTLINE_LIFECYCLES } from '../../../../shared/story/index.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { assetImportanceKeys, assetTypeLabelKeys } from '../../../story/index.ts'
import { useNovelLength } from '../novel-language.tsx'
import { recordsOf, textOf } from '../result.ts'
import { excerpt, firstOf } from '../story/excerpt.ts'
import type { StoryFact, StoryFacts } from '../story/story-facts.tsx'
import { useStoryWords } from '../story/story-words.ts'
import { isImportance } from '../world/looked-up.tsx'
import { useNames } from './names.ts'
import { settledFacts } from './settled.ts'

type Fields = Record<string, unknown>

interface Facts {
  groups: StoryFacts[]
  /**
   * Can exceed the number of facts in `groups`, since a total given by the result goes before what
   * was counted here.
   */
  count: number
  about: unknown[]
}

/** Under these names results held what was found. */
const LISTS = ['items', 'assets', 'plotlines', 'chapters', 'events', 'nodes', 'changes']

/**
 * What an earlier call has read of the story, by the shape of its result: several tools gave the same. Undefined for
 * anything else.
 */
export function useFacts(result: unknown, today: ToolName | undefined): Facts | undefined {
  const { t } = useTranslation()
  const words = useStoryWords()
  const length = useNovelLength()
  const rows = rowsOf(result)
  // Hooks have to run on each render in the same order, so the names are asked for here, ahead of
  // the early returns below, even if the result turns out to be a settlement.
  const nameless = rows?.flatMap((row) => (isNameless(row) ? String(row.assetId) : []))
  const nameOf = useNames({ assets: nameless })

  const factOf = (row: Fields): StoryFact => {
    const {
      id,
      name,
      title,
      type,
      orderIndex,
      chapterOrder,
      lifecycleStatus,
      lifecycleAction: action,
      status,
    } = row
    const isAsset = typeOf(type) !== undefined
    const called = textOf(name) ?? textOf(title)
    // A stated status goes before one derived from the action: without `lifecycleStatus`, 'reopen'
    // is looked up as 'active'. A value that `PLOTLINE_LIFECYCLES` doesn't hold gives no note.
    const lifecycle = PLOTLINE_LIFECYCLES.find(
      (known) => known === (lifecycleStatus ?? ACTIONS[String(action)]),
    )
    // Missing words are dropped here, because an empty list has a meaning later: `add` keeps a
    // fact without words as long as it has a note. Notes may still hold false or undefined.
    return {
      words: [
        called,
        excerpt(
          row.summary,
          row.outlineSummary,
          row.coreSetting,
          row.core_setting,
          row.snippet,
          row.currentState,
        ),
        excerpt(row.canonicalDetail, row.meaning, row.excerpt, row.intentSummary),
        excerpt(row.newCurrentState),
      ].filter(Boolean),
      artifact: isAsset && textOf(id) ? { kind: 'asset', id: String(id), title: called } : undefined,
      notes: [
        textOf(row.chapterTitle) ?? words.chapter(orderIndex ?? chapterOrder ?? lastOrderOf(row)),
        typeof row.wordCount === 'number' && length(row.wordCount),
        lifecycle && t(`assets.plotlines.status.${lifecycle}`),
        // The author has given an asset its status.
        isAsset ? textOf(row.currentStatus ?? row.current_status ?? status) : undefined,
        isAsset && isImportance(row.importance) && t(assetImportanceKeys[row.importance]),
        ...(isAsset && Array.isArray(row.tags) ? row.tags.map(textOf) : []),
        // Some reasons why it was found are words of the program.
        ...(Array.isArray(row.matched) ? row.matched.map(textOf) : []).filter(
          (why) => why && !/^\w+$/.test(why),
        ),
      ],
    }
  }
  // Expects `chapterOrder` to be that of the effect in which the promise was found, which
  // `promises` puts there. The due chapter is told only if it is a number, so a kept promise is
  // passed with `dueChapterOrder` undefined to leave that note out.
  const promiseOf = ({ description, dueChapterOrder: order, chapterOrder }: Fields): StoryFact => ({
    words: [excerpt(description)],
    notes: [words.chapter(chapterOrder), typeof order === 'number' && t('ai.assistant.story.due', { order })],
  })

  /** What stands in a row beside what the row is. */
  const partsOf = (row: Fields): [MessageKey, StoryFact[]][] => {
    // Claims and event awareness stand either in a `knowledge` record or directly in the row;
    // falling back to the row lets both shapes be read alike.
    const knowledge = isRecord(row.knowledge) ? row.knowledge : row
    // The subject of the states and beliefs below, and the source of a relation that names none.
    // The lookup by id comes last, since names were requested only for rows that `isNameless`
    // picked.
    const name = textOf(row.name) ?? textOf(knowledge.name) ?? nameOf(String(row.assetId))
    // Each effect is used three times: as a related chapter through `factOf`, and for the promises
    // it opened and those it paid off.
    const effects = [...recordsOf(row.timeline), ...recordsOf(row.recentEffects)]
    // The spread comes first, so the chapter of the effect replaces a `chapterOrder` the promise
    // may have of its own.
    const promises = (member: string) =>
      effects.flatMap((effect) =>
        recordsOf(effect[member]).map((promise) => ({ ...promise, chapterOrder: effect.chapterOrder })),
      )
    // The order here is the order in which new headings appear. Parts may be empty, since `add`
    // makes no group without facts.
    return [
      [
        'assets.detail.relatedAssets',
        [...recordsOf(row.relations), ...recordsOf(row.participants)].map((relation) => ({
          words: [
            [relation.sourceAssetName ?? name, relation.targetAssetName ?? relation.targetName].join(' → '),
          ],
          notes: [textOf(relation.label) ?? textOf(relation.relationType)],
        })),
      ],
      [
        'ai.assistant.story.states',
        recordsOf(row.states).map(({ facet, value, sourceChapter }) => ({
          words: [name, facet, excerpt(value)],
          notes: [isRecord(sourceChapter) ? words.chapter(sourceChapter.orderIndex) : undefined],
        })),
      ],
      [
        'ai.assistant.story.beliefs',
        recordsOf(knowledge.claims).map(({ claimText, stance }) => ({
          words: [name, excerpt(claimText)],
          notes: [words.stance(stance)],
        })),
      ],
      [
        'ai.assistant.story.awareness',
        recordsOf(knowledge.eventAwareness).map(({ eventName, awareness }) => ({
          words: [name, eventName],
          notes: [words.awareness(awareness)],
        })),
      ],
      ['assets.detail.relatedChapters', effects.map(factOf)],
      ['ai.assistant.story.promisesOpened', promises('opensPromises').map(promiseOf)],
      [
        'ai.assistant.artifact.promise.kept',
        promises('paysOffPromises').map((promise) => promiseOf({ ...promise, dueChapterOrder: undefined })),
      ],
      [
        'ai.assistant.artifact.plotlineTitle',
        recordsOf(row.owningEntries).map(({ plotlineName, summary }) => ({
          words: [plotlineName, excerpt(summary)],
        })),
      ],
      [
        'ai.assistant.storyRecord.appearing',
        recordsOf(row.assets).map((asset) => ({ words: [asset.name], notes: [textOf(row.title)] })),
      ],
      ['ai.assistant.earlier.replacedBy', replacementOf(row)],
    ]
  }

  /** What came of an event that was told anew, unless that happens only later in the book. */
  function replacementOf({ supersession }: Fields): StoryFact[] {
    // A replacement without a name yields a fact with no words and one note, which is just the
    // form that `add` lets through. Any other status yields no fact at all.
    if (!isRecord(supersession) || supersession.status !== 'superseded') return []
    const { name, summary } = isRecord(supersession.replacement) ? supersession.replacement : {}
    return [
      textOf(name)
        ? { words: [name, excerpt(summary)] }
        : { words: [], notes: [t('ai.assistant.earlier.hidden')] },
    ]
  }

  // Has to come before the rows are used: a settlement can hold `changes`, which is also in
  // `LISTS`, and would then be told as ordinary rows.
  const settled = settledFacts(t, result)
  if (settled) return settled
  if (!rows) return undefined
  const groups = new Map<MessageKey, StoryFact[]>()
  const add = (labelKey: MessageKey, facts: readonly StoryFact[]) => {
    // Of a chapter that only reopened a plotline there is nothing else to say.
    const told = facts.filter(
      ({ words: said, notes }) => said.some(textOf) || (said.length === 0 && notes?.some(Boolean)),
    )
    // Adds to what the heading already has instead of replacing it: one fact from a first row and
    // two from a second make three under the same heading.
    if (told.length > 0) groups.set(labelKey, [...(groups.get(labelKey) ?? []), ...told])
  }
  for (const row of rows) {
    const labelKey = labelOf(row, today)
    // Gives up the groups gathered so far as well, so a result is told either with a heading for
    // each row or not at all.
    if (!labelKey) return undefined
    add(labelKey, [factOf(row)])
    for (const [partKey, facts] of partsOf(row)) add(partKey, facts)
  }
  const { total, timeline } = isRecord(result) ? result : {}
  // A single plotline is one row, but its timeline is what was read: with 12 entries and no
  // `total`, the count is 12 and not 1.
  return {
    groups: Array.from(groups, ([labelKey, facts]) => ({ labelKey, ...firstOf(facts) })),
    count: typeof total === 'number' ? total : Array.isArray(timeline) ? timeline.length : rows.length,
    about: rows.map((row) => textOf(row.name) ?? row.title),
  }
}

/** The chapter in which a plotline has moved last. */
const lastOrderOf = ({ lastEffectChapter: last }: Fields) => (isRecord(last) ? last.orderIndex : undefined)

/**
 * What a plotline becomes through an action, for rows that give the action without the resulting
 * status. Other actions tell no lifecycle.
 */
const ACTIONS: Partial<Record<string, string>> = { resolve: 'resolved', reopen: 'active' }

/** Of an asset only its records were told. */
const isNameless = ({ name, knowledge, assetId }: Fields): boolean =>
  textOf(assetId) !== undefined && !textOf(name) && !(isRecord(knowledge) && textOf(knowledge.name))

/** What a tool gave whose rows don't say it themselves; nothing is named rather than named wrongly. */
const LABELS: Partial<Record<ToolName, MessageKey>> = {
  list_skills: 'ai.assistant.composer.refGroupSkills',
  read_template: 'templates.kind',
  list_outline_nodes: 'ai.assistant.artifact.outlineTitle',
  list_plotlines: 'ai.assistant.artifact.plotlineTitle',
  find_story_events: 'ai.assistant.story.events',
  read_scene_state: 'ai.assistant.story.events',
  list_assets: 'ai.assistant.artifact.assetTitle',
  read_assets: 'ai.assistant.artifact.assetTitle',
}

/**
 * Ignores case, and returns the member of `ASSET_TYPES` rather than the stored spelling, so the
 * result can be used as a key of `assetTypeLabelKeys`.
 */
const typeOf = (type: unknown) => ASSET_TYPES.find((known) => known === String(type).toLowerCase())

/**
 * Goes from the surest sign to the weakest: the asset type, then members that only some rows have,
 * then the tool. The members need only be present, even with null in them. A row with both
 * 'timeline' and 'wordCount' counts as a plotline, because that test comes first.
 */
function labelOf(row: Fields, today: ToolName | undefined): MessageKey | undefined {
  const type = typeOf(row.type ?? row.kind)
  if (type) return assetTypeLabelKeys[type]
  if ('lifecycleStatus' in row || 'timeline' in row) return 'ai.assistant.artifact.plotlineTitle'
  if ('nodeType' in row || 'wordCount' in row || 'outlineSummary' in row)
    return 'ai.assistant.artifact.outlineTitle'
  // Without a known tool the row is told as an event; a tool that `LABELS` doesn't list gives
  // undefined, and `useFacts` then gives up.
  return today ? LABELS[today] : 'ai.assistant.story.events'
}

/** What was hidden from the assistant, since it came later in the book, stays hidden here. */
function rowsOf(result: unknown): Fields[] | undefined {
  // Only an explicit false hides a row; one that says nothing of its visibility is shown. Rows
  // that carry an error are left out too.
  const isTold = (row: Fields) => row.visibleAtAnchor !== false && !row.error
  if (Array.isArray(result)) return recordsOf(result).filter(isTold)
  if (!isRecord(result)) return undefined
  // An empty list and undefined differ for `useFacts`: nothing found is still an answer with no
  // groups, while undefined means the shape isn't known.
  if (result.found === false) return []
  // The first name in `LISTS` that holds an array wins, even an empty one, so a result with both
  // `items` and `events` is read by its `items` alone.
  const list = LISTS.find((name) => Array.isArray(result[name]))
  if (list) return recordsOf(result[list]).filter(isTold)
  if (isRecord(result.event)) {
    // The chain may contain the event itself, so nodes of the same name are left out and the event
    // is told once, at the head.
    const chain = isRecord(result.chain) ? recordsOf(result.chain.nodes) : []
    return [result.event, ...chain.filter(({ name }) => name !== (result.event as Fields).name)].filter(
      isTold,
    )
  }
  // A record without a list is taken as one row, provided it has a name or a title to be told by.
  return (textOf(result.name) ?? textOf(result.title)) ? [result] : undefined
}
