import { parseIpcInput, registerAllowedIpcHandler } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { storeLatestWords } from '../documents/index.ts'
import {
  chapterPovInput,
  createChapterInput,
  idInput,
  projectIdInput,
  updateChapterInput,
} from '../inputs.ts'
import { deleteChaptersInTransaction } from './delete-chapters.ts'
import { listChapters, readChapter } from './read-chapters.ts'
import { createChapter, setChapterPov, updateChapter } from './write-chapter.ts'

export function registerChapterHandlers(getDatabase: DatabaseAccessor): void {
  registerAllowedIpcHandler('chapterList', (_event, input) => {
    const { projectId } = parseIpcInput(projectIdInput, input)
    return getDatabase().read((connection) => listChapters(connection, projectId))
  })
  registerAllowedIpcHandler('chapterGet', async (_event, input) => {
    const { id } = parseIpcInput(idInput, input)
    await storeLatestWords()
    return getDatabase().read((connection) => readChapter(connection, id))
  })
  registerAllowedIpcHandler('chapterCreate', (_event, input) => {
    const chapter = parseIpcInput(createChapterInput, input)
    return getDatabase().writeTransaction((connection) => createChapter(connection, chapter))
  })
  registerAllowedIpcHandler('chapterUpdate', (_event, input) => {
    const changes = parseIpcInput(updateChapterInput, input)
    return getDatabase().writeTransaction((connection) => updateChapter(connection, changes))
  })
  registerAllowedIpcHandler('chapterSetPov', (_event, input) => {
    const pov = parseIpcInput(chapterPovInput, input)
    return getDatabase().writeTransaction((connection) => setChapterPov(connection, pov))
  })
  registerAllowedIpcHandler('chapterDelete', (_event, input) => {
    const { id } = parseIpcInput(idInput, input)
    return getDatabase().writeTransaction((connection) => deleteChaptersInTransaction(connection, [id]))
  })
}
