import { create } from 'zustand'
import { type AttachmentRefusal, MAX_ATTACHMENT_BYTES } from '../../../../shared/assistant/index.ts'
import { type MessageKey, quillVane } from '../../../shell/index.ts'

/** A file that the author has just handed over. Once it is kept, the conversation lists it. */
export interface DraftFile {
  key: string
  name: string
  /** Why nothing was kept of it; until then it is being read. */
  refusalKey?: MessageKey
}

/** By conversation. A book goes on being read while another conversation is shown. */
export const useDraftFiles = create<Readonly<Record<string, readonly DraftFile[]>>>(() => ({}))

const change = (sessionId: string, next: (files: readonly DraftFile[]) => readonly DraftFile[]) =>
  useDraftFiles.setState((all) => ({ [sessionId]: next(all[sessionId] ?? []) }))

export const dismissDraftFile = (sessionId: string, key: string) =>
  change(sessionId, (files) => files.filter((file) => file.key !== key))

/** The author has gone on, and knows why these weren't kept. */
export const dismissRefusedFiles = (sessionId: string) =>
  change(sessionId, (files) => files.filter(({ refusalKey }) => !refusalKey))

/** One after the other; each that can't be read stays here with the reason, until the author goes on. */
export async function saveFiles(
  sessionId: string,
  files: readonly File[],
  {
    persistDraft,
    onSaved,
    onBooks,
  }: {
    persistDraft: () => Promise<void>
    onSaved: () => Promise<void>
    /** The conversation takes a book apart, so nothing of these is kept. */
    onBooks: (files: readonly File[]) => void
  },
): Promise<void> {
  const drafts = files.map((file) => ({ key: crypto.randomUUID(), name: file.name, file }))
  change(sessionId, (earlier) => [...earlier, ...drafts.map(({ key, name }) => ({ key, name }))])
  for (const { key, file } of drafts) {
    const refusalKey = await saveFile(sessionId, file, persistDraft).catch(
      (): MessageKey => 'ai.assistant.attachments.failed',
    )
    if (refusalKey === 'book') {
      for (const draft of drafts) dismissDraftFile(sessionId, draft.key)
      return onBooks(files)
    }
    if (refusalKey) {
      change(sessionId, (all) => all.map((one) => (one.key === key ? { ...one, refusalKey } : one)))
      continue
    }
    await onSaved()
    dismissDraftFile(sessionId, key)
  }
}

async function saveFile(
  sessionId: string,
  file: File,
  persistDraft: () => Promise<void>,
): Promise<MessageKey | 'book' | undefined> {
  // Films and music would travel far to be refused.
  if (/^(?:video|audio)\//.test(file.type)) return REFUSALS.unsupported
  if (file.size > MAX_ATTACHMENT_BYTES) return REFUSALS.too_large
  // A folder looks like a file until somebody reads it; on some systems like an empty one.
  const start = file.size > 0 ? file.slice(0, 1) : file
  if (!(await start.arrayBuffer().catch(() => undefined))) return REFUSALS.unsupported
  await persistDraft()
  const saved = await quillVane.attachments.save({ sessionId, name: file.name, bytes: file })
  if (saved.status === 'saved') return undefined
  return saved.status === 'unreadable' ? REFUSALS[saved.reason] : 'book'
}

const REFUSALS: Record<AttachmentRefusal, MessageKey> = {
  unsupported: 'ai.assistant.attachments.unsupported',
  locked: 'ai.assistant.attachments.locked',
  damaged: 'ai.assistant.attachments.damaged',
  too_large: 'ai.assistant.attachments.tooLarge',
  too_long: 'ai.assistant.books.tooLong',
  empty: 'ai.assistant.attachments.empty',
}
