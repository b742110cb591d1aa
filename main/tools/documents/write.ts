/*
 * Changes documents, either by a whole new text or by single passages. `prepareWrite` resolves the
 * document, checks that the model has seen enough of it and works out the change, and this
 * judgement is kept with the call. `writeDocument` applies the input to the text as it stands at
 * the moment of writing and commits it with a receipt. Afterwards `carryOn` records how much of
 * the new text the model knows. Where the document has changed in a way that can't be reconciled,
 * `refuseAsChanged` answers with its current text instead.
 */
import { z } from 'zod'
import type { ToolInputIssue } from '../../../shared/assistant/tool-input/index.ts'
import {
  carryShownText,
  DocumentError,
  documentFailure,
  enqueueToolObservation,
  frozenToolIntent,
  mutationIdentity,
  noteShownText,
  readDomainOperationReceipt,
  readShownText,
  withDomainOperationReceipt,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { ToolInstance } from '../../assistant/record/index.ts'
import { defineTool, type ToolDefinition, type ToolExecutionContext } from '../catalogue/tool.ts'
import {
  type ChangedText,
  changed,
  changedAsJudged,
  passagesOf,
  type PreparedWrite,
  type WriteInput,
} from './change.ts'
import { documentEdits } from './edits/edits.ts'
import { previewChange } from './edits/preview.ts'
import { familyOf } from './families.ts'
import type { DocumentEntry, DocumentText, WrittenDocument } from './family.ts'
import { locatorFields, placeOf } from './input.ts'
import type { DocumentLocator } from './locators.ts'
import { bindNames, type NamedDocument, resolveNamedDocument } from './named.ts'
import { reviewWrite, undoWrite } from './review.ts'
import { MAX_WINDOW, readDocumentWindow } from './window.ts'

export const replaceDocument = (scope: ToolScope) =>
  documentWriter(
    scope,
    'Replace all text by the same kind, original title and filter used to read it. Empty content clears text. Saves after approval. Review current text on conflict.',
    z.strictObject({ ...locatorFields(scope), content: z.string().max(50_000) }),
  )

export const editDocument = (scope: ToolScope) =>
  documentWriter(
    scope,
    'Edit unique oldText passages by the same kind, original title and filter used to read. Other text stays intact. Append by replacing the final passage with itself plus new text. Saves after approval.',
    z.strictObject({ ...locatorFields(scope), edits: documentEdits }),
  )

/**
 * Both tools differ only in their description and schema. From here on `'content' in input` tells
 * a whole text from edits.
 */
const documentWriter = (
  scope: ToolScope,
  description: string,
  input: z.ZodType<WriteInput>,
): ToolDefinition =>
  defineTool({
    description,
    input,
    access: (given) => ({ mode: 'shared', writes: [placeOf(given)] }),
    async target(given, call) {
      const { path, locator, preview } = await prepareWrite(scope, given, call)
      return { path, title: locator.name, preview }
    },
    run: (given, context) => writeDocument(scope, given, context),
    review: (given, call) => reviewWrite(scope, given, call),
    undo: (call) => undoWrite(scope, call),
    artifacts({ kind, path, locator }) {
      const family = familyOf(kind)
      return family?.artifact
        ? [family.artifact({ path: path as string, locator: locator as DocumentLocator })]
        : []
    },
  })

/**
 * Wanted by `target` and again by `writeDocument`, while `reviewWrite` reads what was stored. The
 * `revision` in it is that of the text that was judged, which need not be the latest any more.
 */
const prepareWrite = (scope: ToolScope, input: WriteInput, call: ToolInstance): Promise<PreparedWrite> =>
  frozenToolIntent(scope.database, call, input, async () => {
    const document = await resolveNamedDocument(scope, input)
    const { family, path, locator } = document
    if (!family.write)
      throw new DocumentError('READ_ONLY', 'Use the owning domain tool to change this document.', {
        modelView: { tool: family.changedWith ?? 'none: nobody can change it' },
      })
    scope.database.read((connection) => family.assertChosen?.(connection, scope, path))
    // Has to come before the read, so that whatever it hands over is part of the text that is
    // judged.
    await family.handOverTyped?.()
    const now = await family.read(scope, path)
    if (now.locked) throw new DocumentError(now.locked.code, now.locked.message)
    const shown = scope.database.read((connection) => readShownText(connection, scope.sessionId, path))
    // Of an empty text there is nothing to be seen, and nothing to be lost.
    if (!shown && now.text) throw new DocumentError('READ_REQUIRED', 'Read this document before editing.')
    // Edits may go on from here, since each has to find its old passage in the current text. A
    // whole replacement may not: it would wipe out what the model hasn't seen.
    const rebased = shown !== undefined && shown.revision !== now.revision
    if ('content' in input && now.text) {
      if (rebased)
        await refuseAsChanged(scope, call, document, now, {
          message: 'Document changed. Review the current content before replacing it.',
        })
      // If 16000 of 40000 characters have been shown, the replacement is refused with `nextOffset`
      // 16000, where reading goes on.
      if (shown && shown.until < now.text.length)
        throw new DocumentError(
          'READ_REQUIRED',
          'You have seen only part of this document. Read on to its end before you replace it, or change passages with edit_document.',
          { modelView: { locator, nextOffset: shown.until } },
        )
    }
    const marks = now.text
      ? undefined
      : scope.database.read((connection) => family.marksBeside?.(connection, path))
    let after: ChangedText
    try {
      after = changed(now.text, input, family, { locator, marks })
    } catch (error) {
      // Only an edit that fails with issues on a text changed since it was read becomes a
      // conflict. On an unchanged text the edit itself is at fault, and its error goes out as it
      // is.
      const issues = documentFailure(error)?.issues
      if (!rebased || !issues) throw error
      const message = 'The document changed and the edit could not be rebased.'
      return refuseAsChanged(scope, call, document, now, { message, issues })
    }
    // Compares the outcome and not the input: a `content` that differs from the text only in gaps
    // between paragraphs can end up here, and then the message says how to change those.
    if (after.text === now.text)
      throw new DocumentError(
        'NOTHING_CHANGED',
        // Of a whole text the gaps between its paragraphs aren't taken at their word.
        `This changes nothing: the document says so already.${
          'content' in input && input.content !== now.text
            ? ' To set or take away a blank line between scenes, edit the two paragraphs beside it.'
            : ''
        }`,
      )
    scope.database.read((connection) => family.check?.(connection, scope, path, after.text))
    const passages = passagesOf(now.text, after)
    const preview = previewChange(now.text, after.text)
    return { path, locator, marks, revision: now.revision, passages, rebased, preview }
  })

/** Does what `prepareWrite` has worked out, whichever tool has asked for it. */
export async function writeDocument(scope: ToolScope, input: WriteInput, context: ToolExecutionContext) {
  const { call } = context
  const prepared = await prepareWrite(scope, input, call)
  const { path, locator, marks, revision: judged, rebased } = prepared
  const { kind, name: title } = locator
  const family = familyOf(kind)!
  const { runId, sessionId, stepSequence, toolName } = call
  const operation = {
    sessionId,
    toolName,
    // The same change twice in one answer is meant once.
    operationId: mutationIdentity([stepSequence, judged, input], runId),
    request: { path, input },
  }
  // Stays undefined when the receipt is already known, for then nothing is applied.
  let done: { before: DocumentText; after: ChangedText } | undefined
  const known = scope.database.read((db) => readDomainOperationReceipt<WrittenDocument>(db, operation))
  if (!known) await family.handOverTyped?.()
  // For a repeated operation `done` is undefined, so `changed` comes out false and `findReceipt`
  // passes over this result.
  const resultOf = ({ revision, details, length }: WrittenDocument) => ({
    ok: true,
    status: 'committed',
    kind,
    path,
    title,
    locator,
    marks,
    revision,
    changed: done?.before.text !== done?.after.text,
    details,
    wordCount: length?.wordCount,
    modelView: {
      saved: true,
      ...(rebased && { rebased }),
      matchedBy: done?.after.matchedBy,
      locator,
      title,
      ...(length && wordsOf(length, 'content' in input)),
    },
  })
  const written =
    known ??
    (await family.write!(scope, path, {
      // Worked out anew, because the text can have changed between the judgement and the write,
      // for instance while the author was deciding.
      apply(before) {
        done = { before, after: changedAsJudged(before, input, prepared, family) }
        return done.after.text
      },
      // The receipt is written over the same connection as the text, so that a repeat of the
      // operation finds it and doesn't write twice.
      commit: (task) =>
        context.write(
          (connection) => withDomainOperationReceipt(connection, operation, () => task(connection)),
          resultOf,
        ),
    }).catch(async (error: unknown) => {
      const failure = documentFailure(error)
      const now = failure && (await family.read(scope, path))
      // An error that is no document failure, or that comes while the judged revision still
      // stands, has nothing to do with a change by others and is thrown on.
      if (!now || now.revision === judged) throw error
      const message = 'The document changed after review. Review the current text and retry.'
      return refuseAsChanged(scope, call, { path, locator, family }, now, { message, issues: failure.issues })
    }))
  if (done) await carryOn(scope, call, { path, locator }, written.revision, done)
  return resultOf(written)
}

/** A new text that ends well before its planned length may not be finished. */
const wordsOf = (
  { wordCount: words, targetWordCount: targetWords }: Required<WrittenDocument>['length'],
  isWhole: boolean,
) => ({
  words,
  ...(isWhole && words < Math.round(targetWords * 0.9) && { targetWords, belowTarget: true }),
})

/** The model knows what it has written itself, and of the rest as much as before. */
const carryOn = (
  scope: ToolScope,
  call: ToolInstance,
  { path, locator }: DocumentEntry,
  revision: string,
  { before, after: { text, replaced } }: { before: DocumentText; after: ChangedText },
): Promise<void> =>
  enqueueToolObservation(scope, (connection) => {
    bindNames(connection, scope, { path, locator }, locator)
    const shown = readShownText(connection, scope.sessionId, path)
    // Without `replaced` the whole text comes from the model, so it counts as known to its end.
    if (!replaced) return carryShownText(connection, call, path, { revision, until: text.length, calls: [] })
    // What was seen of another revision says nothing about the text that was changed, so it counts
    // as nothing seen.
    const known = shown?.revision === before.revision ? shown : { until: 0, calls: [] }
    let { until } = known
    let growth = 0
    // Relies on the passages being in order of their start. With 100 characters known, replacing
    // 90 to 120 by 50 new ones moves `until` to 120 and `growth` to 20, so 140 are known
    // afterwards. A passage that starts at 500 ends the loop, as the text before it is still
    // unseen.
    for (const { start, end, newText } of replaced) {
      if (start > until) break
      until = Math.max(until, end)
      growth += newText.length - (end - start)
    }
    carryShownText(connection, call, path, { revision, until: until + growth, calls: known.calls })
  })

/** Shows the model what is there now, so that it can propose its change anew. */
async function refuseAsChanged(
  scope: ToolScope,
  call: ToolInstance,
  { path, locator }: NamedDocument,
  { text, revision }: DocumentText,
  { message, issues }: { message: string; issues?: readonly ToolInputIssue[] },
): Promise<never> {
  const page = readDocumentWindow(text, 0, MAX_WINDOW)
  // Noted as shown, so that the next attempt is measured against this revision. Of a text longer
  // than the page only the page counts, and a replacement still requires reading on from
  // `nextOffset`.
  await enqueueToolObservation(scope, (connection) =>
    noteShownText(connection, call, { path, revision, start: 0, end: page.content.length }),
  )
  throw new DocumentError('CONFLICT', message, { modelView: { locator, ...page, issues } })
}
