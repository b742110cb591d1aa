import type { Connection } from '../../runtime/index.ts'
import { heldValues } from '../material/index.ts'

// A page has several addresses: the one that was asked for, the one it was found at, and what people make of them.

/** Without what changes nothing about the page. */
function plainAddress(address: string): string {
  const url = URL.parse(address)
  if (!url) return address
  // Some sites tell their pages apart behind the "#".
  const route = /^#!?\//.test(url.hash) ? url.hash : ''
  return `${url.host.replace(/^www\./, '')}${url.pathname.replace(/\/$/, '')}${url.search}${route}`
}

export const isSameAddress = (one: string, other: string): boolean =>
  plainAddress(one) === plainAddress(other)

/** Where a book was read on the web so far. */
export const visitedAddresses = (connection: Connection, taskId: string): string[] =>
  connection
    .prepare(
      `SELECT original_url FROM deconstruction_acquisitions WHERE task_id = @taskId
       UNION SELECT original_url FROM deconstruction_acquired_chapters WHERE task_id = @taskId
       UNION SELECT actual_url FROM deconstruction_acquired_chapters WHERE task_id = @taskId AND actual_url IS NOT NULL`,
    )
    .pluck()
    .all({ taskId }) as string[]

/** Those that the author has written into the message of a run, without what ends the sentence. */
export function addressesIn(connection: Connection, runId: string): string[] {
  const message = connection
    .prepare(
      `SELECT m.id, m.session_id AS sessionId, m.content_text AS stored
       FROM ai_assistant_messages m JOIN ai_assistant_runs r ON r.user_message_id = m.id WHERE r.id = ?`,
    )
    .get(runId) as { id: string; sessionId: string; stored: string } | undefined
  // Of a long one only a notice is stored.
  const words = message && (heldValues(message.sessionId)?.get(message.id)?.text ?? message.stored)
  return words?.match(/https?:\/\/[^\s<>"'()，。；！？、（）《》「」“”]+(?<![.,;:!?])/gi) ?? []
}
