/*
 * Starts exports and previews in a thread of their own and puts the finished file in its place.
 * Both first bring the chapter rows up to date, because the thread opens the database by its path
 * and knows nothing of this side's memory. An export then counts the chapters, asks for a path,
 * brings the rows up to date again, has a temporary file written and renames it. Failures of the
 * thread come back as ordinary errors, and disk trouble becomes an IPC error that names it.
 */
import { randomUUID } from 'node:crypto'
import { rename } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type {
  ExportFormat,
  ExportNovelInput,
  ExportOutcome,
  ExportPreview,
} from '../../../shared/novel/index.ts'
import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import {
  dialogLanguage,
  flushFolder,
  type LocalDatabase,
  runThread,
  storageTroubleOf,
  ThreadFailedError,
} from '../../runtime/index.ts'
import { applicationPorts } from '../../shell/index.ts'
import { TEXTS } from '../../texts/index.ts'
import {
  awaitChapterTexts,
  listChaptersWithUnfoldedJournal,
  requireChapterDocumentService,
} from '../documents/index.ts'
import { errorOf } from '../thread-failure.ts'
import type { ExportJob, ExportResult } from './export-job.ts'
import type { ExportAnswer } from './export-worker.ts'
import { sanitizeFileName } from './file-name.ts'
import { displayTitle } from './novel-document.ts'
import { type ExportedProject, readTxtExportPlan } from './read-novel.ts'
import { withUnfinishedFile } from './unfinished-files.ts'

/**
 * Five minutes; explain() words what happens after that.
 */
const EXPORT_TIMEOUT_MS = 300_000

const FILE_ENDINGS: Record<ExportFormat, string> = { txt: 'txt', markdown: 'md', docx: 'docx', epub: 'epub' }
/** How the file would begin. */
export async function previewExport(
  database: LocalDatabase,
  { projectId, format, options }: ExportNovelInput,
): Promise<ExportPreview> {
  await flushLaggingChapterProjections(database, projectId, options?.chapterIds)
  // Without a targetPath the job answers with a preview and writes nothing.
  const { preview } = await runExportWorker({ dbPath: database.databasePath, projectId, format, options })
  if (!preview) throw new Error('Export preview unavailable')
  return preview
}

/** Asks the author where to, and writes the novel there; a file that stood there stays until the new one is whole. */
export async function exportNovel(
  database: LocalDatabase,
  { projectId, format, options }: ExportNovelInput,
  windowId: string,
): Promise<ExportOutcome> {
  const chapterIds = options?.chapterIds
  // filePath stays null for each status but 'exported'.
  const outcome = (
    status: ExportOutcome['status'],
    chapterCount: number,
    filePath: string | null = null,
  ) => ({
    status,
    filePath,
    chapterCount,
    format,
  })
  await flushLaggingChapterProjections(database, projectId, chapterIds)
  // This count decides whether a dialog is worth showing. The thread counts again later, and after
  // a success its number is the one reported.
  const plan = database.read((db) => readTxtExportPlan(db, projectId, chapterIds))
  if (!plan) throw new AppIpcError('NOT_FOUND', IPC_ERROR_TOKENS.notFound)
  if (plan.chapterCount === 0) return outcome('empty', 0)
  const path = await promptSavePath(plan, format, windowId)
  if (!path) return outcome('canceled', plan.chapterCount)
  // What was typed while the dialog was open belongs to the file, too.
  await flushLaggingChapterProjections(database, projectId, chapterIds)
  // The file grows beside its place and gets there whole.
  const targetPath = join(dirname(path), `.${randomUUID()}.tmp`)
  const job = { dbPath: database.databasePath, projectId, format, options, targetPath }
  return withUnfinishedFile(database, targetPath, async () => {
    const { empty, chapterCount } = await runExportWorker(job)
    // The text may have gone while the dialog was open. The job has then created no file, and a
    // rename would fail.
    if (empty) return outcome('empty', 0)
    // Both paths lie in the same folder, since a rename cannot cross file systems. It also
    // replaces a file that has the chosen name.
    await rename(targetPath, path)
    // The thread has synced the bytes of the file, but its new name is an entry of the folder,
    // which that sync need not cover.
    await flushFolder(dirname(path))
    return outcome('exported', chapterCount, path)
  }).catch(sayWhatTheDiskRefuses)
}

/**
 * Errors that are no storage trouble go on unchanged, among them the reworded ones from explain().
 */
function sayWhatTheDiskRefuses(error: unknown): never {
  const storage = storageTroubleOf(error)
  throw storage ? new AppIpcError('UNKNOWN', IPC_ERROR_TOKENS.server, { storage }) : error
}

async function promptSavePath(
  novel: ExportedProject,
  format: ExportFormat,
  windowId: string,
): Promise<string | undefined> {
  const { application } = applicationPorts
  // With no application there is nobody to ask, and exportNovel reports this as 'canceled'.
  if (!application) return undefined
  const extension = FILE_ENDINGS[format]
  // A title like "???" leaves nothing after sanitizing; the name is then what displayTitle gives a
  // novel without a title.
  const suggestedName = `${sanitizeFileName(displayTitle(novel)) || displayTitle({ ...novel, title: '' })}.${extension}`
  const dialogTitle = TEXTS[dialogLanguage(application.locale)].exportTitle
  return application.chooseSavePath({ title: dialogTitle, suggestedName, extension }, windowId)
}

/** Stores what the journal and the cloud hold beyond the chapters' rows, which is all that the thread can read. */
export async function flushLaggingChapterProjections(
  database: LocalDatabase,
  projectId: string,
  chapterIds: readonly string[] = [],
): Promise<void> {
  const all = 'SELECT id FROM chapters WHERE project_id = ? AND deleted_at IS NULL'
  const read = () => database.read((db) => db.prepare(all).pluck().all(projectId) as string[])
  // No chosen ids means the whole novel, so its chapters that are not deleted are looked up first.
  await awaitChapterTexts(database, chapterIds.length > 0 ? chapterIds : read())
  const documents = requireChapterDocumentService()
  const lagging = database.read((db) => listChaptersWithUnfoldedJournal(db, projectId, chapterIds))
  for (const chapterId of lagging) await documents.storeLiveBody(chapterId)
}

/**
 * Brings three kinds of failure to one rejection: no thread was started, the job answered with an
 * error, or the thread ended without an answer.
 */
async function runExportWorker(job: ExportJob): Promise<ExportResult> {
  const thread = runThread<ExportAnswer>(
    {
      name: 'export',
      category: 'author_visible',
      activeWorkKind: 'export',
      entry: { file: join(import.meta.dirname, 'export-worker.js') },
      job: { ...job },
    },
    { timeoutMs: EXPORT_TIMEOUT_MS },
  )
  if (!thread) throw new Error('The app is shutting down; the export was not started.')
  try {
    const answer = await thread.answer
    if (answer.ok) return answer
    throw errorOf(answer)
  } catch (error) {
    // Errors that the job itself reported pass unchanged; only a failure of the thread is
    // reworded.
    throw error instanceof ThreadFailedError ? explain(error) : error
  } finally {
    // Only then it writes no more.
    await thread.ended
  }
}

/**
 * A crash that has an Error as its cause hands on that very Error, so that sayWhatTheDiskRefuses
 * can still examine it.
 */
function explain({ reason, exitCode, cause }: ThreadFailedError): Error {
  if (reason === 'timed_out') return new Error('Export timed out.')
  if (reason === 'crashed' && cause instanceof Error) return cause
  return new Error(`Export worker stopped unexpectedly (exit code ${exitCode}).`)
}
