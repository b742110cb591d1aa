/*
 * Answers with a page of plotlines and the pending proposals, or with the timeline of one
 * plotline. Either way it is told as of an anchor chapter, and both answers take their plotline
 * states from the same list and their slice from the same paging helper. The full result is kept,
 * while the model's view loses the ledger's references and then the ids.
 */
import { z } from 'zod'
import {
  enqueueToolObservation,
  observeObject,
  resolveAgentProjectId,
} from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { type ChapterPlace, comparePlaces } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import {
  findChapterAnchorRow,
  holdsWords,
  listPlotlineProposals,
  listPlotlinesWithEffectState,
  readPlotlineEffectTimelineAtAnchor,
  resolveChapterAnchor,
} from '../../../story/index.ts'
import { decodeCursor, encodeCursor } from '../../catalogue/cursor.ts'
import { withoutIds } from '../../catalogue/observe.ts'
import { defineTool } from '../../catalogue/tool.ts'

const PAGE_LENGTH = 10
const MAX_PAGE_LENGTH = 50
/**
 * Proposals have no cursor of their own, so this is all that is shown of them on any page.
 */
const SHOWN_PROPOSALS = 10

export const listPlotlinesTool = (scope: ToolScope) =>
  defineTool({
    description:
      'List plotlines and pending author proposals, or pass a plotline handle as plotlineId for its chapter-effect timeline. asOfChapterId takes a chapter handle; omit it for the writing frontier. Use the returned ref for edits. Follow nextCursor with the same filters.',
    input: z.strictObject({
      asOfChapterId: z.string().min(1).max(128).nullish(),
      plotlineId: z.string().min(1).max(128).nullish(),
      name: z.string().trim().min(1).max(200).nullish(),
      cursor: z.string().nullish(),
      limit: z.int().min(1).max(MAX_PAGE_LENGTH).nullish(),
    }),
    handles: { asOfChapterId: 'chapter', plotlineId: 'plotline' },
    async run({ asOfChapterId, plotlineId, name = null, cursor, limit }) {
      const result = await enqueueToolObservation(scope, (connection) => {
        const projectId = resolveAgentProjectId(connection, scope)
        const { place: anchor } = resolveChapterAnchor(connection, projectId, asOfChapterId)
        // The cursor is read against the question it was made for. With 23 plotlines and no limit
        // the pages end at 10, 20 and 30; the last is past the total, so nextCursor is null. The
        // limit is no part of the question and may change between pages.
        const page = <Item>(question: unknown, all: readonly Item[]) => {
          const offset = Number(decodeCursor(cursor, question)?.offset ?? 0)
          const end = offset + (limit ?? PAGE_LENGTH)
          const nextCursor = end < all.length ? encodeCursor(question, { offset: end }) : null
          return { total: all.length, items: all.slice(offset, end), nextCursor }
        }
        const lines = listPlotlinesWithEffectState(connection, projectId, anchor)
        // Called only for plotlines that go into the answer, so that those beyond the page are not
        // recorded as observed.
        const refOf = ({ id, version }: (typeof lines)[number]) =>
          observeObject(connection, scope, 'plotline', id, version)
        const place = { projectId, anchorOrderIndex: anchor.orderIndex }

        if (plotlineId) {
          // A plotline that is gone is an answer with found false, not an error. When one is
          // found, the name filter plays no part.
          const line = lines.find(({ id }) => id === plotlineId)
          if (!line) return { kind: 'plotline_timeline', found: false, projectId }
          const { id, name: lineName, version, intentSummary, lifecycleStatus, currentState } = line
          // Its length and the plotline's version go into the paging question below, which ties a
          // cursor to the timeline as it stood.
          const timeline = readPlotlineEffectTimelineAtAnchor(connection, projectId, id, anchor)
          const header = { id, name: lineName, version, intentSummary, lifecycleStatus, currentState }
          return {
            kind: 'plotline_timeline',
            found: true,
            ...place,
            plotline: { ref: refOf(line), ...header },
            ...page([id, anchor, version, timeline.length], timeline),
          }
        }
        // Filtered before paging, so total and the offsets count matches only.
        const found = lines.filter((line) => holdsWords([line.name], name))
        const { items, ...rest } = page([name, anchor], found)
        return {
          kind: 'plotlines',
          ...place,
          items: items.map((line) => {
            const { id, version, intentSummary, priority, tags, lifecycleStatus, currentState } = line
            const state = { lifecycleStatus, currentState, effectCount: line.entryCount }
            return { ref: refOf(line), id, name: line.name, version, intentSummary, priority, tags, ...state }
          }),
          ...rest,
          ...proposalsUpTo(connection, projectId, anchor),
        }
      })
      return { ...result, modelView: withoutIds(withoutLedgerRefs(result), scope.language) }
    },
  })

/** Those found in chapters that are told by then. */
function proposalsUpTo(connection: Connection, projectId: string, anchor: ChapterPlace) {
  // A proposal whose chapter has no place is left out. The anchor chapter itself counts as told,
  // hence 0 is let through.
  const pending = listPlotlineProposals(connection, projectId).filter(({ sourceChapterId }) => {
    const place = findChapterAnchorRow(connection, projectId, sourceChapterId)
    return place !== null && comparePlaces(place, anchor) <= 0
  })
  // The count covers all of them though the list is cut: 14 pending proposals give 14 and ten
  // entries.
  return {
    pendingProposalCount: pending.length,
    pendingProposals: pending
      .slice(0, SHOWN_PROPOSALS)
      .map(({ id, suggestedName, sourceChapterOrderIndex: chapter }) => ({ id, suggestedName, chapter })),
  }
}

/** What chapters did is told by names and numbers. */
const withoutLedgerRefs = (result: object): unknown =>
  JSON.parse(
    JSON.stringify(result, (name, value: unknown) => (LEDGER_REFS.has(name) ? undefined : value)),
  ) as unknown
/**
 * Dropped by name at every depth, as the replacer visits nested objects too. The plotline's own
 * ref is not among them, because the model needs it for edits.
 */
const LEDGER_REFS = new Set(['effectRef', 'promiseRef', 'eventRef', 'plotlineId', 'chapterId'])
