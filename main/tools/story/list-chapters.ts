/*
 * Lists a novel's chapters in order, page by page, and finds those whose text the story record has
 * not caught up with. The list filters and pages in SQL: it starts at a ChapterPlace, made from
 * fromOrder or taken from the cursor, and asks for one row more than it shows. Both exports
 * compare the hash of the text with the hash last settled, listRecordsBehind in SQL and the list
 * through settlementOf, so a change to that rule has to reach both.
 */
import { z } from 'zod'
import { resolveAgentProjectId } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import {
  beforePlace,
  type ChapterPlace,
  isBefore,
  latestFirst,
  placeBehind,
  placeColumns,
  placeOf,
  placeOfNumber,
} from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { decodeCursor, encodeCursor } from '../catalogue/cursor.ts'
import { defineTool } from '../catalogue/tool.ts'
import { chapterLocator } from '../documents/kinds/chapters.ts'

const PAGE_LENGTH = 50

interface ChapterRow extends ChapterPlace {
  title: string
  volume: string | null
  words: number
  textHash: string | null
  settledHash: string | null
  version: number
}

export const listChaptersTool = (scope: ToolScope) =>
  defineTool({
    description:
      'List chapters in order: ref, read arguments, number, title, words, settled in the story record or not. Filter by volume, fromOrder and toOrder; follow nextCursor with the same filters.',
    input: z.strictObject({
      volume: z.string().min(1).max(500).nullish().describe('Exact title of the volume.'),
      fromOrder: z.int().min(1).nullish(),
      toOrder: z.int().min(1).nullish(),
      cursor: z.string().nullish(),
      limit: z.int().min(1).max(PAGE_LENGTH).nullish(),
    }),
    observes: 'chapter',
    async run({ volume = null, fromOrder, toOrder, cursor, limit }) {
      return scope.database.read((connection) => {
        const projectId = resolveAgentProjectId(connection, scope)
        const question = { projectId, volume, fromOrder: fromOrder ?? 1, toOrder: toOrder ?? null }
        // The cursor's place wins; fromOrder sets the start of the first page only, though it
        // stays part of the question on later ones.
        const from = (decodeCursor(cursor, question)?.from ??
          placeOfNumber(question.fromOrder)) as ChapterPlace
        const length = limit ?? PAGE_LENGTH
        // A deleted volume counts as none, because that condition sits in the join: its chapters
        // stay in the list with a null volume. A volume filter drops them, as null equals no
        // title. The row at the starting place itself is let in, so the cursor has to hold a place
        // behind the last row shown.
        const rows = connection
          .prepare(
            `SELECT ${placeColumns('chapters')}, chapters.title, volumes.title AS volume,
               chapters.word_count AS words, chapters.text_hash AS textHash,
               chapters.continuity_content_hash AS settledHash, chapters.version
             FROM chapters LEFT JOIN outline_nodes AS volumes
               ON volumes.id = chapters.volume_id AND volumes.deleted_at IS NULL
             WHERE chapters.project_id = @projectId AND chapters.deleted_at IS NULL
               AND NOT ${isBefore('chapters')}
               AND (@toOrder IS NULL OR chapters.order_index <= @toOrder)
               AND (@volume IS NULL OR volumes.title = @volume)
             ORDER BY ${placeOf('chapters')} LIMIT @wanted`,
          )
          .all({ ...question, ...beforePlace(from), wanted: length + 1 }) as ChapterRow[]
        // With a length of 50, 51 rows are asked for: if all come, 50 are shown and hasMore is
        // true; if 50 come, this is the last page.
        const page = rows.slice(0, length)
        const hasMore = rows.length > length
        return {
          items: page.map(
            ({ id, orderIndex: number, title, volume: volumeTitle, words, version, ...text }) => ({
              id,
              version,
              number,
              title,
              // Nobody has counted a text that is still on its way.
              ...(text.textHash !== null && { words }),
              settled: settlementOf(text),
              read: chapterLocator({ name: title, number, volume: volumeTitle }),
            }),
          ),
          hasMore,
          nextCursor: hasMore ? encodeCursor(question, { from: placeAfter(page.at(-1)!) }) : null,
        }
      })
    },
  })

/**
 * Picks out the three fields of a place, so that titles and hashes stay out of the cursor.
 */
const placeAfter = ({ id, orderIndex, createdAt }: ChapterRow): ChapterPlace =>
  placeBehind({ id, orderIndex, createdAt })

const MAX_BEHIND = 8

/** The last chapters before a place whose text the story record doesn't know, or knows as it was: its facts are old. */
export function listRecordsBehind(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
): { chapter: number; why: string }[] {
  // IS NOT also holds when the settled hash is null, where <> would drop chapters that were never
  // recorded.
  const rows = connection
    .prepare(
      `SELECT order_index AS chapter, text_hash AS textHash, continuity_content_hash AS settledHash FROM chapters
       WHERE project_id = @projectId AND deleted_at IS NULL AND ${isBefore('chapters')} AND word_count > 0
         AND text_hash IS NOT NULL AND text_hash IS NOT continuity_content_hash
       ORDER BY ${latestFirst('chapters')} LIMIT ${MAX_BEHIND}`,
    )
    .all({ projectId, ...beforePlace(before) }) as (Pick<ChapterRow, 'textHash' | 'settledHash'> & {
    chapter: number
  })[]
  // The query takes the nearest chapters first so that the limit cuts off the oldest; turning them
  // round restores story order. If chapters 1 to 12 are all behind, it yields 12 down to 5, and
  // the caller gets 5 to 12.
  return rows
    .toReversed()
    .map(({ chapter, settledHash }) => ({ chapter, why: settledHash ? CHANGED_SINCE : 'not recorded' }))
}

const CHANGED_SINCE = 'text changed since'

/** Whether the story record knows what the chapter tells. */
function settlementOf({ textHash, settledHash }: Pick<ChapterRow, 'textHash' | 'settledHash'>) {
  // A missing settled hash decides first, whatever the text. After that a null text hash passes as
  // settled, since there is nothing to compare: (null, 'a') gives 'yes', ('b', 'a') gives the
  // changed note.
  if (!settledHash) return 'no'
  return textHash === null || settledHash === textHash ? 'yes' : CHANGED_SINCE
}
