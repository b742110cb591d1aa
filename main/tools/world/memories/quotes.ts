/*
 * Traces each quoted paragraph back to the message, answered question or asset field that states
 * it. Candidate places are collected first, their statements read, and each quote is then compared
 * with all of them, exactly and afterwards by spelling. The order of the candidates matters,
 * because the first match wins. A single quote without a match fails the whole call.
 */
import type { MemoryEvidenceRef } from '../../../../shared/story/index.ts'
import { unifySpelling } from '../../../../shared/text/index.ts'
import { DocumentError, handleScopeId } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { MemoryEvidenceError, normalizeBlanks, readMemoryEvidenceSource } from '../../../story/index.ts'
import { closestAnchor } from '../../documents/edits/closest.ts'

type Source = Omit<MemoryEvidenceRef, 'quote'>

/**
 * Serves comparison alone; a spelled form is not stored. Both sides must go through it, or
 * differing quotation marks would keep equal sentences apart.
 */
const spelling = (text: string): string => unifySpelling(text).replaceAll(/[“”„]/g, '"')

const NOT_FOUND: Record<ToolScope['language'], string> = {
  'zh-CN': '原话未找到。请使用本会话作者原话或已读取的资产事实。整段引用，一字不差。',
  'en-US':
    'These words were not found. Quote a whole paragraph of what the author has said in this conversation, or of an asset that you have read, word for word.',
}

/**
 * Finds where the author has said each of these, or which fact of the novel says it. Only whole statements count: a model
 * remembers what it was told, not what it has made of it.
 */
export function resolveMemoryQuotes(
  connection: Connection,
  { sessionId, projectId, runId, ...scope }: ToolScope,
  quotes: readonly string[],
): MemoryEvidenceRef[] {
  if (!runId) throw new DocumentError('RUN_REQUIRED', 'A live run is required.')
  const conversation = { sessionId, projectId, runId }
  // The author's words stand before the assets, so a sentence found in both is credited to the
  // author. Deletion depends on this, as manageMemory refuses one that rests on an asset.
  const sources = [
    ...saidByAuthor(connection, sessionId),
    ...(projectId ? factsRead(connection, { ...scope, sessionId, projectId, runId }) : []),
  ].flatMap((source) => {
    try {
      return [{ source, ...readMemoryEvidenceSource(connection, conversation, source) }]
    } catch (error) {
      // Gone, or said by somebody else.
      if (error instanceof MemoryEvidenceError) return []
      throw error
    }
  })
  const said = sources.flatMap(({ source, statements }) =>
    statements.map((statement) => ({ source, statement, spelled: spelling(statement) })),
  )
  return quotes.map((quote) => {
    const wanted = normalizeBlanks(quote)
    // This pass covers every source before spelling is considered, so an exact older statement
    // beats a merely similar newer one.
    const exact = said.find(({ statement }) => statement === wanted)
    if (exact) return { ...exact.source, quote }
    // Models write other quotation marks and apostrophes. The author's own are remembered.
    const alike = said.find(({ spelled }) => spelled === spelling(wanted))
    if (alike) return { ...alike.source, quote: alike.statement }
    // With no statements at all, closest is undefined and the error carries no suggestion.
    // Otherwise the most similar statement is shown to the model, so it can quote that in full.
    const [closest] = said
      .map(({ statement }) => ({ statement, ...closestAnchor(statement, wanted) }))
      .toSorted((one, other) => other.similarity - one.similarity)
    throw new DocumentError('QUOTE_NOT_FOUND', NOT_FOUND[scope.language], {
      issues: [
        { code: 'QUOTE_NOT_FOUND', field: 'quotes', message: 'Quote the whole paragraph, word for word.' },
      ],
      ...(closest && { modelView: { closest: closest.statement } }),
    })
  })
}

/** The latest words first. */
function saidByAuthor(connection: Connection, sessionId: string): Source[] {
  const rows = connection
    .prepare(
      `SELECT parts.id, parts.message_id AS messageId, parts.kind FROM ai_assistant_message_parts parts
       JOIN ai_assistant_messages messages ON messages.id = parts.message_id
       WHERE parts.session_id = ? AND (
         (parts.kind = 'text' AND messages.role = 'user')
         OR (parts.tool_name = 'ask' AND parts.lifecycle_status = 'completed')
       )
       ORDER BY parts.ordinal DESC`,
    )
    .all(sessionId) as { id: string; messageId: string; kind: string }[]
  // A message is referred to by its message id and an answer by its part id. Two text parts of one
  // message therefore give the same source twice, which does no harm, since the first match is
  // taken.
  return rows.map(({ id, messageId, kind }) =>
    kind === 'text'
      ? { kind: 'user_message', referenceId: messageId }
      : { kind: 'ask_answer', referenceId: id },
  )
}

/**
 * Each live asset referenced in this scope gives two sources, one per field: three assets make
 * six. Deleted assets drop out in the join.
 */
const factsRead = (connection: Connection, scope: ToolScope): Source[] =>
  (
    connection
      .prepare(
        `SELECT assets.id, assets.updated_at AS updatedAt FROM agent_document_references refs
         JOIN assets ON assets.id = refs.object_key AND assets.deleted_at IS NULL
         WHERE refs.session_id = ? AND refs.object_kind = 'asset'`,
      )
      .all(handleScopeId(connection, scope)) as { id: string; updatedAt: number }[]
  ).flatMap(({ id: referenceId, updatedAt }) =>
    (['name', 'coreSetting'] as const).map((field) => {
      // The version is the asset's update time as text, tying the evidence to the state the asset
      // had when it was looked up.
      return { kind: 'project_asset', referenceId, field, version: String(updatedAt) } as const
    }),
  )
