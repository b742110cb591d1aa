// How a manuscript becomes a novel.
export { ImportNovelDialog } from './import-novel-dialog.tsx'
