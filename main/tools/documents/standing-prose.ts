import { parseToolArgsJson } from '../../../shared/assistant/tool-input/index.ts'
import { DocumentError, noteWrite, storedToolIntent } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import {
  noteCommittedSubstitution,
  noteWrittenWords,
  settleBySubstitution,
  type ToolInstance,
  writeRunEvents,
} from '../../assistant/record/index.ts'
import { assistantRuntimeCopy } from '../../prompts/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { changed, type PreparedWrite, withoutLeadingBreaks } from './change.ts'
import { assertFits } from './edits/edits.ts'
import { familyOf } from './families.ts'
import { parseDocumentPath } from './paths.ts'
import { findReceipt, type WriteReceipt } from './review.ts'

/** What a call has written into a chapter, and still stands there word for word; or what it would write. */
export interface StandingProse {
  projectId: string
  chapterId: string
  title: string
  /** What the chapter says before it: nothing, unless the call has written on. */
  before: string
  text: string
  /** Which text that is, and its state in which another version may take the place of this one. */
  receipt: Pick<WriteReceipt, 'kind' | 'path' | 'title' | 'locator' | 'revision'>
  /** The call waits for its author, and the chapter says nothing of it yet. */
  isProposed?: true
}

/** Null for a call that has written no chapter; undefined when somebody has changed the chapter since. */
export async function readStandingProse(
  scope: ToolScope,
  call: ToolInstance,
): Promise<StandingProse | null | undefined> {
  const found = await findReceipt(scope, call)
  if (found?.receipt.kind !== 'chapter') return null
  const { receipt, now } = found
  if (receipt.revision !== now.revision) return undefined
  const [, projectId, , chapterId] = parseDocumentPath(receipt.path).segments
  const place = { projectId: projectId!, chapterId: chapterId!, title: receipt.title, receipt }
  const { mode, edits } = parseToolArgsJson(call.args).value ?? {}
  const start = mode === 'append' ? startOfPassage(scope, receipt, now.text) : 0
  // Of single passages within a text nobody can say what another version would be.
  if (start === undefined || edits !== undefined) return null
  return { ...place, before: now.text.slice(0, start), text: now.text.slice(start) }
}

/** The same of a call that waits for its author. */
export async function readProposedProse(
  scope: ToolScope,
  call: ToolInstance,
): Promise<StandingProse | null | undefined> {
  // An answer that writes a chapter can hold calls of any other kind.
  const prepared = scope.database.read((db) => storedToolIntent<Partial<PreparedWrite>>(db, call))
  const { path, locator, marks, revision } = prepared ?? {}
  const { mode, content } = parseToolArgsJson(call.args).value ?? {}
  if (!path || !revision || locator?.kind !== 'chapter' || typeof content !== 'string') return null
  const family = familyOf(locator.kind)!
  const now = await family.read(scope, path)
  if (now.revision !== revision) return undefined
  const isAppended = mode === 'append'
  const { text } = changed(now.text, isAppended ? { added: content } : { content }, family, {
    locator,
    marks,
  })
  const start = isAppended ? startBehind(now.text, text) : 0
  const [, projectId, , chapterId] = parseDocumentPath(path).segments
  const { kind, name: title } = locator
  return {
    projectId: projectId!,
    chapterId: chapterId!,
    title,
    before: text.slice(0, start),
    text: text.slice(start),
    receipt: { kind, path, title, locator, revision },
    isProposed: true,
  }
}

/** Where begins what goes on behind an earlier text: after the line breaks between both. */
const startBehind = (earlier: string, text: string): number =>
  earlier.length + /^\n*/.exec(text.slice(earlier.length))![0].length

/** Where begins what was written behind the text that was there. Undefined once nobody knows any more what that was. */
function startOfPassage(scope: ToolScope, receipt: WriteReceipt, text: string): number | undefined {
  if (receipt.chosenText !== undefined) return Number(receipt.details.passageStart ?? 0)
  const before = familyOf(receipt.kind)?.overwritten?.(scope, receipt)
  return before === undefined ? undefined : startBehind(before, text)
}

interface Replacement {
  text: string
  /** In the same transaction as the chapter. */
  alsoWrite: (connection: Connection, revisions: { base: number; post: number }) => void
}

/**
 * Puts another version in the place of what a call has written, unless anybody has changed the chapter meanwhile. The call
 * tells of it from then on, and takes it back first. One that waits for its author is done with it.
 */
export async function replaceStandingProse(
  scope: ToolScope,
  call: ToolInstance,
  standing: StandingProse,
  { text, alsoWrite }: Replacement,
): Promise<void> {
  const { before, chapterId, receipt, isProposed } = standing
  const { kind, path, title, locator } = receipt
  const family = familyOf(kind)!
  const old = before + standing.text
  const mended = family.mend?.(text, { start: before.length, end: old.length }, old, receipt) ?? text
  const chosenText = before + withoutLeadingBreaks(mended)
  assertFits(chosenText, family.format.maxChars)
  if (chosenText === old && !isProposed) return
  let isChanged = true
  await family.write!(scope, path, {
    apply(now) {
      if (now.revision !== receipt.revision)
        throw new DocumentError('CONFLICT', 'The chapter has changed since this write.')
      isChanged = chosenText !== now.text
      return chosenText
    },
    commit: (task) =>
      writeRunEvents(scope.database, (connection, append) => {
        const base = bodyRevisionOf(connection, chapterId)
        const written = task(connection)
        const details = { ...written.details, ...(before && { passageStart: before.length }) }
        const result = {
          ok: true,
          status: 'committed',
          kind,
          path,
          title,
          locator,
          changed: isChanged,
          revision: written.revision,
          details,
          wordCount: written.length?.wordCount,
          chosenText,
          modelView: { saved: true, locator, title },
        }
        const note = assistantRuntimeCopy[scope.language].versionChosen
        if (isProposed) {
          const told = { ...result, modelView: { ...result.modelView, note } }
          if (!settleBySubstitution(connection, append, call, told))
            throw new DocumentError('ALREADY_SETTLED', 'The author has decided on this write before.')
          noteWrite(connection, call)
        } else {
          noteCommittedSubstitution(connection, call, { result, note })
          if (written.length) noteWrittenWords(connection, call, written.length.wordCount)
        }
        alsoWrite(connection, { base, post: bodyRevisionOf(connection, chapterId) })
        return written
      }),
  })
}

const bodyRevisionOf = (connection: Connection, chapterId: string) =>
  connection.prepare('SELECT body_revision FROM chapters WHERE id = ?').pluck().get(chapterId) as number
