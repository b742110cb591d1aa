/*
 * Writes the author's stored memories as a list for the prompt, under a header in the given
 * language. The two builders only choose which memories belong; memoryBlock then looks up the
 * revision, ref and provenance of each and writes one line, with the source as JSON at its end.
 */
import { assistantRuntimeCopy, inBrackets } from '../../prompts/index.ts'
import type { Connection, NarrativeLanguage } from '../../runtime/index.ts'
import {
  getWritingFrontierOrder,
  type MemoryEntry,
  type MemoryScope,
  readMemoryProvenance,
  readMemoryRevision,
  selectUserMemories,
  selectVisibleProjectMemories,
} from '../../story/index.ts'
import { type HandleScope, observeObject } from '../calls/index.ts'

/** What the author wants in everything that they write. Empty without any. */
export function buildUserMemoryContext(
  connection: Connection,
  scope: HandleScope,
  language: NarrativeLanguage,
): string {
  const { selected } = selectUserMemories(connection)
  return memoryBlock(connection, scope, 'user', language, selected)
}

/** What the author wants in this novel: from its beginning on, or only from a certain chapter. */
export function buildProjectMemoryContext(
  connection: Connection,
  scope: HandleScope,
  projectId: string,
  language: NarrativeLanguage,
  { anchored }: { anchored: boolean },
): string {
  const frontier = getWritingFrontierOrder(connection, projectId)
  const { selected } = selectVisibleProjectMemories(connection, projectId, frontier)
  // Splits the selection in two: true gives the memories bound to a chapter, false the rest, so
  // calls with both values cover each selected memory once.
  const wanted = selected.filter(({ visibleFromChapterId }) => (visibleFromChapterId !== null) === anchored)
  return memoryBlock(connection, scope, 'project', language, wanted)
}

function memoryBlock(
  connection: Connection,
  scope: HandleScope,
  kind: MemoryScope,
  language: NarrativeLanguage,
  memories: readonly MemoryEntry[],
): string {
  const lines = memories.map(({ id, content, createdAt }) => {
    const revision = readMemoryRevision(connection, kind, id)?.baseRevision ?? null
    const ref = observeObject(connection, scope, 'memory', id, revision)
    const { actor, state, evidence } = readMemoryProvenance(connection, kind, id, content)
    // Each kind of evidence is named once, however many pieces share it.
    const source = { actor, state, basis: [...new Set(evidence.map((entry) => entry.kind))] }
    // Year and month in UTC, not on the author's clock.
    const month = new Date(createdAt).toISOString().slice(0, 7)
    return `- [${ref}] ${content}${inBrackets(language, month)} [memory_source ${JSON.stringify(source)}]`
  })
  const { userMemoryHeader, projectMemoryHeader } = assistantRuntimeCopy[language]
  const header = kind === 'user' ? userMemoryHeader : projectMemoryHeader
  // No header without lines, so that a caller gets an empty string when there is nothing to tell.
  return lines.length > 0 ? [header, ...lines].join('\n') : ''
}
