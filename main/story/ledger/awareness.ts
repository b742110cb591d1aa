/*
 * Stores, chapter by chapter, whether a character knows of an event, and answers questions from
 * those rows. Writing checks the input, asks for an id by novel, chapter, character and event,
 * saves under it and reads the row back. Reading goes two ways: what holds before a given place is
 * folded or counted over earlier chapters, while the chapter lists and the single lookup see one
 * chapter's own rows.
 */
import {
  EVENT_AWARENESS,
  type EventAwareness,
  MAX_SUPPORTING_QUOTE_CHARS,
} from '../../../shared/story/index.ts'
import { beforePlace, type ChapterPlace, isBefore, requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { awarenessChangeId, retractLedgerRow } from '../facts/index.ts'
import { optionalText } from '../given-text.ts'
import { saveRow } from '../synced-row.ts'
import { foldMinds } from './minds.ts'

/**
 * From a chapter on, a character knows that an event happened, or no longer does. Who took part in an event need
 * not know of it.
 */
interface EventAwarenessChange {
  id: string
  projectId: string
  characterAssetId: string
  eventAssetId: string
  awareness: EventAwareness
  supportingQuote: string | null
  sourceChapterId: string
  createdAt: number
  updatedAt: number
}

interface FoldedEventAwareness {
  characterAssetId: string
  characterName: string
  eventAssetId: string
  eventName: string
  awareness: EventAwareness
  sourceChapterId: string
  sourceChapterOrderIndex: number
}

/**
 * A query that uses this list has to give the table the alias changes. The AS names must match the
 * fields of EventAwarenessChange, since rows are cast to it without a check.
 */
const COLUMNS = `
  changes.id, changes.project_id AS projectId, changes.character_asset_id AS characterAssetId,
  changes.event_asset_id AS eventAssetId, changes.awareness, changes.supporting_quote AS supportingQuote,
  changes.source_chapter_id AS sourceChapterId, changes.created_at AS createdAt,
  changes.updated_at AS updatedAt`

/**
 * The joins drop a record once its character or event is deleted, even if the record itself is
 * live. The text ends inside the WHERE clause, so further conditions are added with AND.
 */
const LIVE_CHANGES = `
  FROM visible_event_awareness_changes changes
  JOIN assets knower ON knower.id = changes.character_asset_id AND knower.deleted_at IS NULL
  JOIN assets event ON event.id = changes.event_asset_id AND event.deleted_at IS NULL
  WHERE changes.deleted_at IS NULL AND changes.project_id = @projectId`

/** Whoever calls this has checked that the assets are a character and an event of the novel. */
export function recordEventAwareness(
  connection: Connection,
  givenProjectId: string,
  input: {
    characterAssetId: string
    eventAssetId: string
    awareness: EventAwareness
    supportingQuote?: string | null
    sourceChapterId: string
  },
  env: Env = systemEnv,
): EventAwarenessChange {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const characterAssetId = requireText(input.characterAssetId, 'Character asset id is required.')
  const eventAssetId = requireText(input.eventAssetId, 'Event asset id is required.')
  const sourceChapterId = requireText(input.sourceChapterId, 'Anchor chapter id is required.')
  const { awareness } = input
  // The type does not exist at run time, so the value is tested before anything is written.
  if (!EVENT_AWARENESS.includes(awareness)) throw new Error(`Unknown awareness value: ${String(awareness)}`)
  // The awareness is not among the arguments: it is a value of the record, while the four ids are
  // its identity. Another awareness for the same character, event and chapter asks for the id in
  // the same way.
  const id = awarenessChangeId(connection, projectId, sourceChapterId, characterAssetId, eventAssetId)
  saveRow(
    connection,
    'event_awareness_changes',
    id,
    {
      identity: {
        project_id: projectId,
        character_asset_id: characterAssetId,
        event_asset_id: eventAssetId,
        source_chapter_id: sourceChapterId,
      },
      values: {
        awareness,
        supporting_quote: optionalText(input.supportingQuote, MAX_SUPPORTING_QUOTE_CHARS),
      },
    },
    env,
  )
  // Read back by the same four ids; the assertion relies on the save having left a live row.
  return findAwarenessRecord(connection, projectId, sourceChapterId, characterAssetId, eventAssetId)!
}

/**
 * Withdraws a record instead of recording the opposite, after which the chapter says nothing about
 * that character and event.
 */
export function retractEventAwareness(
  connection: Connection,
  projectId: string,
  changeId: string,
  env: Env = systemEnv,
): void {
  const id = requireText(changeId, 'Change id is required.')
  const message = 'Event awareness record does not exist'
  retractLedgerRow(connection, 'event_awareness_changes', { projectId, id, message }, env)
}

/** What one chapter says about one character and one event. */
export function findAwarenessRecord(
  connection: Connection,
  projectId: string,
  chapterId: string,
  characterAssetId: string,
  eventAssetId: string,
): EventAwarenessChange | null {
  // No asset is joined, so a record is found here even when its character or event is deleted.
  const row = statement(
    connection,
    `SELECT ${COLUMNS} FROM visible_event_awareness_changes changes
     WHERE project_id = ? AND source_chapter_id = ? AND character_asset_id = ? AND event_asset_id = ?
       AND deleted_at IS NULL`,
  ).get(projectId, chapterId, characterAssetId, eventAssetId) as EventAwarenessChange | undefined
  return row ?? null
}

/** Who knows of which event before a chapter. */
export function readEventAwarenessAtOrder(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  {
    eventAssetIds: eventAssetId,
    characterAssetIds: characterAssetId,
  }: { eventAssetIds?: readonly string[]; characterAssetIds?: readonly string[] } = {},
): FoldedEventAwareness[] {
  // The plural parameters are renamed to the row fields they filter and passed on under those
  // names; an omitted list arrives as undefined.
  const { holding, places } = foldMinds<EventAwarenessChange & { characterName: string; eventName: string }>(
    connection,
    { projectId, before },
    `SELECT ${COLUMNS}, knower.name AS characterName, event.name AS eventName ${LIVE_CHANGES}`,
    'eventAssetId',
    { eventAssetId, characterAssetId },
  )
  // The chapter's order comes from the places that the fold returns, not from the SQL, so the
  // chapter of each holding row must be among them.
  return holding.map((row) => ({
    characterAssetId: row.characterAssetId,
    characterName: row.characterName,
    eventAssetId: row.eventAssetId,
    eventName: row.eventName,
    awareness: row.awareness,
    sourceChapterId: row.sourceChapterId,
    sourceChapterOrderIndex: places.get(row.sourceChapterId)!.orderIndex,
  }))
}

/** Of how many events the records say before a chapter whether these characters know of them. */
export function countEventAwareness(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  characterAssetIds: readonly string[],
): Map<string, number> {
  // Few events are deleted, and a main character has thousands of records: those few are read once instead of all.
  const rows = statement(
    connection,
    `SELECT character_asset_id, count(DISTINCT event_asset_id) FROM visible_event_awareness_changes
     WHERE project_id = @projectId AND deleted_at IS NULL
       AND character_asset_id IN (SELECT value FROM json_each(@characterIds))
       AND source_chapter_id IN (
         SELECT id FROM chapters
         WHERE project_id = @projectId AND deleted_at IS NULL AND ${isBefore('chapters')}
       )
       AND event_asset_id NOT IN (SELECT id FROM assets WHERE deleted_at IS NOT NULL)
     GROUP BY character_asset_id`,
  ).raw()
  // The list travels as one JSON parameter, so an empty one finds nobody. With records on event A
  // in chapters 1 and 3 and on event B in chapter 2, the count before chapter 4 is 2: an event
  // counts once, whatever its records say.
  const characterIds = JSON.stringify(characterAssetIds)
  // With raw() the rows are [id, count] arrays, which Map takes as they are. GROUP BY makes no row
  // for a character without records, so that id is missing from the map instead of standing at 0.
  return new Map(rows.all({ projectId, characterIds, ...beforePlace(before) }) as [string, number][])
}

/** The witnesses of an event: who knew of it in the chapter where it happened. */
export function listEventLinkAwareness(
  connection: Connection,
  projectId: string,
  eventAssetId: string,
  chapterId: string,
): (EventAwarenessChange & { characterName: string; characterType: string })[] {
  // Somebody who learned of the event in a later chapter is not listed. The event's own chapter is
  // not looked up here, so the caller has to pass it.
  return statement(
    connection,
    `SELECT ${COLUMNS}, knower.name AS characterName, knower.type AS characterType
     FROM visible_event_awareness_changes changes
     JOIN assets knower ON knower.id = changes.character_asset_id AND knower.deleted_at IS NULL
     WHERE changes.deleted_at IS NULL AND changes.project_id = ? AND changes.event_asset_id = ?
       AND changes.source_chapter_id = ? AND changes.awareness = 'aware'
     ORDER BY characterName, changes.id`,
  ).all(projectId, eventAssetId, chapterId) as (EventAwarenessChange & {
    characterName: string
    characterType: string
  })[]
}

/** Who learned or forgot in this chapter what happened in another one. */
export function listChapterAwarenessRecords(
  connection: Connection,
  projectId: string,
  chapterId: string,
): (EventAwarenessChange & { characterName: string; eventName: string })[] {
  // For chapter 5, an event placed in chapter 3 is listed and one placed in 5 is not. An event
  // whose detail names no chapter is left out too, because <> against NULL is not true in SQL.
  return statement(
    connection,
    `SELECT ${COLUMNS}, knower.name AS characterName, event.name AS eventName ${LIVE_CHANGES}
       AND changes.source_chapter_id = @chapterId AND EXISTS (
         SELECT 1 FROM asset_event_details detail
         WHERE detail.asset_id = event.id AND detail.deleted_at IS NULL
           AND detail.source_chapter_id <> @chapterId
       )
     ORDER BY characterName, eventName, changes.id`,
  ).all({ projectId, chapterId }) as (EventAwarenessChange & { characterName: string; eventName: string })[]
}
