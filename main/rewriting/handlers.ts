import { z } from 'zod'
import { REWRITE_OPERATIONS, type RewriteStreamEvent, VARIATION_HINTS } from '../../shared/rewriting/index.ts'
import { answer, AppIpcError } from '../ipc/index.ts'
import { cancelGenerationStream, startGenerationStream } from '../models/index.ts'
import type { DatabaseAccessor } from '../runtime/index.ts'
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
  model: z.object({ providerId: id, modelId: z.string().max(500) }).optional(),
})

export function registerRewriteHandlers(getDatabase: DatabaseAccessor): void {
  answer('agentRewriteSelection', rewriteInput, (request, { page }) => {
    const { sessionId } = request
    const stream = startGenerationStream(sessionId, page)
    if (!stream) throw new AppIpcError('CONFLICT', 'The app is shutting down.')
    const tell = (news: VersionNews) => {
      const event: RewriteStreamEvent = { sessionId, ...news }
      if (!stream.signal.aborted) page.push('agentRewriteStream', event)
    }
    void writeVersion(getDatabase, request, { signal: stream.signal, tell }).finally(stream.finish)
    return { sessionId }
  })
  answer('agentRewriteSelectionCancel', z.object({ sessionId: id }), ({ sessionId }) => ({
    cancelled: cancelGenerationStream(sessionId),
  }))
}
