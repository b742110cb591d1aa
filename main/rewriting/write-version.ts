import type { RewriteRequest, RewriteStreamEvent } from '../../shared/rewriting/index.ts'
import { sanitizeError } from '../ipc/index.ts'
import {
  modelFailureForPages,
  requireUsableCredential,
  resolveWorkloadCredential,
  streamNovelText,
  withoutThoughts,
} from '../models/index.ts'
import { accessToWords, fetchTextsBefore } from '../novel/index.ts'
import type { Connection, DatabaseAccessor } from '../runtime/index.ts'
import { buildRewritePrompts } from './rewrite-prompts.ts'

type WithoutSession<Event> = Event extends unknown ? Omit<Event, 'sessionId'> : never
export type VersionNews = WithoutSession<RewriteStreamEvent>

/** Has a passage written anew, and answers whether it was. Whatever goes wrong is told as the last piece of news. */
export async function writeVersion(
  getDatabase: DatabaseAccessor,
  request: RewriteRequest,
  { signal, tell }: { signal: AbortSignal; tell: (news: VersionNews) => void },
): Promise<boolean> {
  try {
    // Nearby chapters are read, too.
    await fetchTextsBefore(getDatabase(), request)
    const { credential, ...prompts } = await accessToWords(getDatabase).read((db) => prepare(db, request))
    const { provider, modelId } = credential
    tell({ type: 'context', model: { providerId: provider.id, modelId, providerName: provider.name } })
    const answer = await streamNovelText({
      credential,
      ...prompts,
      abortController: { signal },
      gatewayContext: { operationId: request.sessionId },
      onDelta: (delta) => tell({ type: 'delta', delta }),
    })
    // Blank lines stand behind thoughts. Blanks before the first word are its paragraph's indent.
    tell({ type: 'done', finalText: withoutThoughts(answer).replace(/^\s*\n/, '') })
    return true
  } catch (error) {
    tell({ type: 'error', failure: sanitizeError(modelFailureForPages(error)) })
    return false
  }
}

function prepare(connection: Connection, request: RewriteRequest) {
  const credential = requireUsableCredential(
    resolveWorkloadCredential(connection, 'daily_driver', request.model),
  )
  return { credential, ...buildRewritePrompts(connection, request, credential) }
}
