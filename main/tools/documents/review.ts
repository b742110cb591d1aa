import type { ToolReview } from '../../../shared/assistant/index.ts'
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import { DocumentError, storedToolIntent } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import {
  listToolResults,
  noteWrittenWords,
  novelOfSession,
  type ToolInstance,
} from '../../assistant/record/index.ts'
import { getProject } from '../../novel/index.ts'
import { reviewOrProposal } from '../reviews/proposal.ts'
import { type Change, changed, changedAsJudged, type PreparedWrite } from './change.ts'
import { familyOf } from './families.ts'
import type { DocumentFamily, DocumentText, TextSetting, WrittenDocument } from './family.ts'

/** What stays with a call that has changed a text. */
export interface WriteReceipt extends WrittenDocument, TextSetting {
  kind: string
  path: string
  title: string
  wordCount?: number
  /** Of another version that its author has put in the place of the call's own: the whole text after that. */
  chosenText?: string
}

/**
 * What the author sees of a write: the whole text with the change in it. Once that has lost its place, it stands
 * by itself.
 */
export async function reviewWrite(scope: ToolScope, input: Change, call: ToolInstance): Promise<ToolReview> {
  const { prepared, language } = scope.database.read((connection) => {
    const projectId = novelOfSession(connection, scope)
    return {
      prepared: storedToolIntent<PreparedWrite>(connection, call),
      language: projectId === null ? undefined : getProject(connection, projectId)?.language,
    }
  })
  const proposed = { ...proposedText(input), language }
  return reviewOrProposal(async () => {
    const written = await findReceipt(scope, call)
    if (written) {
      const { receipt, now } = written
      const family = familyOf(receipt.kind)!
      const before = family.overwritten?.(scope, receipt)
      // Nobody has the text that was there any more, but the author has paid for what came in its place.
      if (before === undefined) return undefined
      const after = receipt.chosenText ?? changed(before, input, family, receipt).text
      return { ...compared(family, before, after), language, canUndo: now.revision === receipt.revision }
    }
    if (!prepared) return undefined
    const family = familyOf(prepared.locator.kind)!
    const now = await family.read(scope, prepared.path)
    const { text } = changedAsJudged(now, input, prepared, family)
    return { ...compared(family, now.text, text), language, canUndo: false, proposed }
  }, proposed)
}

/** Of a document that is more than a text its author sees the fields. */
function compared({ compare }: DocumentFamily, before: string, after: string) {
  const parts = compare?.(before, after)
  return { status: 'ready', ...(parts ? { before: '', after: '', parts } : { before, after }) } as const
}

const proposedText = (change: Change) =>
  'edits' in change
    ? {
        before: change.edits.map(({ oldText }) => oldText).join('\n\n'),
        after: change.edits.map(({ newText }) => newText).join('\n\n'),
      }
    : { before: '', after: 'added' in change ? change.added : change.content }

export async function undoWrite(scope: ToolScope, call: ToolInstance): Promise<void> {
  const { receipt, beneath } = (await findReceipt(scope, call)) ?? {}
  const family = receipt && familyOf(receipt.kind)
  if (!receipt || !family?.undo)
    throw new DocumentError('NOT_FOUND', 'There is nothing to undo of this call.')
  await family.handOverTyped?.()
  await family.undo(scope, receipt.path, receipt)
  const words = beneath?.wordCount
  if (words !== undefined) await scope.database.writeTransaction((db) => noteWrittenWords(db, call, words))
}

/**
 * What a call has left in the text as it is now: its own words, or the version that its author has taken instead. Each can be
 * taken back in its turn. Once somebody has changed the text, the latest one. Undefined as well for a call that has left
 * everything as it was.
 */
export async function findReceipt(
  scope: ToolScope,
  call: ToolInstance,
): Promise<{ receipt: WriteReceipt; beneath?: WriteReceipt; now: DocumentText } | undefined> {
  const receipts = scope.database.read((connection) => listToolResults(connection, call)).filter(isReceipt)
  const [latest] = receipts
  const family = latest && familyOf(latest.kind)
  if (!family) return undefined
  const now = await family.read(scope, latest.path)
  const standing = Math.max(
    0,
    receipts.findIndex(({ revision }) => revision === now.revision),
  )
  return { receipt: receipts[standing]!, beneath: receipts[standing + 1], now }
}

function isReceipt(result: unknown): result is WriteReceipt {
  const fields = asObject(result)
  return fields?.status === 'committed' && fields.changed === true
}
