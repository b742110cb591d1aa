/*
 * Builds, from the database, one snapshot of the story as it stands when a chapter opens.
 * resolveEntrySceneState finds the chapter and the one before it, merges the ids from the caller,
 * the outline, the chapter's point of view and the previous chapter's mentions into one list of
 * scene assets, and reads bonds, states, knowledge and plotlines around that list. The order of
 * the reads matters: event hints need the assets and the active plotlines, and character knowledge
 * needs the event hints. Nothing is written here.
 */
import { cutText } from '../../../shared/text/index.ts'
import {
  beforePlace,
  type ChapterPlace,
  type DanglingLedger,
  isBefore,
  latestFirst,
  placeColumns,
  readDanglingLedgerForChapter,
} from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { ChapterAnchorNotFoundError, findChapterAnchorRow } from '../facts/index.ts'
import { distinctIds } from '../given-text.ts'
import { readAssetStatesAtChapterEntry, readBondsAtOrder } from '../ledger/index.ts'
import {
  type ContinuityAsset,
  readMentionedAssets,
  readOutlinedAssets,
  resolveSceneAssets,
  type SceneAsset,
} from './continuity.ts'
import { type EventHint, readEventHints } from './event-hints.ts'
import { type CharacterKnowledge, readSceneKnowledge } from './knowledge.ts'
import { type ActivePlotline, type DuePromiseHint, readPlotlineCriteria } from './plotlines.ts'
import { buildProseReadHints, type ProseReadHint } from './read-hints.ts'

/**
 * Applied after the read, so the order in which the ledger returns the bonds decides which ones
 * stay.
 */
const MAX_BONDS = 24
const BOND_LENGTH = 200

interface Chapter {
  chapterId: string
  orderIndex: number
  title: string
}

/** What one is to another. */
interface SceneBond {
  sourceAssetId: string
  targetAssetId: string
  relationType: string
  description: string
}

interface EntryStates {
  assetId: string
  name: string
  /** The chapter is null for what always held. */
  states: { facet: string; value: string; sourceChapterOrderIndex: number | null }[]
}

/**
 * What the story has established when a chapter begins. Nothing that the chapter itself or a later one records is in it,
 * but for the note that the chapter's own records no longer match its text.
 */
export interface EntrySceneState {
  /** With what its author has planned for it. */
  target: Chapter & { outline: string; plannedWords: number }
  /**
   * Shows where the scene's assets came from. The explicit and plan-required lists keep ids that
   * the novel does not have, while the POV candidates and the previous chapter's mentions hold
   * visible assets only.
   */
  inputSources: {
    explicitAssetRefs: string[]
    /**
     * An id that is both given by the caller and set on the chapter is listed as pov_input only.
     */
    povCandidates: { assetId: string; name: string; source: 'pov_input' | 'chapter_pov' }[]
    planRequiredAssetRefs: string[]
    previousChapter: Chapter | null
    previousChapterMentionRefs: string[]
    /** Asked for, and not in the novel. */
    unknownRefs: string[]
  }
  continuityAssets: ContinuityAsset[]
  /** Among those in the scene. */
  bonds: SceneBond[]
  /**
   * An asset without any state at this point has no entry here, so a missing asset means nothing
   * is recorded, not that it is outside the scene.
   */
  entryStates: EntryStates[]
  characterKnowledge: CharacterKnowledge[]
  activePlotlines: ActivePlotline[]
  moreActivePlotlines: number
  duePromises: DuePromiseHint[]
  moreDuePromises: number
  eventHints: EventHint[]
  proseReadHints: ProseReadHint[]
  danglingLedger: DanglingLedger | null
}

/**
 * An absent list counts as an empty one.
 */
export interface SceneStateInput {
  chapterId: string
  additionalAssetIds?: readonly string[]
  povAssetIds?: readonly string[]
  planRequiredAssetIds?: readonly string[]
}

/** Whoever calls this has stored the latest words first. */
export function resolveEntrySceneState(
  connection: Connection,
  projectId: string,
  input: SceneStateInput,
): EntrySceneState {
  const target = findChapterAnchorRow(connection, projectId, input.chapterId)
  // Past this check the chapter row is known to exist, which readPlanned relies on.
  if (!target) throw new ChapterAnchorNotFoundError(input.chapterId)
  const { id: chapterId, orderIndex } = target
  const planned = readPlanned(connection, chapterId)
  const previous = readPreviousChapter(connection, projectId, target)
  const explicit = distinctIds(input.additionalAssetIds ?? [])
  const pov = distinctIds(input.povAssetIds ?? [])
  const planRequired = distinctIds(input.planRequiredAssetIds ?? [])
  const chapterPov = readSinglePov(connection, chapterId)
  // The first chapter has nothing before it, so it gets no mentions here and no prose hints below.
  const mentioned = previous ? readMentionedAssets(connection, projectId, previous.id) : []
  // Each key names the way an asset came into the scene. Besides the assets this yields a lookup
  // from id to name, which serves below both as the test for unknown ids and as the source of POV
  // names.
  const { assets, visible } = resolveSceneAssets(connection, projectId, {
    explicit,
    pov_input: pov,
    chapter_pov: chapterPov,
    plan_required: planRequired,
    outline_mention: readOutlinedAssets(connection, projectId, planned.outline),
    previous_chapter_mention: mentioned,
  })
  const plotlines = readPlotlineCriteria(connection, projectId, target, previous)
  const eventHints = readEventHints(connection, projectId, target, {
    assetIds: assets.map(({ assetId }) => assetId),
    plotlineIds: plotlines.activePlotlines.map(({ plotlineId }) => plotlineId),
  })
  const isVisible = (id: string) => visible.has(id)
  // The non-null assertion holds only because both lists are filtered by isVisible before they are
  // mapped; without that filter a name could be undefined.
  const povCandidate = (source: 'pov_input' | 'chapter_pov') => (assetId: string) => ({
    assetId,
    name: visible.get(assetId)!,
    source,
  })
  // Say the caller gives explicit [a, x] and POV [x], the chapter's own POV is a, and only a is
  // visible. Then x stays in explicitAssetRefs and shows up in unknownRefs, and the one POV
  // candidate is a, as chapter_pov. A chapter POV or a mention that is not visible is dropped
  // without a note, since nobody asked for it in this call. Aliases are stripped from
  // continuityAssets, but the readers of bonds, knowledge and prose hints still get the full
  // assets.
  return {
    target: { chapterId, orderIndex, title: target.title, ...planned },
    inputSources: {
      explicitAssetRefs: explicit,
      povCandidates: [
        ...pov.filter(isVisible).map(povCandidate('pov_input')),
        ...chapterPov.filter((id) => isVisible(id) && !pov.includes(id)).map(povCandidate('chapter_pov')),
      ],
      planRequiredAssetRefs: planRequired,
      previousChapter: previous && {
        chapterId: previous.id,
        orderIndex: previous.orderIndex,
        title: previous.title,
      },
      previousChapterMentionRefs: mentioned.filter(isVisible),
      unknownRefs: distinctIds([...explicit, ...pov, ...planRequired]).filter((id) => !isVisible(id)),
    },
    continuityAssets: assets.map(({ aliases: _aliases, ...asset }) => asset),
    bonds: readBonds(connection, projectId, target, assets),
    entryStates: readEntryStates(connection, projectId, chapterId, assets),
    characterKnowledge: readSceneKnowledge(
      connection,
      projectId,
      target,
      assets,
      eventHints.map(({ eventRef }) => eventRef),
    ),
    ...plotlines,
    eventHints,
    proseReadHints: previous ? buildProseReadHints(connection, projectId, previous, assets) : [],
    danglingLedger: readDanglingLedgerForChapter(connection, projectId, chapterId),
  }
}

/**
 * Nulls become an empty outline and 0 words, so callers need no null checks. The cast leaves out
 * the undefined that a missing row would give, so the chapter must have been found first.
 */
const readPlanned = (connection: Connection, chapterId: string) =>
  statement(
    connection,
    `SELECT coalesce(outline_summary, '') AS outline, coalesce(estimated_word_count, 0) AS plannedWords
     FROM chapters WHERE id = ?`,
  ).get(chapterId) as { outline: string; plannedWords: number }

/**
 * Reads the bonds as they stand before the chapter's place, among the scene's assets. A missing
 * description becomes an empty string.
 */
const readBonds = (
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  assets: readonly SceneAsset[],
): SceneBond[] =>
  readBondsAtOrder(
    connection,
    projectId,
    assets.map(({ assetId }) => assetId),
    before,
  )
    .slice(0, MAX_BONDS)
    .map(({ sourceAssetId, targetAssetId, relationType, description }) => ({
      sourceAssetId,
      targetAssetId,
      relationType,
      description: cutText(description ?? '', BOND_LENGTH),
    }))

/** Also one without text is the chapter before. */
function readPreviousChapter(connection: Connection, projectId: string, target: ChapterPlace) {
  // The filter and the sorting must follow the same chapter order, or LIMIT 1 would not pick the
  // nearest one. With chapters at 1, 2 and 4 and the target at 4 this gives 2, or 1 if 2 is
  // deleted. beforePlace supplies the parameters that the isBefore condition names.
  const row = statement(
    connection,
    `SELECT ${placeColumns('chapters')}, coalesce(title, '') AS title, coalesce(plain_text, '') AS plainText
     FROM chapters WHERE project_id = @projectId AND ${isBefore('chapters')} AND deleted_at IS NULL
     ORDER BY ${latestFirst('chapters')} LIMIT 1`,
  ).get({ projectId, ...beforePlace(target) }) as
    | (ChapterPlace & { title: string; plainText: string })
    | undefined
  return row ?? null
}

/** From whose eyes the chapter is told, if it is one person's. */
const readSinglePov = (connection: Connection, chapterId: string): string[] =>
  statement(
    connection,
    `SELECT pov_asset_id FROM chapters
     WHERE id = ? AND pov_type = 'single' AND pov_asset_id IS NOT NULL`,
  )
    .pluck()
    .all(chapterId) as string[]

/**
 * Reads the states of all assets in one call and then groups them in memory, so the result follows
 * the order of the scene's assets.
 */
function readEntryStates(
  connection: Connection,
  projectId: string,
  chapterId: string,
  assets: readonly SceneAsset[],
): EntryStates[] {
  const assetIds = assets.map(({ assetId }) => assetId)
  const states = readAssetStatesAtChapterEntry(connection, projectId, chapterId, { assetIds })
  // Gives null as well when the source chapter cannot be found, not only when the state has none.
  const orderOf = (id: string | null) =>
    id === null ? null : (findChapterAnchorRow(connection, projectId, id)?.orderIndex ?? null)
  // With assets a, b and c, two states for a and one for c, the result has two entries: a with
  // both of its states, then c.
  return assets
    .map(({ assetId, name }) => ({
      assetId,
      name,
      states: states
        .filter((state) => state.assetId === assetId)
        .map(({ facet, value, sourceChapterId }) => ({
          facet,
          value,
          sourceChapterOrderIndex: orderOf(sourceChapterId),
        })),
    }))
    .filter(({ states: own }) => own.length > 0)
}
