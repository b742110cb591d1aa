/*
 * Keeps the pitch brief of a conversation in the pitch_briefs table, one JSON record of sections
 * per conversation. Reads go through one SELECT and are repaired on the way in, so the rest of the
 * code can count on a full set of sections with versions of at least 0. Writes carry the version
 * that their writer has read and are checked against the stored one in a transaction. Once a novel
 * takes the brief over, its consumed project id is set: edits are refused from then on, and
 * deleting the conversation detaches the brief instead of removing it.
 */
import { z } from 'zod'
import {
  PITCH_BRIEF_SECTION_KEYS,
  PITCH_BRIEF_SECTION_MAX_CHARS,
  type PitchBriefView,
  type PitchSectionKey,
} from '../../../../shared/assistant/pitch-brief.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { type Connection, type Env, runInTransaction, systemEnv } from '../../../runtime/index.ts'

/**
 * What takes shape in a conversation before there is a novel: five texts, each with a version of its own, so that nobody
 * overwrites what was written meanwhile. The novel that is made of them keeps them as an archive.
 */
interface PitchBrief {
  id: string
  /** Null once its conversation was deleted. */
  sessionId: string | null
  sections: PitchSections
  /**
   * Both are null until consumeIntoProject fills them together. The project id alone decides
   * whether the brief counts as consumed.
   */
  consume: { consumedProjectId: string | null; consumedSnapshotJson: string | null }
  createdAt: number
  updatedAt: number
}

type PitchActor = 'agent' | 'author'
export type PitchSections = Record<PitchSectionKey, PitchSection>

interface PitchSection {
  content: string
  /**
   * Starts at 0 for a section that was never written and grows by one with each applied write.
   */
  version: number
  updatedBy: PitchActor | null
  updatedAt: string | null
}

/**
 * Each field falls back by itself, so a damaged version or date doesn't cost the author the
 * content stored beside it.
 */
const storedSection = z.object({
  content: z.string().catch(''),
  version: z.int().catch(0),
  updatedBy: z.enum(['agent', 'author']).nullable().catch(null),
  updatedAt: z.string().nullable().catch(null),
})
/**
 * One object stands for several sections at once, so a section is replaced whole and not changed
 * in place.
 */
const EMPTY: PitchSection = { content: '', version: 0, updatedBy: null, updatedAt: null }

/**
 * Goes by the known keys and not by what is stored: a missing section is filled in, and a stored
 * key that isn't among them is dropped.
 */
const inOrder = <Value>(of: (key: PitchSectionKey) => Value): Record<PitchSectionKey, Value> =>
  Object.fromEntries(PITCH_BRIEF_SECTION_KEYS.map((key) => [key, of(key)])) as Record<PitchSectionKey, Value>

/** Whatever can't be read is an empty section, which can be written again. */
function readSections(json: string): PitchSections {
  const stored = parsedRecord(json)
  return inOrder((key) => {
    // Parsing fails as a whole only when the entry is no object, as when the key is missing; then
    // the empty section steps in.
    const section = storedSection.safeParse(stored[key]).data ?? EMPTY
    return { ...section, version: Math.max(0, section.version) }
  })
}

const SELECT_BRIEF = `
  SELECT id, session_id AS sessionId, sections_json AS sectionsJson, consumed_project_id AS consumedProjectId,
    consumed_snapshot_json AS consumedSnapshotJson, created_at AS createdAt, updated_at AS updatedAt
  FROM pitch_briefs`

interface BriefRow extends Pick<PitchBrief, 'id' | 'sessionId' | 'createdAt' | 'updatedAt'> {
  sectionsJson: string
  consumedProjectId: string | null
  consumedSnapshotJson: string | null
}

const toBrief = ({
  sectionsJson,
  consumedProjectId,
  consumedSnapshotJson,
  ...row
}: BriefRow): PitchBrief => ({
  ...row,
  sections: readSections(sectionsJson),
  consume: { consumedProjectId, consumedSnapshotJson },
})

/**
 * The ids travel as one JSON parameter, so the statement is the same for any number of them, and
 * an empty list finds nothing. The rows come in no set order.
 */
export function readPitchBriefsBySessions(
  connection: Connection,
  sessionIds: readonly string[],
): PitchBrief[] {
  const rows = connection
    .prepare(`${SELECT_BRIEF} WHERE session_id IN (SELECT value FROM json_each(?))`)
    .all(JSON.stringify(sessionIds)) as BriefRow[]
  return rows.map(toBrief)
}

/**
 * The first row is enough, as the upsert in applyEdits relies on session_id being unique.
 */
export const getBrief = (connection: Connection, sessionId: string): PitchBrief | null =>
  readPitchBriefsBySessions(connection, [sessionId])[0] ?? null

export const isPitchBriefConsumed = (brief: PitchBrief | null): boolean =>
  typeof brief?.consume.consumedProjectId === 'string'

/** Before anything was written there is no brief, and yet five sections. */
export const sectionsOf = (brief: PitchBrief | null): PitchSections => brief?.sections ?? inOrder(() => EMPTY)

/** Its author would miss it. */
const isWorthKeeping = (brief: PitchBrief): boolean =>
  !isPitchBriefConsumed(brief) && Object.values(brief.sections).some(({ content }) => content.trim() !== '')

export interface PitchWrite {
  section: PitchSectionKey
  /** The version that the writer has read. */
  baseVersion: number
  content: string
}

type PitchRefusal = 'duplicate_section' | 'brief_consumed' | 'content_too_long' | 'version_conflict'

type PitchWriteResult = { section: PitchSectionKey } & (
  | { status: 'applied'; version: number }
  | { status: 'rejected'; code: PitchRefusal; current: PitchSection }
)

/** Each section is written or refused by itself. */
export function applyEdits(
  connection: Connection,
  { sessionId, actor, writes }: { sessionId: string; actor: PitchActor; writes: readonly PitchWrite[] },
  env: Env = systemEnv,
): { results: PitchWriteResult[]; sections: PitchSections; consumed: boolean } {
  // Versions are read and written in one transaction, so no other write can come between the check
  // and the update.
  return runInTransaction(connection, () => {
    const brief = getBrief(connection, sessionId)
    const before = sectionsOf(brief)
    const consumed = isPitchBriefConsumed(brief)
    const now = env.now()
    const updatedAt = new Date(now).toISOString()
    // A copy, so that refusals go on comparing with what was stored before this batch.
    const sections = { ...before }

    const refusalOf = ({ section, baseVersion, content }: PitchWrite): PitchRefusal | undefined => {
      // Refuses every write to a section named twice in the batch, not just the later one, since
      // both can't build on the same version.
      if (writes.filter((write) => write.section === section).length > 1) return 'duplicate_section'
      if (consumed) return 'brief_consumed'
      if (content.length > PITCH_BRIEF_SECTION_MAX_CHARS) return 'content_too_long'
      // With version 3 stored, a write based on 3 is applied as 4. A second writer who still holds
      // 3 is then refused and gets the current section back, from which to try again.
      return baseVersion === before[section].version ? undefined : 'version_conflict'
    }
    const results = writes.map((write): PitchWriteResult => {
      const { section, content } = write
      const code = refusalOf(write)
      if (code) return { section, status: 'rejected', code, current: before[section] }
      const version = before[section].version + 1
      sections[section] = { content, version, updatedBy: actor, updatedAt }
      return { section, status: 'applied', version }
    })
    // A batch that was refused entirely creates no brief and leaves updated_at alone. On conflict
    // the stored id and created_at stay, and the new uuid goes unused.
    if (results.some(({ status }) => status === 'applied'))
      connection
        .prepare(
          `INSERT INTO pitch_briefs (id, session_id, sections_json, created_at, updated_at)
           VALUES (@id, @sessionId, @sectionsJson, @now, @now)
           ON CONFLICT (session_id) DO UPDATE SET sections_json = @sectionsJson, updated_at = @now`,
        )
        .run({ id: env.uuid(), sessionId, sectionsJson: JSON.stringify(sections), now })
    return { results, sections, consumed }
  })
}

type PitchConsumption =
  | { status: 'no_brief' }
  | { status: 'rejected'; code: 'brief_consumed' }
  | { status: 'consumed'; briefId: string; snapshotJson: string }

/** Makes the brief the archive of the novel that was made of it. */
export function consumeIntoProject(
  connection: Connection,
  { sessionId, projectId }: { sessionId: string; projectId: string },
  env: Env = systemEnv,
): PitchConsumption {
  return runInTransaction(connection, () => {
    const brief = getBrief(connection, sessionId)
    if (!brief) return { status: 'no_brief' }
    if (isPitchBriefConsumed(brief)) return { status: 'rejected', code: 'brief_consumed' }
    const snapshotJson = JSON.stringify(brief.sections)
    // session_id stays set, so the brief is still found by its conversation and later edits meet
    // 'brief_consumed'.
    connection
      .prepare(
        'UPDATE pitch_briefs SET consumed_project_id = ?, consumed_snapshot_json = ?, updated_at = ? WHERE id = ?',
      )
      .run(projectId, snapshotJson, env.now(), brief.id)
    return { status: 'consumed', briefId: brief.id, snapshotJson }
  })
}

/** Before the conversations go: the archive of a novel stays, everything else goes with them. */
export function applyPitchBriefSessionDeletion(
  connection: Connection,
  sessionIds: readonly string[],
  env: Env = systemEnv,
): { deleted: string[]; detached: string[] } {
  const briefs = readPitchBriefsBySessions(connection, sessionIds)
  const idsOf = (consumed: boolean) =>
    briefs.filter((brief) => isPitchBriefConsumed(brief) === consumed).map(({ id }) => id)
  // Unconsumed briefs go even if they hold text. Whoever wants to spare them asks
  // listSessionIdsCarryingUnconsumedPitchBrief beforehand.
  const deleted = idsOf(false)
  const detached = idsOf(true)
  const within = 'id IN (SELECT value FROM json_each(?))'
  connection.prepare(`DELETE FROM pitch_briefs WHERE ${within}`).run(JSON.stringify(deleted))
  connection
    .prepare(`UPDATE pitch_briefs SET session_id = NULL, updated_at = ? WHERE ${within}`)
    .run(env.now(), JSON.stringify(detached))
  return { deleted, detached }
}

/** Conversations that no limit may take from their author. */
export function listSessionIdsCarryingUnconsumedPitchBrief(connection: Connection): Set<string> {
  const rows = connection
    .prepare(`${SELECT_BRIEF} WHERE session_id IS NOT NULL AND consumed_project_id IS NULL`)
    .all() as BriefRow[]
  // SQL can tell only that a brief is unconsumed; whether it holds more than whitespace shows once
  // its sections are parsed. The query rules out a null sessionId.
  return new Set(
    rows
      .map(toBrief)
      .filter(isWorthKeeping)
      .map(({ sessionId }) => sessionId!),
  )
}

/**
 * Removes archives only: an unconsumed brief has a null project id, which equals nothing in SQL.
 */
export const purgePitchBriefsForProject = (connection: Connection, projectId: string): void =>
  void connection.prepare('DELETE FROM pitch_briefs WHERE consumed_project_id = ?').run(projectId)

export function viewPitchBrief(connection: Connection, sessionId: string): PitchBriefView | null {
  const brief = getBrief(connection, sessionId)
  if (!brief) return null
  // In the trash it can't be opened.
  const novel = connection
    .prepare('SELECT id, title FROM projects WHERE id = ? AND deleted_at IS NULL')
    .get(brief.consume.consumedProjectId) as { id: string; title: string } | undefined
  // For a novel in the trash, consumed stays true while its id and title are null.
  return {
    sessionId,
    sections: PITCH_BRIEF_SECTION_KEYS.map((key) => {
      const { content, updatedBy } = brief.sections[key]
      return { key, content, updatedBy }
    }),
    consumed: isPitchBriefConsumed(brief),
    consumedProjectId: novel?.id ?? null,
    consumedProjectTitle: novel?.title ?? null,
    sectionMaxChars: PITCH_BRIEF_SECTION_MAX_CHARS,
  }
}

/** What pages are told of a change, so that they know whether they have read it already. */
export const pitchUpdate = (sessionId: string, sections: PitchSections) => ({
  sessionId,
  sections: PITCH_BRIEF_SECTION_KEYS.map((key) => ({ key, version: sections[key].version })),
})
