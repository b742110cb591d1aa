/*
 * Runs one import job in a thread and posts its answer. A preview ends after splitting; a commit
 * also builds the documents, reports that it is ready, waits for a message and then writes the
 * novel. Errors become answers as well, so the other side has one kind of message to read at the
 * end.
 */
import { once } from 'node:events'
import { parentPort, workerData } from 'node:worker_threads'
import type { ImportedNovel, ImportPreviewChapter, ImportRefusal } from '../../../shared/novel/index.ts'
import { failureOf, type ThreadFailure } from '../thread-failure.ts'
import { ImportSplitRefusedError } from './refusal.ts'
import { previewOf, type SplitJob, splitManuscript } from './split-manuscript.ts'

export type ImportJob = SplitJob &
  ({ mode: 'preview' } | { mode: 'commit'; title: string; databasePath: string })

export type ImportAnswer =
  | { ok: true; chapters: ImportPreviewChapter[] }
  | { ok: true; novel: ImportedNovel }
  | { ok: false; reason: ImportRefusal }
  | ThreadFailure

/** Said by a thread that has everything it will write, and answered once no one else writes. */
const READY_TO_WRITE = 'ready to write'

async function run(job: ImportJob): Promise<ImportAnswer> {
  if (job.mode === 'preview') return { ok: true, chapters: splitManuscript(job).map(previewOf) }
  // Documents and stores take longer to load than a preview takes altogether.
  const [{ buildImportedChapter }, { writeFromThread }] = await Promise.all([
    import('./chapter-body.ts'),
    import('./write-from-thread.ts'),
  ])
  const chapters = splitManuscript(job).map(buildImportedChapter)
  // Comes after splitting and building, so a refused manuscript ends the job before it asks for
  // its turn to write.
  parentPort?.postMessage(READY_TO_WRITE)
  // Listens in the same turn in which it asked, so the reply cannot slip by. What the message says
  // doesn't matter.
  if (parentPort) await once(parentPort, 'message')
  return { ok: true, novel: writeFromThread(job.databasePath, { ...job, chapters }) }
}

/**
 * A refusal with a reason keeps it for the page; other errors go through failureOf.
 */
function failure(error: unknown): ImportAnswer {
  if (error instanceof ImportSplitRefusedError && error.reason) return { ok: false, reason: error.reason }
  return failureOf(error)
}

parentPort?.postMessage(await run(workerData as ImportJob).catch(failure))
