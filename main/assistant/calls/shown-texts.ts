import { type Connection, statement } from '../../runtime/index.ts'
import type { ToolInstance } from '../record/index.ts'

/**
 * How much of a document's text the model of a conversation has before its eyes. A passage may be changed when any of it
 * was shown, the whole replaced only when all of it was. Finding a document shows nothing.
 */
interface ShownText {
  revision: string
  /** Shown without a gap from the beginning, in UTF-16 code units; 0 when only a later passage was. */
  until: number
  /** The calls whose results it stands in. Once one of them is shortened or gone, the text is no longer shown. */
  calls: string[]
}

type Call = Pick<ToolInstance, 'id' | 'sessionId'>

export function readShownText(
  connection: Connection,
  sessionId: string,
  path: string,
): ShownText | undefined {
  const row = statement(
    connection,
    `SELECT revision, shown_until AS until, calls_json AS calls FROM agent_shown_texts
     WHERE session_id = ? AND path = ?`,
  ).get(sessionId, path) as (Omit<ShownText, 'calls'> & { calls: string }) | undefined
  return row && { ...row, calls: JSON.parse(row.calls) as string[] }
}

/** Notes a page that a call has shown. */
export function noteShownText(
  connection: Connection,
  call: Call,
  { path, revision, start, end }: { path: string; revision: string; start: number; end: number },
): void {
  const known = readShownText(connection, call.sessionId, path)
  const { until, calls } = known?.revision === revision ? known : { until: 0, calls: [] }
  const joins = start <= until
  store(connection, call, path, { revision, until: joins ? Math.max(until, end) : until, calls })
}

/** Notes what a call has made of a text: the model knows what it has written itself. */
export function carryShownText(
  connection: Connection,
  call: Call,
  path: string,
  { revision, until, calls }: ShownText,
): void {
  store(connection, call, path, { revision, until, calls })
}

export function forgetShownText(connection: Connection, sessionId: string, path: string): void {
  statement(connection, 'DELETE FROM agent_shown_texts WHERE session_id = ? AND path = ?').run(
    sessionId,
    path,
  )
}

/** Once a result is shortened or gone, the model no longer has before its eyes what stood in it. */
export function forgetTextsNotShown(
  connection: Connection,
  sessionId: string,
  shownCalls: { has(callId: string): boolean },
): void {
  const texts = connection
    .prepare('SELECT path, calls_json AS calls FROM agent_shown_texts WHERE session_id = ?')
    .all(sessionId) as { path: string; calls: string }[]
  for (const { path, calls } of texts)
    if (!(JSON.parse(calls) as string[]).every((id) => shownCalls.has(id)))
      forgetShownText(connection, sessionId, path)
}

function store(
  connection: Connection,
  { id, sessionId }: Call,
  path: string,
  { revision, until, calls }: ShownText,
): void {
  statement(
    connection,
    `INSERT INTO agent_shown_texts (session_id, path, revision, shown_until, calls_json) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET revision = excluded.revision, shown_until = excluded.shown_until,
       calls_json = excluded.calls_json`,
  ).run(sessionId, path, revision, until, JSON.stringify([...new Set([...calls, id])]))
}
