/*
 * Lets a conversation's files be listed, saved and deleted over IPC: each request has a zod schema
 * and is handed on to the function that does the work.
 */
import { z } from 'zod'
import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { deleteSessionAttachment, listSessionAttachments, saveSessionAttachment } from './attachments.ts'

const filled = z.string().min(1)
const inSession = z.object({ sessionId: filled })

/**
 * The database is fetched anew for each request, not once when the handlers are registered.
 */
export function registerSessionAttachmentHandlers(getDatabase: DatabaseAccessor): void {
  answer('sessionAttachmentList', inSession, ({ sessionId }) =>
    listSessionAttachments(getDatabase(), sessionId),
  )
  answer(
    'sessionAttachmentSave',
    inSession.extend({ name: filled, bytes: z.instanceof(Uint8Array) }),
    (file) => saveSessionAttachment(getDatabase(), file),
  )
  answer(
    'sessionAttachmentDelete',
    inSession.extend({ filename: filled }),
    async ({ sessionId, filename }) => {
      await deleteSessionAttachment(getDatabase(), sessionId, filename)
      return { success: true as const }
    },
  )
}
