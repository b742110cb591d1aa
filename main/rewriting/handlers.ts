/*
 * Answers a page that wants a passage rewritten and streams the result back to it. The input is
 * checked, a stream is opened under the session id, and the reply carries just that id; the text
 * follows as pushed events. A cancel names the same id, and once the stream's signal is aborted
 * nothing more is pushed.
 */
import { z } from 'zod'
import {
  REWRITE_OPERATIONS,
  REWRITE_PRIVACY,
  type RewriteRequest,
  type RewriteStreamEvent,
  VARIATION_HINTS,
} from '../../shared/rewriting/index.ts'
import { answer, AppIpcError } from '../ipc/index.ts'
import { cancelGenerationStream, startGenerationStream } from '../models/index.ts'
import { logActivity } from '../novel/index.ts'
import { type DatabaseAccessor, type LocalDatabase, warnErrorMetadata } from '../runtime/index.ts'
import { type VersionNews, writeVersion } from './write-version.ts'

const id = z.string().min(1).max(200)
/** An author may select a whole chapter. */
const text = z.string().max(500_000)

const rewriteInput = z.object({
  sessionId: id,
  projectId: id,
  chapterId: id,
  selectedText: text.regex(/\S/),
  beforeContext: text,
  afterContext: text,
  operation: z.enum(REWRITE_OPERATIONS),
  userInstruction: text,
  variationHint: z.enum(VARIATION_HINTS).optional(),
  privacy: z.partialRecord(z.enum(REWRITE_PRIVACY), z.boolean()).optional(),
  model: z.object({ providerId: id, modelId: z.string().max(500) }).optional(),
})

/** The shelf counts how often a model has written for the author. */
const noteRewrite = (
  database: LocalDatabase,
  { projectId, selectedText }: RewriteRequest,
): Promise<unknown> =>
  database
    .writeTransaction((db) =>
      logActivity(db, {
        projectId,
        activityType: 'ai_generation',
        title: 'AI-assisted rewrite',
        detail: `Selected text length: ${selectedText.length}`,
      }),
    )
    .catch((error: unknown) => warnErrorMetadata('[rewriting] A rewrite could not be counted', error))

export function registerRewriteHandlers(getDatabase: DatabaseAccessor): void {
  answer('agentRewriteSelection', rewriteInput, (request, { page }) => {
    const { sessionId } = request
    const stream = startGenerationStream(sessionId, page)
    // Thrown before any writing starts, so the page gets this as its answer and no events follow.
    if (!stream) throw new AppIpcError('CONFLICT', 'The app is shutting down.')
    const tell = (news: VersionNews) => {
      const event: RewriteStreamEvent = { sessionId, ...news }
      if (!stream.signal.aborted) page.push('agentRewriteStream', event)
    }
    // Not awaited, so that the page has its session id while the model is still writing. A rewrite
    // is counted only if it was written and not aborted, and the stream is finished whichever way
    // the promise settles.
    void writeVersion(getDatabase, request, { signal: stream.signal, tell })
      .then((isWritten) => isWritten && !stream.signal.aborted && noteRewrite(getDatabase(), request))
      .finally(stream.finish)
    return { sessionId }
  })
  answer('agentRewriteSelectionCancel', z.object({ sessionId: id }), ({ sessionId }) => ({
    cancelled: cancelGenerationStream(sessionId),
  }))
}
