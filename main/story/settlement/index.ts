// How a written chapter is settled: what it says of the story is written into the ledger, all at once.
export {
  CHANGESET_ITEMS,
  CHANGESET_SECTIONS,
  type ChangesetSection,
  type ChapterStoryChangeset,
  chapterStoryChangeset,
} from './changeset.ts'
export { listEarlierEvents } from './chapter-events.ts'
export type { RecordChange } from './groups/group.ts'
export {
  type ChapterStory,
  type ChapterStoryPreparation,
  placeOfStory,
  prepareChapterStorySync,
  readChapterStory,
  withSuggestions,
} from './preparation.ts'
export { ChapterStorySyncError, type NameOf, type StoryObjectKind } from './refusals.ts'
export {
  applyChapterStorySync,
  type ChapterSettlement,
  resolveChapterStorySync,
  type SettlementWarning,
} from './settle.ts'
