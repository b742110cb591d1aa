import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import {
  type AttachmentRefusal,
  MAX_ATTACHMENT_BYTES,
  type SavedAttachment,
  type SessionAttachment,
} from '../../../shared/assistant/index.ts'
import { isLanguage, type Language } from '../../../shared/text/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import type { PlainTextAnswer } from '../../novel/manuscripts/index.ts'
import { type Connection, listFolder, type LocalDatabase, writeDurableFile } from '../../runtime/index.ts'
import { authorSessionClause } from '../record/index.ts'
import { getSessionAttachmentDir, textPlaceOf } from './folder.ts'
import { readStoredName, storedNameOf } from './names.ts'
import { makePlainText, type PlainTextMaker } from './text-thread.ts'

export class ResearchAttachmentRequired extends Error {
  override name = 'ResearchAttachmentRequired'
}

/** Only the author's own conversations have files. */
const isAuthorSession = (connection: Connection, sessionId: string): boolean =>
  connection
    .prepare(`SELECT 1 FROM ai_assistant_sessions s WHERE s.id = ? AND ${authorSessionClause('s')}`)
    .get(sessionId) !== undefined

/** What a conversation researches stays in memory, and must not become one of its files. */
export function assertOrdinaryAttachmentWrite(connection: Connection, sessionId: string): void {
  const isResearch = connection
    .prepare(
      `SELECT 1 FROM ai_assistant_sessions s WHERE s.id = ? AND (s.active_command = 'deconstruct' OR EXISTS (
         SELECT 1 FROM ai_assistant_runs r WHERE r.session_id = s.id AND r.status IN ('running', 'waiting_user')
           AND json_extract(r.turn_context_json, '$.ephemeralResearchInput') = 1))`,
    )
    .get(sessionId)
  if (isResearch) throw new ResearchAttachmentRequired()
}

/**
 * Keeps a file that the assistant can read. Its text is made first: a file is listed only once it can be read, and it is
 * there whole or not at all.
 */
export async function saveSessionAttachment(
  database: LocalDatabase,
  { sessionId, name, bytes }: { sessionId: string; name: string; bytes: Uint8Array },
  makeText: PlainTextMaker = makePlainText,
): Promise<SavedAttachment> {
  const assertWritable = () =>
    database.read((db) => {
      if (!isAuthorSession(db, sessionId))
        throw new AppIpcError('NOT_FOUND', 'Assistant session does not exist.')
      assertOrdinaryAttachmentWrite(db, sessionId)
      return readLanguage(db, sessionId)
    })
  try {
    const language = assertWritable()
    if (bytes.length > MAX_ATTACHMENT_BYTES) return { status: 'unreadable', reason: 'too_large' }
    const folder = getSessionAttachmentDir(sessionId)
    const file = storedNameOf(name)
    const made = await makeText({ name: file, source: bytes, place: textPlaceOf(folder, file), language })
    if (!made.ok) return { status: 'unreadable', reason: refusalOf(made) }
    assertWritable()
    await writeDurableFile(join(folder, file), bytes)
    const item = await describe(folder, file)
    return { status: 'saved', items: item ? [{ ...item, name, isNew: true }] : [] }
  } catch (error) {
    if (error instanceof ResearchAttachmentRequired) return { status: 'research_required' }
    throw error
  }
}

/** What the files of a novel's conversation are most likely written in. */
export function readLanguage(connection: Connection, sessionId: string): Language {
  const language = connection
    .prepare(
      'SELECT p.language FROM ai_assistant_sessions s JOIN projects p ON p.id = s.project_id WHERE s.id = ?',
    )
    .pluck()
    .get(sessionId)
  return isLanguage(language) ? language : 'zh-CN'
}

const REASONS: Partial<Record<string, AttachmentRefusal>> = {
  unsupported_format: 'unsupported',
  encrypted_document: 'locked',
  document_too_large: 'too_long',
  timed_out: 'too_long',
  empty_document: 'empty',
  unsafe_archive: 'damaged',
  invalid_document: 'damaged',
}

/** Only what is wrong with the file is the author's to know; anything else is a fault. */
export function refusalOf(answer: PlainTextAnswer & { ok: false }): AttachmentRefusal {
  const reason = 'code' in answer ? REASONS[answer.code] : undefined
  if (!reason) throw new Error('error' in answer ? answer.error : answer.code)
  return reason
}

/**
 * Oldest first; nothing for whatever is no conversation of the author's. New are those of which no message has told the model
 * yet or, while the author's last one is being answered, those that came with it. Of a message that is taken back they are new
 * again.
 */
export async function listSessionAttachments(
  database: LocalDatabase,
  sessionId: string,
  { isAnswering = false, replaceMessageId = '' } = {},
): Promise<SessionAttachment[]> {
  if (!database.read((db) => isAuthorSession(db, sessionId))) return []
  const folder = getSessionAttachmentDir(sessionId)
  const names = (await listFolder(folder)).filter((name) => !name.startsWith('.'))
  const files = await Promise.all(names.map((name) => describe(folder, name)))
  if (!files.length) return []
  const which = { sessionId, replaceMessageId, later: isAnswering ? 1 : 0 }
  const told = database.read((db) => readToldContexts(db, which))
  return files
    .flatMap((file) => (file ? { ...file, isNew: !told.some((context) => context.includes(file.path)) } : []))
    .sort((one, other) => one.modifiedMs - other.modifiedMs || (one.path < other.path ? -1 : 1))
}

/** What the author's messages brought along, without the last but so many, or only before one that is taken back. */
const readToldContexts = (
  connection: Connection,
  which: { sessionId: string; replaceMessageId: string; later: number },
): string[] =>
  connection
    .prepare(
      `SELECT coalesce(json_extract(p.payload_json, '$.referenceContext'), '')
       FROM ai_assistant_messages m JOIN ai_assistant_message_parts p ON p.id = m.id
       WHERE m.session_id = @sessionId AND m.role = 'user'
         AND m.sequence < coalesce((SELECT sequence FROM ai_assistant_messages WHERE id = @replaceMessageId), 1e18)
       ORDER BY m.sequence DESC LIMIT -1 OFFSET @later`,
    )
    .pluck()
    .all(which) as string[]

/** Null when it is no file, or has just gone. */
async function describe(folder: string, file: string): Promise<Omit<SessionAttachment, 'isNew'> | null> {
  const entry = await stat(join(folder, file)).catch(() => undefined)
  if (!entry?.isFile()) return null
  return {
    ...readStoredName(file),
    size: entry.size,
    path: file,
    modifiedMs: Math.round(entry.mtimeMs),
  }
}

export async function deleteSessionAttachment(
  database: LocalDatabase,
  sessionId: string,
  filename: string,
): Promise<void> {
  const files = await listSessionAttachments(database, sessionId)
  if (!files.some(({ path }) => path === filename)) return
  const folder = getSessionAttachmentDir(sessionId)
  await rm(join(folder, filename), { force: true })
  const place = textPlaceOf(folder, filename)
  for (const ending of ['json', 'txt']) await rm(`${place}.${ending}`, { force: true })
}
