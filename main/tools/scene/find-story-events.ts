/*
 * Answers a model's question about past story events, either by search or by reading full details
 * of given refs. One database read resolves the anchor, names the chapters whose events are not
 * recorded yet and collects the events. A second, queued step then replaces the ids in the view by
 * handles. The caller gets both: the plain result with ids and `modelView` for the model.
 */
import { z } from 'zod'
import { enqueueToolObservation, resolveAgentProjectId, resolveMention } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import {
  type FoundEvent,
  MAX_FOUND_EVENTS,
  MAX_READ_EVENTS,
  type ReadEvent,
  readEvents,
  resolveEventAnchorOrder,
  searchEvents,
  type ToldEvent,
} from '../../story/index.ts'
import { defineTool } from '../catalogue/tool.ts'
import { withoutEmpty } from '../catalogue/without-empty.ts'
import { listRecordsBehind } from '../story/list-chapters.ts'
import { storyContextHandles } from '../story/references.ts'
import { resolveChapter } from './chapter.ts'

const ref = z.string().min(1).max(200)

export const findStoryEvents = (scope: ToolScope) =>
  defineTool({
    description:
      'Find settled story events by text or participant, or read full details for refs. Only events before asOfChapter are visible; omitted anchor uses the writing frontier. Events of the chapters under recordBehind are missing: read those. Participation and awareness stay distinct.',
    input: z.strictObject({
      query: z.string().trim().min(1).max(1000).nullish(),
      asset: ref.nullish(),
      refs: z.array(ref).min(1).max(MAX_READ_EVENTS).nullish(),
      asOfChapter: ref.nullish(),
      limit: z.int().min(1).max(MAX_FOUND_EVENTS).nullish(),
      offset: z.int().min(0).nullish(),
    }),
    async run({ query, asset, refs, asOfChapter, limit, offset }) {
      const { result, view } = scope.database.read((connection) => {
        const projectId = resolveAgentProjectId(connection, scope)
        const chapter = asOfChapter ? resolveChapter(connection, scope, projectId, asOfChapter) : null
        // `before` bounds what both the search and the detailed read may see. Without a chapter it
        // is worked out from the project alone.
        const before = resolveEventAnchorOrder(connection, projectId, chapter?.id)
        // The number shown is the first chapter that is not visible. A named chapter is that
        // itself; otherwise it is the one after the anchor, so with three written chapters 3 + 1
        // gives 4.
        const anchorOrderIndex = chapter ? chapter.orderIndex : before.orderIndex + 1
        const behind = listRecordsBehind(connection, projectId, before)
        // An empty list becomes undefined, so the field is there only when the model has chapters
        // to read.
        const recordBehind = behind.length ? behind : undefined
        // Refs take precedence: query, asset, limit and offset have no effect on this path.
        if (refs) {
          const ids = refs.map((event) => resolveMention(connection, scope, event, 'event'))
          const read = readEvents(connection, projectId, before, ids)
          // Each bare id is put under `eventRef`, because handles are found by the name of the
          // field that holds an id.
          const notVisible = read.notVisible.map((eventRef) => ({ eventRef }))
          return {
            result: { anchorOrderIndex, ...read },
            view: { recordBehind, events: read.events.map(eventView), notVisible },
          }
        }
        // The input allows null for an omitted field, while the search is given undefined, or an
        // empty list when no participant was named.
        const found = searchEvents(connection, projectId, before, {
          query: query ?? undefined,
          participantAssetIds: asset ? [resolveMention(connection, scope, asset, 'asset')] : [],
          limit: limit ?? undefined,
          offset: offset ?? undefined,
        })
        const { items, hasMore, nextOffset } = found
        return {
          result: { anchorOrderIndex, ...found },
          view: { recordBehind, events: items.map(foundView), hasMore, nextOffset },
        }
      })
      // Handles are made in a step of their own after the read has ended, since the read above
      // only collects data.
      const modelView = await enqueueToolObservation(scope, (connection) => ({
        beforeChapter: result.anchorOrderIndex,
        ...(storyContextHandles(connection, scope, view) as object),
      }))
      return { ...result, modelView }
    },
  })

const chapterOf = ({ sourceChapter }: Pick<ToldEvent, 'sourceChapter'>) => ({
  number: sourceChapter.orderIndex,
  title: sourceChapter.title,
})

/** Who was asked for has one or both roles; nobody else is named here. */
const foundView = (event: FoundEvent) =>
  withoutEmpty({
    eventRef: event.eventRef,
    name: event.name,
    summary: event.summary,
    storyTime: event.storyTimeText,
    importance: event.importance,
    chapter: chapterOf(event),
    roles: event.participation?.map(({ role }) => role),
  })

/**
 * Taking part and knowing are kept as two lists. A character who is involved but not aware shows
 * up in the first alone, and `sinceChapter` tells when awareness was recorded.
 */
const eventView = (event: ReadEvent) =>
  withoutEmpty({
    eventRef: event.eventRef,
    name: event.name,
    summary: event.summary,
    detail: event.canonicalDetail,
    storyTime: event.storyTimeText,
    importance: event.importance,
    chapter: chapterOf(event),
    involved: event.links.map(({ assetId, assetName, description }) => ({
      assetId,
      name: assetName,
      description,
    })),
    aware: event.awareCharacters.map(({ assetId, name, sourceChapterOrderIndex }) => ({
      assetId,
      name,
      sinceChapter: sourceChapterOrderIndex,
    })),
  })
