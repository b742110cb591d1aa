/*
 * Builds the state that an older program would have left and opens today's program on it. The
 * program is started once to set up its account, its database is replaced while it is shut, and
 * the next start has to bring the old schema up to date. The rows of a conversation are made
 * separately, with a placeholder for the model provider that is exchanged once a real one exists.
 */
import { rmSync, writeFileSync } from 'node:fs'
import Database from 'better-sqlite3'
import { databaseAt, insertRows, type Rows } from '../../main/runtime/migrations/database-at.ts'
import { Conversation } from '../conversation.ts'

/** Today's program with an account that an earlier one has left. */
export async function openEarlier(version: number, rows: Rows): Promise<Conversation> {
  const talk = new Conversation()
  await talk.begin()
  // The file must not be in use while it is replaced.
  await talk.program.quit()
  const file = talk.computer.databasePath
  // These two belong to the database that is being replaced. SQLite could otherwise try to apply
  // the old write-ahead log to the new file.
  for (const end of ['-wal', '-shm']) rmSync(file + end, { force: true })
  const earlier = databaseAt(version)
  insertRows(earlier, rows)
  writeFileSync(file, earlier.serialize())
  await talk.start()
  const providerId = await talk.program.ask(async (api, baseUrl) => {
    // Its guide to the assistant would open over the conversations.
    await api.updateAppPreferences({ aiQualityGuideCompleted: true })
    const provider = { type: 'custom', name: 'Scripted', apiKey: 'any', defaultModel: 'm' } as const
    return (await api.createModelProvider({ ...provider, baseUrl })).id
  }, talk.server.url)
  // The provider's id is known only now, so the rows are pointed at it directly in the file, past
  // the api. The reload makes the page read them afresh.
  const account = new Database(file)
  account.prepare('UPDATE ai_assistant_runs SET provider_id = ?').run(providerId)
  account.prepare('UPDATE ai_assistant_sessions SET model_provider_id = ?').run(providerId)
  account.close()
  await talk.page.reload()
  return talk
}

export interface Told {
  /** Of the answer; the author's own is there. */
  parts?: object[]
  /**
   * Position gives the sequence, counted from 1, so entries must be listed in the order in which
   * they happened.
   */
  journal?: [eventType: string, payload: object][]
  run?: object
}

/** A conversation in which the author has said one thing. */
export function conversation(
  id: string,
  { parts = [], journal = [['completed', {}]], run = {} }: Told,
  answer = '',
): Rows {
  // One id serves as session and run; the messages add " u" for the author's and " a" for the
  // answer. Ids must therefore differ between conversations in one account.
  const message = { session_id: id, run_id: id, status: 'completed' }
  const said = { text: 'Who is Mei?', provenance: { version: 1, origin: 'author' } }
  const part = { session_id: id, run_id: id }
  const author = { ...part, id: `${id} 1`, message_id: `${id} u`, ordinal: 1, kind: 'text' }
  return {
    ai_assistant_sessions: [{ id, scope_type: 'global', title: id, updated_at: Date.now() }],
    ai_assistant_runs: [
      { id, session_id: id, turn_sequence: 1, status: 'completed', provider_id: 'p', model_id: 'm', ...run },
    ],
    ai_assistant_messages: [
      { ...message, id: `${id} u`, sequence: 1, role: 'user', content_text: said.text },
      { ...message, id: `${id} a`, sequence: 2, role: 'assistant', content_text: answer },
    ],
    ai_assistant_message_parts: [
      { ...author, payload_json: JSON.stringify(said) },
      ...parts.map((other) => ({ ...part, id: `${id} 2`, message_id: `${id} a`, ordinal: 2, ...other })),
    ],
    ai_assistant_run_events: journal.map(([event_type, payload], index) => ({
      run_id: id,
      sequence: index + 1,
      event_type,
      payload_json: JSON.stringify(payload),
    })),
  }
}

/** Shows this conversation, whatever the page has shown before. */
export const show = ({ page }: Conversation, id: string) =>
  page.evaluate(`location.hash = '#/ai-assistant?session=${id}'`)
