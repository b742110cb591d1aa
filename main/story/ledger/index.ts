// The story ledger: what each chapter made so, and what holds at any of them.
export {
  type ChapterAnchor,
  ChapterAnchorNotFoundError,
  type ChapterAnchorRow,
  findChapterAnchorRow,
  getWritingFrontierOrder,
  resolveAnchor,
  resolveChapterAnchor,
  resolveFrontierChapter,
  resolveRecordAnchor,
} from './anchors.ts'
export { inferPresentCharacters, type PresentCharacter } from './present-characters.ts'
