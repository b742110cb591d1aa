import { z } from 'zod'
import { isRecord } from '../../../shared/json.ts'
import { type Connection, readSetting, SETTING_KEYS, writeSetting } from '../../runtime/index.ts'
import { novelPorts } from '../ports.ts'

// Deleting a novel for good takes a while: its conversations end first, and its files go last. What its author has agreed
// to is noted before anything goes, so that the next start finishes it.

const purge = z.object({
  projectId: z.string(),
  /** The novel as it lay in the trash: one that has come back since, or was deleted anew, is left alone. */
  deletedAt: z.number(),
  version: z.number(),
  keepsUnsentWords: z.boolean().optional(),
  /** Those that end for it; with them go the ones that they started. They come back if the novel does. */
  conversations: z.array(z.string()).optional(),
  /** Once its rows are gone: the addresses of the pictures that nothing shows any more. */
  pictures: z.array(z.string()).optional(),
})
export type UnfinishedPurge = z.infer<typeof purge>

export const listUnfinishedPurges = (connection: Connection): UnfinishedPurge[] =>
  listNotes(connection).flatMap((note) => purge.safeParse(note).data ?? [])

/** Left by a newer program, or damaged. They stay for whoever can read them. */
export const countUnreadablePurges = (connection: Connection): number =>
  listNotes(connection).length - listUnfinishedPurges(connection).length

function listNotes(connection: Connection): unknown[] {
  const stored = readSetting(connection, SETTING_KEYS.unfinishedPurges) ?? []
  return Array.isArray(stored) ? stored : [stored]
}

/** Ended and not gone: nobody else may delete them. */
export const listConversationsOfPurges = (connection: Connection): Set<string> =>
  new Set(listUnfinishedPurges(connection).flatMap(({ conversations }) => conversations ?? []))

/** Takes the place of what was noted of the same novel. */
export function notePurge(connection: Connection, noted: UnfinishedPurge): void {
  store(connection, [...others(connection, noted.projectId), noted])
}

export function forgetPurge(connection: Connection, projectId: string): void {
  store(connection, others(connection, projectId))
}

/** The novel has come back or changed: what was ended for its deletion goes on. */
export function callOffPurge(connection: Connection, projectId: string): void {
  novelPorts.reviveSessionTrees(connection, conversationsNoted(connection, projectId))
  forgetPurge(connection, projectId)
}

export const conversationsNoted = (connection: Connection, projectId: string): string[] =>
  listUnfinishedPurges(connection).find((noted) => noted.projectId === projectId)?.conversations ?? []

const others = (connection: Connection, projectId: string): unknown[] =>
  listNotes(connection).filter((note) => !isRecord(note) || note.projectId !== projectId)

const store = (connection: Connection, purges: readonly unknown[]): void =>
  writeSetting(connection, SETTING_KEYS.unfinishedPurges, purges)
