import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type {
  ImportCommitInput,
  ImportedNovel,
  ImportPreview,
  ImportPreviewInput,
  ManuscriptSource,
} from '../../../shared/novel/index.ts'
import type { Page } from '../../ipc/index.ts'
import { type LocalDatabase, runThread, ThreadFailedError, type ThreadRun } from '../../runtime/index.ts'
import { signalChapterYjsPush } from '../documents/index.ts'
import { errorOf } from '../thread-failure.ts'
import type { ImportAnswer, ImportJob } from './import-worker.ts'
import { IMPORT_TIMEOUT_MS } from './limits.ts'
import { ImportSplitRefusedError, refuseManuscript } from './refusal.ts'

/** A manuscript crosses from the page once, and stays here while its author looks for the best division. */
interface HeldManuscript {
  id: string
  source: ManuscriptSource
  preview?: ThreadRun<ImportAnswer>
  forget(): void
}

/** At most one for each page. */
const held = new Map<string, HeldManuscript>()

/** Says how a manuscript divides into chapters. A newer preview of the same page ends this one. */
export async function previewImport(page: Page, input: ImportPreviewInput): Promise<ImportPreview> {
  const manuscript = 'source' in input ? hold(page, input.source) : requireHeld(page, input.sourceId)
  manuscript.preview?.stop()
  const { language, patternSource } = input
  const { source } = manuscript
  const thread = start({ mode: 'preview', source, language, patternSource })
  manuscript.preview = thread
  const answer = await answerOf(thread, input)
  return 'chapters' in answer
    ? { sourceId: manuscript.id, chapters: answer.chapters }
    : refuseManuscript('damaged')
}

/** Makes the manuscript a novel, as its author has seen it in the preview. */
export async function commitImport(
  page: Page,
  database: LocalDatabase,
  input: ImportCommitInput,
): Promise<ImportedNovel> {
  const manuscript = 'source' in input ? hold(page, input.source) : requireHeld(page, input.sourceId)
  manuscript.preview?.stop()
  const { language, patternSource, chapterEdits, title } = input
  const { databasePath } = database
  const { source } = manuscript
  let beginWriting = () => {}
  const isReady = new Promise<void>((resolve) => (beginWriting = resolve))
  const job: ImportJob = {
    mode: 'commit',
    source,
    language,
    patternSource,
    chapterEdits,
    title,
    databasePath,
  }
  const thread = start(job, beginWriting)
  const answer = answerOf(thread, input)
  // Nobody waits for it any more once the queue has refused the write.
  answer.catch(() => {})
  await Promise.race([isReady, answer])
  try {
    const written = await database.enqueueWrite(() => {
      thread.tell('write')
      return answer
    })
    if (!('novel' in written)) return refuseManuscript('damaged')
    manuscript.forget()
    signalChapterYjsPush()
    return written.novel
  } finally {
    // It may still wait for its turn when the queue has closed.
    thread.stop()
    await thread.ended
  }
}

function hold(page: Page, source: ManuscriptSource): HeldManuscript {
  held.get(page.id)?.forget()
  const manuscript: HeldManuscript = {
    id: randomUUID(),
    source,
    forget() {
      stopListening()
      manuscript.preview?.stop()
      if (held.get(page.id) === manuscript) held.delete(page.id)
    },
  }
  const stopListening = page.onGone(() => manuscript.forget())
  held.set(page.id, manuscript)
  return manuscript
}

function requireHeld(page: Page, sourceId: string): HeldManuscript {
  const manuscript = held.get(page.id)
  return manuscript?.id === sourceId ? manuscript : refuseManuscript('outdated_preview')
}

function start(job: ImportJob, beginWriting?: () => void): ThreadRun<ImportAnswer> {
  const thread = runThread<ImportAnswer>(
    {
      name: 'import-split',
      category: 'internal',
      activeWorkKind: null,
      entry: { file: join(import.meta.dirname, 'import-worker.js') },
      job: { ...job },
    },
    { timeoutMs: IMPORT_TIMEOUT_MS, ...(beginWriting && { hear: beginWriting }) },
  )
  if (!thread) throw new ImportSplitRefusedError()
  return thread
}

async function answerOf(
  thread: ThreadRun<ImportAnswer>,
  { patternSource }: ImportPreviewInput,
): Promise<ImportAnswer & { ok: true }> {
  const answer = await thread.answer.catch((error: unknown) => {
    if (!(error instanceof ThreadFailedError)) throw error
    if (error.reason === 'stopped') return refuseManuscript('outdated_preview')
    // Whatever else went wrong is ours, and no smaller manuscript would help.
    if (error.reason === 'crashed' && !isOutOfMemory(error.cause)) throw error
    // A pattern can take for ever on a text that the usual one divides in a blink.
    return refuseManuscript(error.reason === 'timed_out' && patternSource ? 'pattern' : 'too_large')
  })
  if (answer.ok) return answer
  if ('reason' in answer) return refuseManuscript(answer.reason)
  throw errorOf(answer)
}

const isOutOfMemory = (error: unknown) =>
  error instanceof Error && 'code' in error && error.code === 'ERR_WORKER_OUT_OF_MEMORY'
