import type { ToolReview } from '../../../shared/assistant/index.ts'
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import { DocumentError, storedToolIntent } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { novelOfSession, readToolResult, type ToolInstance } from '../../assistant/record/index.ts'
import { getProject } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { reviewOrProposal } from '../reviews/proposal.ts'
import { type Change, changed, changedAsJudged, type PreparedWrite, type WriteInput } from './change.ts'
import { familyOf } from './families.ts'
import type { WrittenDocument } from './family.ts'

/** What stays with a call that has changed a text. */
interface Receipt extends WrittenDocument {
  kind: string
  path: string
}

/**
 * What the author sees of a write: the whole text with the change in it. Once that has lost its place, it stands
 * by itself.
 */
export async function reviewWrite(
  scope: ToolScope,
  input: WriteInput,
  call: ToolInstance,
): Promise<ToolReview> {
  const { database } = scope
  const { receipt, prepared, language } = database.read((connection) => {
    const projectId = novelOfSession(connection, scope)
    return {
      receipt: readReceipt(connection, call),
      prepared: storedToolIntent<PreparedWrite>(connection, call),
      language: projectId === null ? undefined : getProject(connection, projectId)?.language,
    }
  })
  if (receipt) {
    const family = familyOf(receipt.kind)!
    const before = family.overwritten?.(scope, receipt)
    if (before === undefined) return { status: 'unavailable' }
    const now = await family.read(scope, receipt.path)
    const after = changed(before, input, family).text
    return { status: 'ready', before, after, language, canUndo: now.revision === receipt.revision }
  }
  const proposed = { ...proposedText(input), language }
  return reviewOrProposal(async () => {
    if (!prepared) return undefined
    const family = familyOf(prepared.locator.kind)!
    const now = await family.read(scope, prepared.path)
    const { text } = changedAsJudged(now, input, prepared, family)
    return { status: 'ready', before: now.text, after: text, language, canUndo: false, proposed }
  }, proposed)
}

const proposedText = (change: Change) =>
  'edits' in change
    ? {
        before: change.edits.map(({ oldText }) => oldText).join('\n\n'),
        after: change.edits.map(({ newText }) => newText).join('\n\n'),
      }
    : { before: '', after: change.content }

export async function undoWrite(scope: ToolScope, call: ToolInstance): Promise<void> {
  const receipt = scope.database.read((connection) => readReceipt(connection, call))
  const family = receipt && familyOf(receipt.kind)
  if (!receipt || !family?.undo)
    throw new DocumentError('NOT_FOUND', 'There is nothing to undo of this call.')
  await family.handOverTyped?.()
  await family.undo(scope, receipt.path, receipt)
}

/** Null as well for a call that has left everything as it was. */
function readReceipt(connection: Connection, { id }: ToolInstance): Receipt | null {
  const result = asObject(readToolResult(connection, id))
  return result?.status === 'committed' && result.changed === true ? (result as unknown as Receipt) : null
}
