import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { AppIpcError } from '../../ipc/index.ts'
import {
  listFolder,
  type LocalDatabase,
  type LocalDataPaths,
  localDataPaths,
  logErrorMetadata,
} from '../../runtime/index.ts'

/**
 * Holds the texts that are made from the files. Whoever changes what a file is turned into takes the next number: each
 * text is then made anew when it is first wanted.
 */
const HIDDEN = '.text-3'

/** Pages make up the ids of conversations, and none may lead elsewhere. */
const PLAIN_ID = /^[\w-]{1,128}$/

/** The files of one conversation. The folder may not exist yet. */
export function getSessionAttachmentDir(sessionId: string, paths: LocalDataPaths = localDataPaths()): string {
  if (!PLAIN_ID.test(sessionId)) throw new AppIpcError('NOT_FOUND', 'Assistant session does not exist.')
  return join(paths.attachmentsPath, sessionId)
}

/** Whether the author has ever handed over a file there. */
export const hasAttachmentDir = (sessionId: string): boolean => existsSync(getSessionAttachmentDir(sessionId))

/** Where the text of a file lies, without an ending. */
export const textPlaceOf = (folder: string, file: string): string => join(folder, HIDDEN, file)

/**
 * Deletes the files of conversations that are gone, and what a crash has left of files that were never whole. Called
 * whenever conversations were deleted, and at each start.
 */
export async function removeStrayAttachments(
  database: LocalDatabase,
  paths: LocalDataPaths = localDataPaths(),
): Promise<void> {
  const folders = await listFolder(paths.attachmentsPath)
  if (folders.length === 0) return
  const known = new Set(
    database.read((db) => db.prepare('SELECT id FROM ai_assistant_sessions').pluck().all() as string[]),
  )
  for (const name of folders) {
    const folder = join(paths.attachmentsPath, name)
    if (!known.has(name)) await rm(folder, { recursive: true, force: true })
  }
}

/** For whoever has deleted conversations, and must not fail because a file can't go. */
export const forgetAttachments = (database: LocalDatabase): Promise<void> =>
  removeStrayAttachments(database).catch((error: unknown) =>
    logErrorMetadata('files of deleted conversations could not be removed', error),
  )
