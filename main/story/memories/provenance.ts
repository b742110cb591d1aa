import { z } from 'zod'
import { parsedJson } from '../../../shared/json.ts'
import type { MemoryEvidenceRef, MemoryProvenance } from '../../../shared/story/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { advanceMemoryAuthorRevision } from './author-revision.ts'
import type { MemoryScope } from './budgets.ts'
import {
  MAX_EVIDENCE,
  MAX_QUOTE_CHARS,
  MAX_REFERENCE_CHARS,
  memoryEvidenceHash,
  MemoryEvidenceError,
  type MemorySource,
  readMemoryEvidenceSource,
  type StoredEvidence,
} from './evidence.ts'

// Beside each memory stands where it comes from. It holds for the very words that it was recorded for: whatever changed
// them otherwise, such as another device, leaves a memory of unknown origin.

const KEY = { user: 'user_memory_id', project: 'project_memory_id' } satisfies Record<MemoryScope, string>

interface ProvenanceRow {
  contentHash: string
  actor: 'author' | 'assistant'
  evidenceJson: string
  authorRevision: number | null
  projectId: string | null
}

const findRow = (connection: Connection, scope: MemoryScope, memoryId: string): ProvenanceRow | undefined =>
  statement(
    connection,
    `SELECT provenance.content_hash AS contentHash, actor, evidence_json AS evidenceJson,
       author_revision AS authorRevision, memories.project_id AS projectId
     FROM memory_provenance provenance LEFT JOIN agent_memories memories ON memories.id = project_memory_id
     WHERE ${KEY[scope]} = ?`,
  ).get(memoryId) as ProvenanceRow | undefined

/** Runs in the write that stores the content. Without a source the memory has no known origin any more. */
export function saveMemoryProvenance(
  connection: Connection,
  scope: MemoryScope,
  memoryId: string,
  content: string,
  source: MemorySource | null,
  env: Env = systemEnv,
): void {
  if (!source) return clearMemoryProvenance(connection, scope, memoryId)
  const stored = findRow(connection, scope, memoryId)
  const row = {
    memoryId,
    contentHash: memoryEvidenceHash(content),
    actor: source.actor,
    evidenceJson: JSON.stringify(source.evidence),
    authorRevision:
      source.actor === 'author'
        ? advanceMemoryAuthorRevision(connection)
        : nextAuthorRevision(stored, source.evidence),
    now: env.now(),
  }
  statement(
    connection,
    `INSERT INTO memory_provenance (${KEY[scope]}, content_hash, actor, evidence_json, author_revision, recorded_at)
     VALUES (@memoryId, @contentHash, @actor, @evidenceJson, @authorRevision, @now)
     ON CONFLICT (${KEY[scope]}) DO UPDATE SET content_hash = @contentHash, actor = @actor,
       evidence_json = @evidenceJson, author_revision = @authorRevision, recorded_at = @now`,
  ).run(row)
}

/** Refuses words that could not change the memory, before anybody is asked about them. */
export function assertMemorySourceCurrent(
  connection: Connection,
  scope: MemoryScope,
  memoryId: string,
  { evidence }: Extract<MemorySource, { actor: 'assistant' }>,
): void {
  nextAuthorRevision(findRow(connection, scope, memoryId), evidence)
}

/**
 * The assistant may not overwrite a memory with words that are older than those it rests on. Of what the author has
 * said since, the highest revision counts from now on.
 */
function nextAuthorRevision(
  stored: ProvenanceRow | undefined,
  evidence: readonly StoredEvidence[],
): number | null {
  const revisions = evidence.flatMap(({ authorMemoryRevision }) => authorMemoryRevision ?? [])
  const known = stored?.authorRevision ?? null
  if (known !== null && !revisions.some((revision) => revision >= known)) throw changed()
  for (const { sessionId, sourceOrdinal } of (stored && parseEvidence(stored.evidenceJson)) ?? []) {
    const ordinals = evidence
      .filter((entry) => entry.sessionId === sessionId)
      .flatMap((entry) => entry.sourceOrdinal ?? [])
    if (sourceOrdinal !== undefined && ordinals.length > 0 && Math.max(...ordinals) < sourceOrdinal) {
      throw changed()
    }
  }
  return known === null && revisions.length === 0 ? null : Math.max(known ?? 0, ...revisions)
}

const changed = () => new MemoryEvidenceError('memory_evidence_changed')

export const clearMemoryProvenance = (connection: Connection, scope: MemoryScope, memoryId: string): void =>
  void statement(connection, `DELETE FROM memory_provenance WHERE ${KEY[scope]} = ?`).run(memoryId)

const UNKNOWN: MemoryProvenance = { actor: 'unknown', state: 'unknown', evidence: [] }

/** Where a memory comes from, and whether the words that it rests on still stand. Never fails. */
export function readMemoryProvenance(
  connection: Connection,
  scope: MemoryScope,
  memoryId: string,
  content: string,
): MemoryProvenance {
  const row = findRow(connection, scope, memoryId)
  const evidence = row && parseEvidence(row.evidenceJson)
  if (!evidence || row.contentHash !== memoryEvidenceHash(content)) return UNKNOWN
  if (row.actor === 'assistant' && evidence.length === 0) return UNKNOWN
  const state = stateOf(connection, row.projectId, evidence)
  return {
    actor: row.actor,
    state,
    evidence: evidence.map(({ kind, referenceId, quote, field, version }): MemoryEvidenceRef => ({
      kind,
      referenceId,
      quote: state === 'unavailable' ? '' : quote,
      ...(field && { field }),
      ...(version && { version }),
    })),
  }
}

function stateOf(
  connection: Connection,
  projectId: string | null,
  evidence: readonly StoredEvidence[],
): 'available' | 'changed' | 'unavailable' {
  let state: 'available' | 'changed' = 'available'
  for (const entry of evidence) {
    if (entry.kind === 'project_asset' && entry.projectId !== projectId) return 'unavailable'
    try {
      const { text } = readMemoryEvidenceSource(connection, entry, entry)
      if (memoryEvidenceHash(text) !== entry.sourceHash) state = 'changed'
    } catch (error) {
      if (!(error instanceof MemoryEvidenceError) || error.code !== 'memory_evidence_changed') {
        return 'unavailable'
      }
      state = 'changed'
    }
  }
  return state
}

const storedEvidence = z
  .array(
    z.object({
      kind: z.enum(['user_message', 'ask_answer', 'project_asset']),
      referenceId: z.string().min(1).max(MAX_REFERENCE_CHARS),
      quote: z.string().min(1).max(MAX_QUOTE_CHARS),
      field: z.enum(['name', 'coreSetting']).optional(),
      version: z.string().optional(),
      sessionId: z.string(),
      projectId: z.string().nullable(),
      runId: z.string(),
      sourceHash: z.string().regex(/^[0-9a-f]{64}$/),
      sourceOrdinal: z.int().optional(),
      authorMemoryRevision: z.int().optional(),
    }),
  )
  .max(MAX_EVIDENCE)

/** Null for what an older version or a damaged file has left there. */
const parseEvidence = (json: string): StoredEvidence[] | null =>
  storedEvidence.safeParse(parsedJson(json)).data ?? null
