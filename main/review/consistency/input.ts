import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { createNameFinder } from '../../../shared/story/find-names.ts'
import { MAX_PRESENT_CHARACTERS } from '../../../shared/story/index.ts'
import { digestOf } from '../../assistant/calls/index.ts'
import type { ActivePlanSet, ChapterPlan } from '../../assistant/record/index.ts'
import {
  beforePlace,
  type ChapterPlace,
  hashChapterContent,
  isBefore,
  latestFirst,
  MAY_HOLD_WORDS,
  readProjectLintRow,
} from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import {
  findChapterAnchorRow,
  inferPresentCharacters,
  listActivePlotlinesFromEffects,
  listAssetNames,
  listDuePromisesForProject,
  listPlotlines,
  readAssetStatesWithEnded,
  searchEvents,
} from '../../story/index.ts'
import { listIntentionalExceptionsUpTo } from './findings.ts'
import { buildKnowledgeSlice, chooserFor, type KnowledgeSlice } from './knowledge.ts'

/** A new one makes every earlier review an older one. */
const CONSISTENCY_PROMPT_VERSION = '2027-01-02.1'

const END_SCENE_TAIL_CHARS = 2000
/** Of the latest events of these people so many are looked at, and those told that the chapter touches on. */
const LATEST_EVENTS = 50
const MAX_EVENTS = 15
const MAX_ENDED_STATES = 10
const MAX_PLOTLINES = 20
const MAX_PAYOFFS = 15
const MAX_EXCEPTIONS = 30

/** What the author had approved for the chapter when it was settled. */
export interface ChapterPlanSnapshot {
  masterArc: ActivePlanSet['masterArc']
  chapterPlan: ChapterPlan | null
}

interface ReviewedState {
  facet: string
  value: string
  chapterOrder: number | null
}

export interface ReviewedThing {
  name: string
  state: ReviewedState[]
  /** What was so once and is no longer, such as a letter in somebody's pocket. The chapter is the one that has ended it. */
  endedState: ReviewedState[]
}

export interface ReviewedCharacter extends ReviewedThing {
  /** Null for those whom the chapter only mentions beside many others. */
  knows: KnowledgeSlice | null
  voiceStyle: string | null
  taboos: string | null
  supplementarySettings: string | null
}

/** What was so before the chapter. Every list has an order of its own, whenever its records were written. */
export interface ConsistencyReviewCriteria {
  presentCharacters: ReviewedCharacter[]
  /** What else the chapter names, as far as anything is known of how it stands. */
  things: ReviewedThing[]
  /** In which these people and things took part. */
  events: { text: string; chapterOrder: number }[]
  activePlotlines: { name: string; currentState: string | null; effectCount: number }[]
  duePayoffs: { name: string; description: string; chapterOrder: number }[]
  /** How the chapter before ends; null at the beginning of the book. */
  timeAnchor: { text: string; chapterOrder: number } | null
  exceptions: { type: string; note: string; chapterOrder: number }[]
}

export interface ConsistencyReviewInput {
  language: ProjectLanguage
  projectId: string
  chapterId: string
  chapterTitle: string
  chapterText: string
  chapterContentHash: string
  anchorOrderIndex: number
  criteria: ConsistencyReviewCriteria
  plan: ChapterPlanSnapshot | null
  /** Names everything that decides what a review says. */
  reviewInputHash: string
}

interface ReviewedText {
  projectId: string
  chapterId: string
  planSnapshot: ChapterPlanSnapshot | null
  /** What the chapter says now, when its row may lack the latest words. */
  plainText?: string
}

/** Null when the chapter or its novel is gone. */
export function buildConsistencyReviewInput(
  connection: Connection,
  { projectId, chapterId, planSnapshot: plan, plainText }: ReviewedText,
): ConsistencyReviewInput | null {
  const place = findChapterAnchorRow(connection, projectId, chapterId)
  const language = readProjectLintRow(connection, projectId)?.language
  if (!place || !language) return null
  const { text: stored, povAssetId } = statement(
    connection,
    `SELECT coalesce(plain_text, '') AS text, pov_asset_id AS povAssetId FROM chapters WHERE id = ?`,
  ).get(chapterId) as { text: string; povAssetId: string | null }
  const chapterText = (plainText ?? stored).trim()
  const chapterContentHash = hashChapterContent(chapterText)
  const criteria = readCriteria(connection, {
    language,
    projectId,
    place,
    text: chapterText,
    povAssetId,
    plan,
  })
  return {
    language,
    projectId,
    chapterId,
    chapterTitle: place.title,
    chapterText,
    chapterContentHash,
    anchorOrderIndex: place.orderIndex,
    criteria,
    plan,
    reviewInputHash: computeReviewInputHash({ language, chapterContentHash, criteria, plan }),
  }
}

/** Whatever decision its author takes, and whatever number a chapter bears, a review stays a review of the same. */
const computeReviewInputHash = (
  input: Pick<ConsistencyReviewInput, 'language' | 'chapterContentHash' | 'criteria' | 'plan'>,
): string => digestOf(onlyTold({ ...input, promptVersion: CONSISTENCY_PROMPT_VERSION }))

/** Which promises are due goes by the number of the chapter. Whatever a chapter does to them also moves their plotline. */
const UNTOLD: ReadonlySet<string> = new Set(['chapterOrder', 'exceptions', 'duePayoffs'])

const onlyTold = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(onlyTold)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name]) => !UNTOLD.has(name))
      .map(([name, member]) => [name, onlyTold(member)]),
  )
}

interface Moment {
  language: ProjectLanguage
  projectId: string
  place: ChapterPlace
  text: string
  povAssetId: string | null
  plan: ChapterPlanSnapshot | null
}

function readCriteria(connection: Connection, moment: Moment): ConsistencyReviewCriteria {
  const { projectId, place } = moment
  // Behind all chapters before it, and still before the chapter itself.
  const justBefore = { ...place, id: '' }
  const exceptions = listIntentionalExceptionsUpTo(connection, projectId, place.orderIndex)
  const plotlineNames = new Map(listPlotlines(connection, projectId).map(({ id, name }) => [id, name]))
  const named = findNamedAssets(connection, projectId, moment.text)
  const present = inferPresentCharacters(connection, {
    projectId,
    // A narrator seldom says their own name.
    explicitAssetIds: [
      ...(moment.povAssetId ? [moment.povAssetId] : []),
      ...named.filter(({ type }) => type === 'character').map(({ assetId }) => assetId),
    ],
    planRequiredAssetIds: moment.plan?.chapterPlan?.requiredAssetIds,
    mentionChapterId: place.id,
  })
  const things = named.filter(({ type }) => type !== 'character')
  return {
    presentCharacters: readCharacters(connection, moment, present),
    things: readStates(connection, moment, things).filter(
      ({ state, endedState }) => state.length + endedState.length > 0,
    ),
    events: readEvents(connection, moment, [...present, ...things]),
    activePlotlines: listActivePlotlinesFromEffects(connection, projectId, justBefore)
      .slice(0, MAX_PLOTLINES)
      .map(({ name, currentState, entryCount }) => ({ name, currentState, effectCount: entryCount }))
      .sort(byMember('name')),
    duePayoffs: listDuePromisesForProject(connection, projectId, justBefore)
      .slice(0, MAX_PAYOFFS)
      .map(({ plotlineId, description, plantedChapterOrder }) => ({
        name: plotlineNames.get(plotlineId) ?? '',
        description,
        chapterOrder: plantedChapterOrder,
      }))
      .sort(byMember('description')),
    timeAnchor: readPreviousEnding(connection, projectId, place),
    exceptions: exceptions.slice(-MAX_EXCEPTIONS).map(({ type, quote, evidence, originChapterOrder }) => ({
      type,
      note: `${quote} — ${evidence?.note ?? ''}`.trim(),
      chapterOrder: originChapterOrder,
    })),
  }
}

const byMember =
  <Name extends string>(name: Name) =>
  (one: Record<Name, string>, other: Record<Name, string>): number =>
    one[name] < other[name] ? -1 : Number(one[name] > other[name])

interface Present {
  assetId: string
  name: string
}

function readCharacters(
  connection: Connection,
  moment: Moment,
  present: readonly Present[],
): ReviewedCharacter[] {
  // A dead man may speak a single line, so everybody's state counts. What each of them knows would fill the request.
  const mainIds = present.slice(0, MAX_PRESENT_CHARACTERS).map(({ assetId }) => assetId)
  const known = buildKnowledgeSlice(connection, moment, mainIds)
  const readDetails = statement(
    connection,
    `SELECT nullif(trim(details.voice_style), '') AS voiceStyle, nullif(trim(details.taboos), '') AS taboos,
       nullif(trim(assets.supplementary_settings), '') AS supplementarySettings
     FROM assets LEFT JOIN asset_character_details details
       ON details.asset_id = assets.id AND details.deleted_at IS NULL
     WHERE assets.id = ?`,
  )
  return readStates(connection, moment, present).map(({ assetId, ...character }) => ({
    ...character,
    knows: known.get(assetId) ?? null,
    ...(readDetails.get(assetId) as Pick<
      ReviewedCharacter,
      'voiceStyle' | 'taboos' | 'supplementarySettings'
    >),
  }))
}

function readStates(
  connection: Connection,
  { projectId, place, text }: Moment,
  assets: readonly Present[],
): (ReviewedThing & Present)[] {
  const orderOf = statement(connection, 'SELECT order_index FROM chapters WHERE id = ?').pluck()
  const chosen = chooserFor(text)
  const ids = assets.map(({ assetId }) => assetId)
  const states = readAssetStatesWithEnded(connection, projectId, place.id, ids)
  return assets.toSorted(byMember('assetId')).map(({ assetId, name }) => {
    const own = states.filter((state) => state.assetId === assetId && state.value.trim())
    const told = own.map(({ facet, value, sourceChapterId, hasEnded }) => ({
      text: `${facet} ${value}`,
      chapterOrder: sourceChapterId ? (orderOf.get(sourceChapterId) as number) : null,
      hasEnded,
      facet,
      value,
    }))
    const bare = ({ facet, value, chapterOrder }: ReviewedState) => ({ facet, value, chapterOrder })
    const ended = told.filter(({ hasEnded }) => hasEnded)
    return {
      assetId,
      name,
      state: told
        .filter(({ hasEnded }) => !hasEnded)
        .map(bare)
        .sort(byMember('facet')),
      endedState: chosen(ended, MAX_ENDED_STATES).map(bare),
    }
  })
}

function readEvents(
  connection: Connection,
  { projectId, place, text }: Moment,
  participants: readonly Present[],
): ConsistencyReviewCriteria['events'] {
  if (participants.length === 0) return []
  const { items } = searchEvents(connection, projectId, place, {
    participantAssetIds: participants.map(({ assetId }) => assetId),
    limit: LATEST_EVENTS,
  })
  const events = items.map(({ name, summary, sourceChapter }) => ({
    text: [name, summary].filter(Boolean).join(': '),
    chapterOrder: sourceChapter.orderIndex,
  }))
  return chooserFor(text)(events, MAX_EVENTS)
}

/** What the text calls by name, first what is named most often. */
function findNamedAssets(
  connection: Connection,
  projectId: string,
  text: string,
): (Present & { type: string })[] {
  const counts = new Map<string, { named: Present & { type: string }; count: number }>()
  for (const { asset } of createNameFinder(listAssetNames(connection, projectId))(text)) {
    const known = counts.get(asset.id)
    if (known) known.count++
    else
      counts.set(asset.id, {
        named: { assetId: asset.id, name: asset.names[0]!, type: asset.type },
        count: 1,
      })
  }
  return [...counts.values()]
    .sort((one, other) => other.count - one.count || (one.named.assetId < other.named.assetId ? -1 : 1))
    .map(({ named }) => named)
}

/** Of the last chapter that has a text: an empty one tells nothing. Null also while that text is on its way. */
function readPreviousEnding(
  connection: Connection,
  projectId: string,
  place: ChapterPlace,
): ConsistencyReviewCriteria['timeAnchor'] {
  const previous = statement(
    connection,
    `SELECT trim(plain_text) AS text, order_index AS chapterOrder FROM chapters
     WHERE project_id = @projectId AND deleted_at IS NULL AND ${isBefore('chapters')} AND ${MAY_HOLD_WORDS}
     ORDER BY ${latestFirst('chapters')} LIMIT 1`,
  ).get({ projectId, ...beforePlace(place) }) as { text: string | null; chapterOrder: number } | undefined
  if (!previous?.text) return null
  const { text, chapterOrder } = previous
  return {
    text: text.length > END_SCENE_TAIL_CHARS ? `……${text.slice(-END_SCENE_TAIL_CHARS)}` : text,
    chapterOrder,
  }
}

/** The chapters that a review may name as a source, by the numbers that it reads: they may have others when it answers. */
export function listEarlierChapters(
  connection: Connection,
  { projectId, chapterId }: Pick<ConsistencyReviewInput, 'projectId' | 'chapterId'>,
): ReadonlyMap<number, string> {
  const place = findChapterAnchorRow(connection, projectId, chapterId)
  if (!place) return new Map()
  const rows = statement(
    connection,
    `SELECT order_index, id FROM chapters
     WHERE project_id = @projectId AND deleted_at IS NULL AND ${isBefore('chapters')}`,
  )
  return new Map(rows.raw().all({ projectId, ...beforePlace(place) }) as [number, string][])
}
