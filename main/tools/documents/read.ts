/*
 * Reads one page of a document for the model and records what it has shown. The wanted names are
 * resolved to a family and a path, the family reads the text, and `readDocumentWindow` cuts the
 * page. What is recorded as shown is what the writing tools consult later to decide whether the
 * model may change the document. The result holds the full data, and its `modelView` the part
 * meant for the model.
 */
import { z } from 'zod'
import { mayHold } from '../../../shared/assistant/index.ts'
import {
  DocumentError,
  enqueueToolObservation,
  noteShownText,
  readShownText,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { defineTool } from '../catalogue/tool.ts'
import { formatLocators } from './formats.ts'
import { locatorFields, placeOf } from './input.ts'
import { bindNames, resolveNamedDocument } from './named.ts'
import { MAX_WINDOW, readDocumentWindow } from './window.ts'

export const readDocument = (scope: ToolScope) =>
  defineTool({
    description:
      'Read latest text by English kind and exact original title. Use filter to disambiguate. Continue with nextOffset; detail=true includes format resources. Read before editing.',
    input: z.strictObject({
      ...locatorFields(scope),
      offset: z.int().min(0).optional(),
      limit: z.int().min(1).max(MAX_WINDOW).optional(),
      detail: z.boolean().optional(),
    }),
    access: (input) => ({ mode: 'shared', reads: [placeOf(input)] }),
    async run({ offset = 0, limit, detail, ...wanted }, { call }) {
      const document = await resolveNamedDocument(scope, wanted)
      const { family, path, locator } = document
      const { text, revision, locked } = await family.read(scope, path)
      const page = readDocumentWindow(text, offset, limit)
      const { shown, beside } = scope.database.read((connection) => ({
        shown: readShownText(connection, scope.sessionId, path),
        beside: family.beside?.(connection, scope, path),
      }))
      // A document that this session has not seen before has no earlier revision, so its first
      // read doesn't count as a change.
      const changedSinceLastRead = shown !== undefined && shown.revision !== revision
      // Pages of two revisions would not join up to one text. At offset 0 nothing has to fit, so
      // there the change is only reported.
      if (offset > 0 && changedSinceLastRead)
        throw new DocumentError('STALE_PAGE', 'Document changed between pages. Restart at offset 0.')
      await enqueueToolObservation(scope, (connection) => {
        bindNames(connection, scope, document, wanted)
        // Taken from the page and not from `limit`, since a page can turn out shorter. Text
        // counted as shown by mistake could be replaced unseen.
        const end = page.offset + page.content.length
        noteShownText(connection, call, { path, revision, start: page.offset, end })
      })
      const { kind, format } = family
      const view = { locator, title: locator.name, ...page, changedSinceLastRead }
      const isFormat = kind === 'format'
      return {
        ...view,
        kind,
        format: format.type,
        path,
        revision,
        fields: family.shown?.(scope, path, text),
        artifactRefs: family.artifact ? [family.artifact({ path, locator })] : [],
        status: isFormat ? 'format-resource' : 'canonical',
        modelView: {
          ...view,
          hasMore: page.nextOffset !== null,
          editable: family.write !== undefined && mayHold('edit_document', scope) && !locked,
          ...(locked && { locked: locked.message }),
          ...beside,
          ...(detail &&
            !isFormat && {
              format: format.type,
              instructions: format.texts[scope.language].hint,
              ...(format.texts[scope.language].example && formatLocators(kind)),
            }),
        },
      }
    },
  })
