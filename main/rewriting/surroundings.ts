/*
 * Gathers what a model should know about the place of a passage: plans, endings of earlier
 * chapters, assets with their bonds, memories and past events. The chapter's row comes first,
 * because its place in the novel limits the excerpts, bonds, project memories and events that are
 * read after it. Assets are found by the names in the text, and their ids then lead to the bonds.
 * Privacy flags are applied here, so that what is withheld comes back as an empty list.
 */
import type { RewritePrivacy, RewriteRequest } from '../../shared/rewriting/index.ts'
import { ASSET_OWN_TEXTS, type AssetOwnText, type AssetType, ownTextOf } from '../../shared/story/index.ts'
import { placeBetweenWords } from '../../shared/text/index.ts'
import { refusal } from '../ipc/index.ts'
import {
  beforePlace,
  type ChapterPlace,
  isBefore,
  latestFirst,
  MAY_HOLD_WORDS,
  placeColumns,
} from '../novel/index.ts'
import { type Connection, statement } from '../runtime/index.ts'
import { getAppPreferences } from '../shell/index.ts'
import {
  getTypedDetail,
  matchAssetsForText,
  readBondsAtOrder,
  selectUserMemories,
  selectVisibleProjectMemories,
  walkBackThroughEvents,
} from '../story/index.ts'

const EXCERPTS = 3
const EXCERPT_CHARS = 600
const ASSETS = 12
const RELATIONS = 20
const EVENTS = 5
const IMPORTANT = 3

interface Plan {
  title: string
  summary: string
}

/** What of a novel bears on a passage, as it stands where the passage does: nothing of what is still to come. */
export interface Surroundings {
  volume: Plan
  chapter: Plan
  /** How the chapters before it end. */
  excerpts: { title: string; text: string }[]
  assets: { name: string; setting: string; detail: AssetDetail | '' }[]
  relations: { source: string; target: string; what: string }[]
  memories: string[]
  userMemories: string[]
  events: { name: string; summary: string; time: string | null }[]
}

/**
 * An asset's own text, with the kind that picks its label in the prompt. The time of an event is
 * no such kind, which is why the type leaves it out.
 */
interface AssetDetail {
  kind: Exclude<AssetOwnText, 'occurredAtText'>
  text: string
}

export function readSurroundings(connection: Connection, request: RewriteRequest): Surroundings {
  const { projectId, privacy = {} } = request
  const { volume, chapter, place } = readPlans(connection, request)
  // A flag that is not set counts as yes; just an explicit false withholds a part.
  const isTold = (part: keyof RewritePrivacy) => privacy[part] !== false
  const assets = isTold('includeRelatedAssets') ? findAssets(connection, request) : []
  // Serves twice: its keys are the assets whose bonds are asked for, and its values name both ends
  // of each bond. The assertions below rely on both ends being among these keys. Withheld assets
  // leave no ids to ask with.
  const names = new Map(assets.map(({ id, name }) => [id, name]))
  const contents = ({ selected }: ReturnType<typeof selectUserMemories>) =>
    selected.map(({ content }) => content)
  return {
    volume,
    chapter,
    excerpts: isTold('includeRecentChapters') ? readExcerpts(connection, projectId, place) : [],
    assets: assets.map(({ id, type, name, coreSetting }) => ({
      name,
      setting: coreSetting?.trim() ?? '',
      detail: readDetail(connection, id, type),
    })),
    relations: readBondsAtOrder(connection, projectId, [...names.keys()], place)
      .slice(0, RELATIONS)
      .map(({ sourceAssetId, targetAssetId, relationType, description }) => ({
        source: names.get(sourceAssetId)!,
        target: names.get(targetAssetId)!,
        what: description?.trim() || relationType,
      })),
    memories: isTold('includeMemory')
      ? contents(selectVisibleProjectMemories(connection, projectId, place))
      : [],
    // Its author may want no model to read them.
    userMemories:
      isTold('includeMemory') && getAppPreferences(connection).globalMemoryEnabled
        ? contents(selectUserMemories(connection))
        : [],
    events: isTold('includeRelatedAssets') ? readLatestEvents(connection, projectId, place) : [],
  }
}

/**
 * Reads both plans and the place in one row. The outer join keeps a chapter that has no volume, or
 * whose volume is deleted: its volume texts become '' and the prompt drops that plan.
 */
function readPlans(connection: Connection, { projectId, chapterId }: RewriteRequest) {
  const row = statement(
    connection,
    `SELECT ${placeColumns('chapters')}, coalesce(chapters.title, '') AS title,
       coalesce(chapters.outline_summary, '') AS summary, coalesce(volumes.title, '') AS volumeTitle,
       coalesce(volumes.summary, '') AS volumeSummary
     FROM chapters LEFT JOIN outline_nodes volumes
       ON volumes.id = chapters.volume_id AND volumes.node_type = 'volume' AND volumes.deleted_at IS NULL
     WHERE chapters.id = ? AND chapters.project_id = ? AND chapters.deleted_at IS NULL`,
  ).get(chapterId, projectId) as
    | (ChapterPlace & Plan & { volumeTitle: string; volumeSummary: string })
    | undefined
  // Also thrown for a chapter that is deleted or belongs to another project, as the query asks for
  // both.
  if (!row) throw refusal('gone', `Chapter does not exist in project: ${chapterId}`)
  const { title, summary, volumeTitle, volumeSummary, ...place } = row
  return { place, chapter: { title, summary }, volume: { title: volumeTitle, summary: volumeSummary } }
}

/**
 * The nearest chapter comes first. The limit applies before texts that are missing are dropped, so
 * fewer than three may come back, and no older chapter moves up in their place.
 */
function readExcerpts(connection: Connection, projectId: string, place: ChapterPlace) {
  const chapters = statement(
    connection,
    `SELECT title, plain_text AS text FROM chapters
     WHERE project_id = @projectId AND deleted_at IS NULL AND ${MAY_HOLD_WORDS} AND ${isBefore('chapters')}
     ORDER BY ${latestFirst('chapters')} LIMIT ${EXCERPTS}`,
  ).all({ projectId, ...beforePlace(place) }) as { title: string | null; text: string | null }[]
  // One that is still on its way has its place, and nobody knows its words.
  return chapters.flatMap(({ title, text }) => {
    if (text === null) return []
    const prose = text.trim()
    // Keeps the end of the chapter, about 600 characters from the start of a word on. A shorter
    // text is kept whole.
    return { title: title ?? '', text: prose.slice(placeBetweenWords(prose, prose.length - EXCERPT_CHARS)) }
  })
}

/** Whatever the passage itself names comes before what only the prose around it does. */
function findAssets(connection: Connection, request: RewriteRequest) {
  const { projectId, chapterId, selectedText, beforeContext, afterContext, privacy } = request
  const around = privacy?.includeSummaries === false ? [] : [beforeContext, afterContext]
  // The passage must come first: its length is what tells a name inside it from one in the prose
  // around.
  const text = [selectedText, ...around].join('\n')
  // Asks for far more than the 12 that are kept, so that the reordering below can still bring
  // forward a name from the passage that was matched late.
  const matches = matchAssetsForText(connection, { projectId, chapterId, text, limit: 50 })
  // For "An rowed.", 9 characters long, a match at 0 is in the passage, and one at 10 is in the
  // text before it, which follows the line break. A match without a position counts as outside.
  const isInPassage = ({ textRangeStart }: (typeof matches)[number]) =>
    textRangeStart !== null && textRangeStart < selectedText.length
  return [...matches.filter(isInPassage), ...matches.filter((match) => !isInPassage(match))]
    .slice(0, ASSETS)
    .map(({ asset }) => asset)
}

/** What an asset never does or can't do: a rewrite must not break it. */
function readDetail(connection: Connection, assetId: string, type: AssetType): AssetDetail | '' {
  const kind = ASSET_OWN_TEXTS[type]
  // Types without a text of their own have nothing to add, and when something happened is no limit
  // that a rewrite could break.
  if (!kind || kind === 'occurredAtText') return ''
  const text = ownTextOf(getTypedDetail(connection, assetId, type)).trim()
  return text ? { kind, text } : ''
}

/** In the order in which they were told. */
function readLatestEvents(connection: Connection, projectId: string, place: ChapterPlace) {
  const events: Surroundings['events'] = []
  // The walk goes from the latest event back, and unshift turns that round. If it meets
  // importances 4, 2 and 3, the second is skipped and the third is placed before the first. It
  // ends at the fifth event kept, so unimportant ones don't use up the limit.
  for (const event of walkBackThroughEvents(connection, projectId, place)) {
    if (event.importance < IMPORTANT) continue
    events.unshift({ name: event.name, summary: event.summary, time: event.storyTimeText })
    if (events.length === EVENTS) break
  }
  return events
}
