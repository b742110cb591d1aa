import type { ToolScope } from '../../../assistant/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import {
  type ChapterStoryPreparation,
  listEarlierEvents,
  listPlotlines,
  placeOfStory,
} from '../../../story/index.ts'
import { withoutEmpty } from '../../catalogue/without-empty.ts'
import { storyContextHandles } from '../references.ts'

const MAX_PLOTLINES = 20
const MAX_EARLIER_EVENTS = 20

/** What a settlement does about records that speak of what is gone. In Chinese they say so themselves. */
const ENGLISH_NOTES: Record<ChapterStoryPreparation['danglingReferences'][number]['kind'], string> = {
  plotline_effect: 'The event is gone: clear it from this record.',
  awareness_change:
    'The chapter that tells of this event is deleted, and nobody reads this record: retract it.',
  claim_stance: 'This is no character of the novel any longer: retract the record.',
  state_delta: 'This asset no longer belongs to the novel: retract the record, or bring the asset back.',
}

/** As much of a result as a model gets: what is longer is read as a document. */
const MAX_INLINE_BYTES = 56 * 1024

/** What the ledger has of a chapter, for a model: with handles, and without what is empty. */
export function describePreparation(
  connection: Connection,
  scope: ToolScope,
  projectId: string,
  chapter: ChapterStoryPreparation,
): Record<string, unknown> {
  const { orderIndex: number, title, bodyChars, removedByAuthor, danglingReferences } = chapter
  const view = {
    number,
    title,
    ...(bodyChars === 0 && { withoutText: true }),
    events: chapter.events,
    states: chapter.states,
    knowledge: chapter.knowledge,
    awareness: chapter.awareness,
    plotlines: chapter.plotlines,
    appearingAssets: chapter.appearingAssets,
    openPromises: chapter.openPromises,
    visibleClaims: chapter.visibleClaims,
    facetVocabulary: chapter.facetVocabulary.map(({ facet }) => facet),
    removedByAuthor: removedByAuthor.map(({ section, was }) => ({ section, was })),
    danglingReferences: danglingReferences.map(({ kind, missingAssetId, note }) => ({
      [kind === 'plotline_effect' || kind === 'awareness_change' ? 'eventRef' : 'assetRef']: missingAssetId,
      note: scope.language === 'zh-CN' ? note : ENGLISH_NOTES[kind],
    })),
    plotlineChoices: listPlotlines(connection, projectId)
      .filter(({ abandoned }) => !abandoned)
      .slice(0, MAX_PLOTLINES)
      .map(({ id, name }) => ({ plotlineRef: id, name })),
    earlierEvents: listEarlierEvents(connection, projectId, placeOfStory(chapter), MAX_EARLIER_EVENTS),
  }
  return withoutEmpty(storyContextHandles(connection, scope, view)) as Record<string, unknown>
}

export const fitsInline = (view: unknown): boolean =>
  Buffer.byteLength(JSON.stringify(view)) <= MAX_INLINE_BYTES
