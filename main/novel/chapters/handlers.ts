/*
 * Connects the chapter requests to the functions that answer them, each with the schema for its
 * input. Every handler takes one of three ways to the database: a write, a read of what is stored,
 * or a read that cares for texts still on their way there.
 */
import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { accessToWords, awaitChapterTexts } from '../documents/index.ts'
import {
  chapterNoteInput,
  chapterPovInput,
  createChapterInput,
  idInput,
  latestChaptersInput,
  novelContentsInput,
  projectIdInput,
  updateChapterInput,
} from '../inputs.ts'
import { presentChapterId } from '../recovery/index.ts'
import { getChapterNote, saveChapterNote } from './chapter-note.ts'
import { deleteChaptersInTransaction } from './delete-chapters.ts'
import { getNovelContents } from './novel-contents.ts'
import { listChapters, listLatestChapters, readChapter, readChapterSummary } from './read-chapters.ts'
import { readSettlement } from './settlement.ts'
import { createChapter, setChapterPov, updateChapter } from './write-chapter.ts'

export function registerChapterHandlers(getDatabase: DatabaseAccessor): void {
  // Two readers on purpose: `readStored` is for answers that can do without the latest text,
  // `read` for those that depend on it.
  const { read: readStored, write } = accessTo(getDatabase)
  const { read } = accessToWords(getDatabase)
  answer('chapterList', projectIdInput, ({ projectId }) => read((db) => listChapters(db, projectId)))
  answer('chapterListLatest', latestChaptersInput, ({ projectId, limit }) =>
    read((db) => listLatestChapters(db, projectId, limit)),
  )
  answer('novelContentsGet', novelContentsInput, (wanted) => read((db) => getNovelContents(db, wanted)))
  answer('chapterGet', idInput, ({ id }) => read((db) => readChapter(db, presentChapterId(db, id))))
  // Its length may lag behind: whoever goes from one chapter to another must not wait until the first is stored.
  answer('chapterGetSummary', idInput, ({ id }) => readStored((db) => readChapterSummary(db, id)))
  answer('chapterGetSettlement', idInput, ({ id }) => read((db) => readSettlement(db, id)))
  answer('chapterCreate', createChapterInput, (chapter) => write((db) => createChapter(db, chapter)))
  answer('chapterUpdate', updateChapterInput, (changes) => write((db) => updateChapter(db, changes)))
  answer('chapterSetPov', chapterPovInput, (pov) => write((db) => setChapterPov(db, pov)))
  // The note has a column of its own, so no text needs to be waited for.
  answer('chapterGetNote', idInput, ({ id }) => readStored((db) => getChapterNote(db, id)))
  // A note changed meanwhile is no error: the answer says isSaved false and brings the stored one.
  answer('chapterSaveNote', chapterNoteInput, (note) => write((db) => saveChapterNote(db, note)))
  answer('chapterDelete', idInput, async ({ id }) => {
    // The copy that is kept of it would be empty.
    await awaitChapterTexts(getDatabase(), [id], 'deletion')
    // Waiting comes first and outside the write. The deletion itself throws without a transaction,
    // so it relies on `write` to provide one.
    return write((db) => deleteChaptersInTransaction(db, [id]))
  })
}
