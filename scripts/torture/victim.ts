// The main process of the program as far as chapters and conversations go: an account in a folder, and pages that ask over the
// process's own channel. It is there to be killed.

import { assistantSubsystem } from '../../main/assistant/index.ts'
import { answerRequest, type Page, setPushTargets } from '../../main/ipc/index.ts'
import { modelsSubsystem, sealKeysWith } from '../../main/models/index.ts'
import { requireChapterDocumentService, novelSubsystem } from '../../main/novel/index.ts'
import {
  accountRuntime,
  configureDataProfile,
  fillSlots,
  HANDLER_REGISTRARS,
  LocalDatabase,
  selectAccountDataPaths,
} from '../../main/runtime/index.ts'

/**
 * Serves both as the address of the asking page and as the origin given to answerRequest, so the
 * two agree.
 */
const ORIGIN = 'https://pages.invalid'
const AUTHOR = 'author'

/** What is asked of the victim. */
export type Question =
  | { id: number; ask: string; input?: unknown; windowId: string }
  | { id: number; prose: string; chapterId: string; inTransaction: boolean }
  | { id: number; checkpoint: string }
  | { id: number; read: string }

export type Answer =
  | { id: number; result: unknown }
  | { id: number; error: string; code?: string }
  | { push: string; payload: unknown; windowId: string }
  | { ready: true; isSound: boolean }

// The argument is the folder that Victim.start passes. The steps build on each other: profile,
// account, paths, then the database opened on those paths, which the handlers get below.
configureDataProfile(false, process.argv[2])
accountRuntime.select(AUTHOR)
const paths = selectAccountDataPaths(AUTHOR)
const database = new LocalDatabase(paths.databasePath, paths.deviceDatabasePath)
const slots = fillSlots([novelSubsystem, modelsSubsystem, assistantSubsystem])
slots.installChapterTombstoneClosure(database)
for (const register of HANDLER_REGISTRARS) slots[register](() => database)
// Not awaited, so the greeting can go out while the replay still runs. Without the catch, a failed
// replay would be an unhandled rejection and end the process.
slots.replayChapterSpool(database, paths).catch(() => {})
sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })
database.read((connection) =>
  slots.interruptNonTerminalRuns(connection, 'startup_reconciliation', Date.now()),
)

const say = (answer: Answer) => process.send?.(answer)
const pages = new Map<string, Page>()
// The list is made anew at each call, so windows that ask later are reached too.
setPushTargets(() => [...pages.values()])

/**
 * A window becomes a page with its first question and keeps that page, so pushes reach only
 * windows that have asked before. Pages last as long as the process, which is why onGone never
 * calls back.
 */
function pageOf(windowId: string): Page {
  let page = pages.get(windowId)
  if (!page) {
    const push = (channel: string, payload: unknown) => say({ push: channel, payload, windowId })
    page = { id: windowId, windowId, push, onGone: () => () => {} }
    pages.set(windowId, page)
  }
  return page
}

/**
 * The property that a question carries decides its way: 'ask' goes through the request handlers
 * like a page's call, the others go straight to the chapter service.
 */
async function answer(question: Question): Promise<unknown> {
  if ('ask' in question) {
    const { ask: channel, input, windowId } = question
    const args = [{ accountGeneration: accountRuntime.generation }, input]
    return await answerRequest({ channel, args, url: `${ORIGIN}/`, page: pageOf(windowId) }, ORIGIN)
  }
  const chapters = requireChapterDocumentService()
  if ('read' in question) return await chapters.getLiveBody(question.read)
  if ('checkpoint' in question) return await chapters.storeLiveBody(question.checkpoint)
  const edit = { mode: 'append' as const, text: question.prose }
  if (!question.inTransaction) return await chapters.applyProseEdit(question.chapterId, edit)
  // Here the edit is committed inside a write transaction that the caller opens, instead of one
  // left to the service.
  return await chapters.applyProseEditInTransaction(question.chapterId, edit, ({ commit }) =>
    database.writeTransaction((connection) => commit(connection)),
  )
}

// Questions don't wait for each other, so answers can leave in another order than they were asked;
// the id brings them together. A failure is sent as text and code.
process.on('message', (question: Question) => {
  const { id } = question
  answer(question).then(
    (result) => say({ id, result }),
    (error: Error & { code?: string }) => say({ id, error: error.message, code: error.code }),
  )
})
// Sent last, when the listener above is in place. No window has asked yet, so no push can come
// before it, and Victim.start can rely on the first message being this one.
say({ ready: true, isSound: database.getLocalDataStatus().ok })
