import { isTerminalRunStatus } from '../../../shared/assistant/index.ts'
import { findRun } from '../../assistant/record/index.ts'
import type { ParsedReferenceDocument } from '../../novel/manuscripts/index.ts'
import { type Connection, registerAccountCache, systemEnv } from '../../runtime/index.ts'

// The texts of books that authors bring to be read. They are here and nowhere else: no file and no table ever has one.

interface HeldText {
  /** The page that has brought it. Once its author has taken the book in, it outlives the page. */
  ownerId: string
  document: ParsedReferenceDocument
  bytes: number
  revisionId?: string
  /** The runs that read it now: it stays as long as there are any. Afterwards nobody has to choose the file at once. */
  readers: Set<string>
  freeSince: number
}

const MAX_BYTES = 256 * 1024 * 1024
/** How long a text stays that nobody reads. */
const MAX_AGE_MS = 12 * 60 * 60 * 1000

/** By the id under which the file was staged. */
const held = new Map<string, HeldText>()
registerAccountCache(() => held.clear())

function dropOld(): void {
  const now = systemEnv.now()
  for (const [stagingId, { readers, freeSince }] of held)
    if (readers.size === 0 && now - freeSince >= MAX_AGE_MS) held.delete(stagingId)
}

/** A computer that sleeps fires late, so whoever looks for a text drops the old ones as well. */
const dropOldLater = () => void setTimeout(dropOld, MAX_AGE_MS).unref()

/** False when memory has no room for it. */
export function retainImportMaterial(
  stagingId: string,
  ownerId: string,
  document: ParsedReferenceDocument,
): boolean {
  dropOld()
  // Two bytes for each unit of a text.
  const bytes = 2 * document.chapters.reduce((sum, { title, body }) => sum + title.length + body.length, 0)
  const heldBytes = [...held.values()].reduce((sum, text) => sum + text.bytes, 0)
  if (heldBytes + bytes > MAX_BYTES) return false
  held.set(stagingId, { ownerId, document, bytes, readers: new Set(), freeSince: systemEnv.now() })
  dropOldLater()
  return true
}

export function readImportMaterial(stagingId: string, ownerId: string): ParsedReferenceDocument | undefined {
  dropOld()
  const text = held.get(stagingId)
  return text?.ownerId === ownerId ? text.document : undefined
}

export function releaseImportMaterial(stagingId: string, ownerId: string): void {
  if (held.get(stagingId)?.ownerId === ownerId) held.delete(stagingId)
}

/** Call it once the commit is stored: from now on the text belongs to the revision. */
export function completeImportMaterial(stagingId: string, ownerId: string, revisionId: string): void {
  const text = held.get(stagingId)
  if (text?.ownerId !== ownerId) return
  text.revisionId = revisionId
  for (const [id, other] of held)
    if (id !== stagingId && other.revisionId === revisionId) {
      // It is the same text, so whoever was reading reads on here.
      other.readers.forEach((reader) => text.readers.add(reader))
      held.delete(id)
    }
}

/** The page is gone: what its author has not taken in goes with it. Without an owner everything goes. */
export function clearImportMaterials(ownerId?: string): void {
  if (ownerId === undefined) return held.clear()
  for (const [stagingId, text] of held)
    if (text.ownerId === ownerId && !text.revisionId) held.delete(stagingId)
}

/** Of books that were deleted. */
export function dropRevisionTexts(revisionIds: ReadonlySet<string>): void {
  for (const [stagingId, { revisionId }] of held)
    if (revisionId && revisionIds.has(revisionId)) held.delete(stagingId)
}

export const isTextHeld = (revisionId: string): boolean => readHeldText(revisionId) !== undefined

export function readHeldText(revisionId: string): ParsedReferenceDocument | undefined {
  dropOld()
  return findHeld(revisionId)?.document
}

const findHeld = (revisionId: string): HeldText | undefined =>
  [...held.values()].find((text) => text.revisionId === revisionId)

/** The text for a run that reads it; any number may. */
export function claimRunImportMaterial(
  connection: Connection,
  revisionId: string,
  runId: string,
): ParsedReferenceDocument | undefined {
  dropOld()
  if (!isAtWork(connection, runId)) return undefined
  const text = findHeld(revisionId)
  text?.readers.add(runId)
  return text?.document
}

function isAtWork(connection: Connection, runId: string): boolean {
  const run = findRun(connection, runId)
  return run !== undefined && !isTerminalRunStatus(run.status)
}

export function releaseRunImportMaterials(runId: string): void {
  for (const text of held.values()) {
    if (!text.readers.delete(runId)) continue
    text.freeSince = systemEnv.now()
    dropOldLater()
  }
}

/** One chapter, as long as the run can read the book. */
export const readRunImportChapter = (
  connection: Connection,
  { revisionId, ordinal, runId }: { revisionId: string; ordinal: number; runId: string },
): string | undefined => claimRunImportMaterial(connection, revisionId, runId)?.chapters[ordinal]?.body

export const hasRunImportMaterial = (connection: Connection, revisionId: string, runId: string): boolean =>
  claimRunImportMaterial(connection, revisionId, runId) !== undefined
