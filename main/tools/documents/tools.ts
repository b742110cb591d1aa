import { z } from 'zod'
import { DocumentError, frozenToolIntent } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { ToolInstance } from '../../assistant/record/index.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { defineTool, type ToolFactories } from '../catalogue/tool.ts'
import { applyDocumentEdits, documentEdits, type DocumentEdits, previewChange } from './edits.ts'
import { markAsRead, readRules, revisionRead, writeRules } from './rules.ts'

const locator = { kind: z.literal('project-rules') }

const readDocument = (scope: ToolScope) =>
  scope.scopeType === 'global'
    ? null
    : defineTool({
        description: "Read a document of the novel by its kind. project-rules: the author's writing rules.",
        input: z.strictObject(locator),
        // No receipt comes of it: what the model has seen is nothing of the author's.
        run: ({ kind }) =>
          scope.database.writeTransaction((connection) => {
            const document = readRules(connection, scope)
            markAsRead(connection, scope, document)
            const { text: content, title } = document
            return { ...document, modelView: { locator: { kind }, title, content } }
          }),
      })

const editDocument = (scope: ToolScope) => {
  const { database } = scope

  /** What the call means, as it was when the author was asked. */
  const prepare = (input: { kind: string; edits: DocumentEdits }, call: ToolInstance) =>
    frozenToolIntent(database, call, input, () => {
      const { document, known } = database.read((db) => {
        const current = readRules(db, scope)
        return { document: current, known: revisionRead(db, scope, current) }
      })
      const { path, title, text, revision } = document
      if (known !== revision) return refuseAsChanged(scope)
      return { path, title, revision, preview: previewChange(text, applyDocumentEdits(text, input.edits)) }
    })

  return scope.scopeType === 'global'
    ? null
    : defineTool({
        description:
          'Edit unique oldText passages by the same kind used to read. Other text stays intact. Append by replacing the final passage with itself plus new text. Saves after approval.',
        input: z.strictObject({ ...locator, edits: documentEdits }),
        async target(input, call) {
          const { path, title, preview } = await prepare(input, call)
          return { path, title, preview }
        },
        async run(input, context) {
          const { call } = context
          const { revision: approved } = await prepare(input, call)
          const saved = await context.write((connection) => {
            const before = readRules(connection, scope)
            if (before.revision !== approved && !isOfSameAnswer(connection, call, before.revision, approved))
              return null
            const after = writeRules(connection, scope, applyDocumentEdits(before.text, input.edits))
            markAsRead(connection, scope, after)
            return { before: before.text, after }
          })
          if (!saved) return refuseAsChanged(scope)
          broadcastToAllWindows('syncMetadataApplied')
          const { path, title, revision } = saved.after
          return {
            ok: true,
            status: 'committed',
            path,
            title,
            revision,
            // So that the author can have it back.
            details: { before: saved.before, approved },
            modelView: { saved: true, locator: { kind: input.kind }, title },
          }
        },
      })
}

/** All calls of an answer are approved for one state of the text; each that is written changes it for the next. */
const isOfSameAnswer = (
  connection: Connection,
  { runId, stepSequence }: ToolInstance,
  revision: string,
  approved: string,
): boolean =>
  connection
    .prepare(
      `SELECT 1 FROM ai_assistant_message_parts
       WHERE kind = 'tool' AND run_id = ? AND step_sequence = ?
         AND json_extract(payload_json, '$.result.revision') = ?
         AND json_extract(payload_json, '$.result.details.approved') = ?`,
    )
    .get(runId, stepSequence, revision, approved) !== undefined

/** Shows the model what is there now, so that it can propose its change anew. */
async function refuseAsChanged(scope: ToolScope): Promise<never> {
  const document = await scope.database.writeTransaction((connection) => {
    const current = readRules(connection, scope)
    markAsRead(connection, scope, current)
    return current
  })
  throw new DocumentError('CONFLICT', 'The document changed. Review the current text and retry.', {
    modelView: { locator: { kind: 'project-rules' }, content: document.text },
  })
}

export const documentTools: ToolFactories = { read_document: readDocument, edit_document: editDocument }
