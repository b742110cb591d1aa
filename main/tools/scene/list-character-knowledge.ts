/*
 * Lists what one character, or each of them, believes and knows of before a chapter, page by page.
 * References are resolved first, then claims and event awareness are read, brought into one shape,
 * sorted, filtered by the query and cut to a page. The cursor carries the offset and is bound to
 * the question it was made for, so the order of items must be the same from call to call. As in
 * the other tools here, the plain result keeps ids and `modelView` gets handles.
 */
import { z } from 'zod'
import {
  DocumentError,
  enqueueToolObservation,
  resolveAgentProjectId,
  resolveMention,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { type ChapterPlace } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import {
  findProjectCharacter,
  holdsWords,
  readCharacterClaimsAtOrder,
  readEventAwarenessAtOrder,
} from '../../story/index.ts'
import { decodeCursor, encodeCursor } from '../catalogue/cursor.ts'
import { defineTool } from '../catalogue/tool.ts'
import { listRecordsBehind } from '../story/list-chapters.ts'
import { storyContextHandles } from '../story/references.ts'
import { resolveChapter } from './chapter.ts'

const PAGE_LENGTH = 10
const MAX_PAGE_LENGTH = 50
const byText = new Intl.Collator().compare

/**
 * Claims and known events share one shape so that they can be filtered, sorted and paged together;
 * `kind` decides which of the last fields is there.
 */
type KnownItem = {
  /** Whose it is. */
  who: string
  /**
   * The id of the claim or of the event, depending on `kind`.
   */
  ref: string
  text: string
  sourceChapterOrderIndex: number | null
} & ({ kind: 'claim'; stance: string } | { kind: 'event_awareness'; awareness: string })

export const listCharacterKnowledge = (scope: ToolScope) =>
  defineTool({
    description:
      'List what a character believes and knows of strictly before targetChapterId; without characterAssetId, who of all characters does. What happened in the chapters under recordBehind is missing here: read those. Participation never implies awareness. Filter by query and follow nextCursor; find_story_events gives full event details.',
    input: z.strictObject({
      characterAssetId: z.string().min(1).max(200).nullish(),
      targetChapterId: z.string().min(1).max(200),
      query: z.string().trim().max(200).nullish(),
      cursor: z.string().nullish(),
      limit: z.int().min(1).max(MAX_PAGE_LENGTH).nullish(),
    }),
    async run({ characterAssetId, targetChapterId, query, cursor, limit }) {
      const result = scope.database.read((connection) => {
        const projectId = resolveAgentProjectId(connection, scope)
        const id = characterAssetId ? resolveMention(connection, scope, characterAssetId, 'asset') : null
        const character = id && findProjectCharacter(connection, projectId, id)
        // Only a given reference can fail here, for instance one to a location. Without a
        // reference `id` is null and the question is about everybody.
        if (id && !character)
          throw new DocumentError('INVALID_REFERENCE', 'Use a character in the current novel.')
        const chapter = resolveChapter(connection, scope, projectId, targetChapterId)
        // The cursor is tied to resolved ids and to the query, with an empty query counted as
        // none. Following it with another query is refused as INVALID_CURSOR. The limit is left
        // out, so the page size may change on the way.
        const question = { projectId, id, chapterId: chapter.id, query: query || null }
        // No cursor means the start of the list.
        const offset = Number(decodeCursor(cursor, question)?.offset ?? 0)
        // Filtering comes before the cut, so `total` counts the matches and offsets point into the
        // matches.
        const known = readKnowledge(connection, projectId, id, chapter).filter(({ text }) =>
          holdsWords([text], query),
        )
        // With two matches and a limit of 1, the first page ends at 1 and gets a cursor with
        // offset 1. The second ends at 2, which is not below 2, so its cursor is null.
        const end = offset + (limit ?? PAGE_LENGTH)
        return {
          ...(character && { character }),
          targetChapterId: chapter.id,
          targetChapterOrderIndex: chapter.orderIndex,
          total: known.length,
          recordBehind: listRecordsBehind(connection, projectId, chapter),
          items: known.slice(offset, end),
          nextCursor: end < known.length ? encodeCursor(question, { offset: end }) : null,
        }
      })
      const { character, targetChapterOrderIndex, total, recordBehind, items, nextCursor } = result
      const modelView = await enqueueToolObservation(scope, (connection) => ({
        ...(character && { character: character.name }),
        beforeChapter: targetChapterOrderIndex,
        ...(recordBehind.length > 0 && { recordBehind }),
        total,
        items: storyContextHandles(
          connection,
          scope,
          items.map((item) => itemView(item, !character)),
        ),
        nextCursor,
      }))
      return { ...result, modelView }
    },
  })

/** What characters think, then what they know of, each by its text. Null means all of them. */
function readKnowledge(
  connection: Connection,
  projectId: string,
  characterId: string | null,
  before: ChapterPlace,
): KnownItem[] {
  const wanted = characterId ? { characterAssetIds: [characterId] } : {}
  // Claims come with the character's id alone, unlike event awareness, which brings the name. The
  // statement is prepared once and run for each claim.
  const nameOf = statement(connection, 'SELECT name FROM assets WHERE id = ?').pluck()
  const claims = readCharacterClaimsAtOrder(connection, projectId, before, wanted).map(
    ({ characterAssetId, claimId, claimText, stance, sourceChapterOrderIndex }): KnownItem => ({
      kind: 'claim',
      who: nameOf.get(characterAssetId) as string,
      ref: claimId,
      text: claimText,
      stance,
      sourceChapterOrderIndex,
    }),
  )
  const events = readEventAwarenessAtOrder(connection, projectId, before, wanted).map(
    ({ characterName, eventAssetId, eventName, awareness, sourceChapterOrderIndex }): KnownItem => ({
      kind: 'event_awareness',
      who: characterName,
      ref: eventAssetId,
      text: eventName,
      awareness,
      sourceChapterOrderIndex,
    }),
  )
  // Several characters can know of the same event, so text and id may both be equal and the name
  // decides. Without these later keys, entries of equal text could change places between two pages
  // and be shown twice or missed.
  const inOrder = (one: KnownItem, other: KnownItem) =>
    byText(one.text, other.text) || byText(one.ref, other.ref) || byText(one.who, other.who)
  // Each group is sorted by itself, so all claims come before the first event.
  return [...claims.sort(inOrder), ...events.sort(inOrder)]
}

/** By the names under which a settlement takes them. */
function itemView(
  { who, ref, text, sourceChapterOrderIndex: chapter, ...item }: KnownItem,
  isOfAll: boolean,
) {
  // When one character was asked for, the name stands once above the items, so it is repeated per
  // item only for everybody.
  const of = isOfAll ? { character: who } : {}
  if (item.kind === 'claim') return { ...of, claimRef: ref, claimText: text, stance: item.stance, chapter }
  return { ...of, eventRef: ref, event: text, awareness: item.awareness, chapter }
}
