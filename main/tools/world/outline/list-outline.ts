/*
 * Gives the model one page of a novel's volumes, or of one volume's chapters when parentId is set.
 * Both statements number their rows from 1 as place, so one query, one byte limit and one cursor
 * serve both. The texts of the page are then marked as seen by this call, which manageOutlineNodes
 * asks about before it replaces a summary.
 */
import { z } from 'zod'
import {
  enqueueToolObservation,
  observeObject,
  resolveAgentProjectId,
} from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { placeOf } from '../../../novel/index.ts'
import { decodeCursor, encodeCursor } from '../../catalogue/cursor.ts'
import { withoutIds } from '../../catalogue/observe.ts'
import { defineTool } from '../../catalogue/tool.ts'
import { noteSeenText, outlineText } from '../whole-texts.ts'

/** As much as the model gets whole. */
const PAGE_BYTES = 12 * 1024

interface NodeRow {
  id: string
  version: number
  place: number
  /** Of a chapter. */
  number?: number
  title: string
  summary: string
  estimatedWordCount: number
}

/**
 * A null summary becomes '' here as it does in readNode of manage-outline.ts. Both go through
 * outlineText, so they have to agree on how an empty outline looks.
 */
const VOLUMES = `
  SELECT id, version, row_number() OVER (ORDER BY order_index, created_at) AS place, title,
    coalesce(summary, '') AS summary, coalesce(estimated_word_count, 0) AS estimatedWordCount,
    (SELECT count(*) FROM chapters WHERE volume_id = outline_nodes.id AND deleted_at IS NULL) AS chapters
  FROM outline_nodes WHERE project_id = @projectId AND node_type = 'volume' AND deleted_at IS NULL`

const CHAPTERS = `
  SELECT id, version, row_number() OVER (ORDER BY ${placeOf('chapters')}) AS place, order_index AS number, title,
    coalesce(outline_summary, '') AS summary,
    coalesce(estimated_word_count, 0) AS estimatedWordCount, word_count AS words
  FROM chapters WHERE project_id = @projectId AND volume_id = @parentId AND deleted_at IS NULL`

export const listOutlineNodesTool = (scope: ToolScope) =>
  defineTool({
    description:
      "List the novel's volumes with their outlines. parentId takes a volume's ref and lists what it holds.",
    input: z.strictObject({ parentId: z.string().min(1).max(128).nullish(), cursor: z.string().nullish() }),
    handles: { parentId: 'volume' },
    run: ({ parentId = null, cursor }, { call }) =>
      enqueueToolObservation(scope, (connection) => {
        const projectId = resolveAgentProjectId(connection, scope)
        const question = { projectId, parentId }
        // Places start at 1, so 0 takes in the first row when there is no cursor.
        const after = decodeCursor(cursor, question)?.place ?? 0
        const rows = connection
          .prepare(`SELECT * FROM (${parentId ? CHAPTERS : VOLUMES}) WHERE place > @after ORDER BY place`)
          .all({ ...question, after }) as NodeRow[]
        const kind = parentId ? 'chapter' : 'volume'
        let room = PAGE_BYTES
        // Room only shrinks, so the page is an unbroken run from the first row. Rows of 7000, 4000
        // and 3000 bytes leave 5288, 1288 and -1712: two go out and the third opens the next page.
        // The first row goes out whatever its size, or one long outline would stop the paging.
        const page = rows.filter((row, index) => {
          room -= Buffer.byteLength(JSON.stringify(row))
          return room > 0 || index === 0
        })
        const items = page.map(({ place: _place, ...row }) => ({
          ref: observeObject(connection, scope, kind, row.id, row.version),
          ...row,
        }))
        // Rows cut from the page are not marked, since the model has not had them.
        for (const { id, summary } of page) noteSeenText(connection, call, outlineText(id, summary))
        const hasMore = page.length < rows.length
        const nextCursor = hasMore ? encodeCursor(question, { place: page.at(-1)!.place }) : null
        const result = { kind: 'outline_nodes', nodeKind: kind, items, nextCursor }
        return { ...result, modelView: withoutIds(result, scope.language) }
      }),
  })
