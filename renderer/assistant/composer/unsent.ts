import type { AssistantScope } from '../../../shared/assistant/index.ts'
import { isRecord } from '../../../shared/json.ts'
import { handOverUnsaved, quillVane } from '../../shell/index.ts'
import {
  type ComposerPart,
  hasWords,
  joinParts,
  readSegments,
  serializeComposerParts,
} from '../message/index.ts'
import { hasBook, mayBePassage, noteBook, ownUnsent, unsentTextKey } from '../unsent-storage.ts'
import { takesBookApart } from './books/message-about-book.ts'
import { draftImagesOf, moveDraftImages } from './handover/draft-images.ts'

/**
 * What the author has written and not sent, by conversation. All of it is always kept, with what is on its way to the
 * record: whatever ends before that has it, the words are there again.
 */
interface Unsent {
  /** In the field. */
  written: ComposerPart[]
  onItsWay: ComposerPart[]
  /** The message that these are to become. */
  messageId?: string
}

const known = new Map<string, Unsent>()
/** What stood in the field when this page opened it. */
const opened = new Map<string, ComposerPart[]>()
/** Conversations whose message this page is sending. */
const sending = new Set<string>()
const shown = new Map<string, (returned: ComposerPart[]) => void>()

const draftKey = (scope: AssistantScope) =>
  `quillVane_draft:${scope.scopeType === 'project' ? scope.projectId : ''}`

/** By their keys: another window may have left its own meanwhile. */
const drafts = new Map<string, string>()

/** The conversation that the author has begun to write in and that is not stored yet: each novel has one in each window. */
export function draftSessionId(scope: AssistantScope): string {
  const key = draftKey(scope)
  const own = ownUnsent(key)
  const begun = drafts.get(key) ?? own.read()?.value
  const sessionId = typeof begun === 'string' ? begun : crypto.randomUUID()
  if (sessionId !== begun) own.keep(sessionId)
  drafts.set(key, sessionId)
  return sessionId
}

/** As long as this window shows it, no other one goes on with it. The result takes that back. */
export const holdDraft = (scope: AssistantScope): (() => void) => ownUnsent(draftKey(scope)).hold()

/** It is stored; the next one is another. */
export function endDraft(scope: AssistantScope, sessionId: string): void {
  const key = draftKey(scope)
  const own = ownUnsent(key)
  if ((drafts.get(key) ?? own.read()?.value) !== sessionId) return
  own.drop()
  drafts.delete(key)
}

/** The author has begun a message before choosing what about. Chips mean the former novel, so with them all stays there. */
export function takeWordsAlong(from: AssistantScope, to: AssistantScope): void {
  const [begun, wanted] = [draftSessionId(from), draftSessionId(to)]
  const written = readUnsent(begun)
  const isBegun = readUnsent(wanted).length > 0 || draftImagesOf(wanted).length > 0
  if (begun === wanted || isBegun || written.some(({ kind }) => kind !== 'text')) return
  if (hasBook(begun)) noteBook(wanted)
  keepUnsent(wanted, written)
  keepUnsent(begun, [])
  moveDraftImages(begun, wanted)
}

/** For the field in which it is shown from now on. */
export function openUnsent(sessionId: string): ComposerPart[] {
  const written = readUnsent(sessionId)
  opened.set(sessionId, written)
  return written
}

/**
 * The conversation was deleted while this page showed it, perhaps in another window, which has cleared the storage by now.
 * What the author had written for it goes on in a new one. False: there was nothing.
 */
export function saveWordsOfDeleted(sessionId: string, scope: AssistantScope): boolean {
  const written = known.get(sessionId)?.written ?? opened.get(sessionId) ?? []
  if (!hasWords(written)) return false
  const begun = draftSessionId(scope)
  if (hasBook(sessionId)) noteBook(begun)
  keepUnsent(begun, inFrontOf(written, readUnsent(begun)))
  keepUnsent(sessionId, [])
  if (draftImagesOf(begun).length === 0) moveDraftImages(sessionId, begun)
  return true
}

/** As long as a field shows them, no other window takes these words for left behind. The result takes that back. */
export const holdUnsent = (sessionId: string): (() => void) => ownUnsent(unsentTextKey(sessionId)).hold()

export function readUnsent(sessionId: string): ComposerPart[] {
  return unsentOf(sessionId).written
}

export function keepUnsent(sessionId: string, written: ComposerPart[]): void {
  keep(sessionId, { ...unsentOf(sessionId), written })
}

/** Takes everything out of the field. `settle` says what has become of it. */
export function beginSending(sessionId: string, messageId: string): ComposerPart[] {
  const { written } = unsentOf(sessionId)
  sending.add(sessionId)
  keep(sessionId, { written: [], onItsWay: written, messageId })
  // Before the message itself: a crash in between must not leave words that seem to have been sent by nobody.
  void handOverUnsaved()
  return written
}

/** The message that was on its way when the page before this one ended. Whether it has arrived, only the record knows. */
export function messageLeftOnItsWay(sessionId: string): string | undefined {
  return sending.has(sessionId) ? undefined : unsentOf(sessionId).messageId
}

/** Until `settle` has said what has become of it, another one would take its place. */
export const isOnItsWay = (sessionId: string): boolean => unsentOf(sessionId).messageId !== undefined

/** What could not be sent goes back in front of what was written meanwhile. */
export function settle(sessionId: string, isSent: boolean): void {
  const { written, onItsWay } = unsentOf(sessionId)
  sending.delete(sessionId)
  keep(sessionId, { written: isSent ? written : inFrontOf(onItsWay, written), onItsWay: [] })
  if (!isSent && onItsWay.length > 0) shown.get(sessionId)?.(onItsWay)
}

/** What has reached nobody goes back in front of what was written meanwhile. */
export function giveBack(sessionId: string, parts: ComposerPart[]): void {
  keepUnsent(sessionId, inFrontOf(parts, readUnsent(sessionId)))
  shown.get(sessionId)?.(parts)
}

/** For the field that shows this conversation: it alone can add words without moving the caret. */
export function onReturned(sessionId: string, putBack: (returned: ComposerPart[]) => void): () => void {
  shown.set(sessionId, putBack)
  return () => {
    if (shown.get(sessionId) === putBack) shown.delete(sessionId)
  }
}

function unsentOf(sessionId: string): Unsent {
  const unsent = known.get(sessionId)
  if (unsent) return unsent
  const stored = ownUnsent(unsentTextKey(sessionId)).read()?.value
  const { written, onItsWay, messageId }: Partial<Unsent> = isRecord(stored) ? stored : {}
  return { written: readSegments(written) ?? [], onItsWay: readSegments(onItsWay) ?? [], messageId }
}

function keep(sessionId: string, unsent: Unsent): void {
  known.set(sessionId, unsent)
  const parts = [...unsent.onItsWay, ...unsent.written]
  // A message on its way may be a picture alone.
  const isSomething = parts.length > 0 || unsent.messageId !== undefined
  const own = ownUnsent(unsentTextKey(sessionId))
  clearTimeout(weighing.get(sessionId))
  if (isSomething && !mayRepeatBook(sessionId, parts)) own.keep(unsent)
  // What was kept of a message that grows stays until more of it may be.
  else if (isSomething && unsent.messageId === undefined)
    weighing.set(
      sessionId,
      setTimeout(() => void keepOwnWords(sessionId, unsent), WEIGH_MS),
    )
  else own.drop()
}

/** To look through a whole book takes longer than a letter may. */
const WEIGH_MS = 1000
const weighing = new Map<string, ReturnType<typeof setTimeout>>()

async function keepOwnWords(sessionId: string, unsent: Unsent): Promise<void> {
  const { written } = unsent
  const words = serializeComposerParts(written)
  const isOwn = await quillVane
    .areWordsOwn({ sessionId, revisionIds: revisionsIn(written), words })
    .catch(() => false)
  if (isOwn && known.get(sessionId) === unsent) ownUnsent(unsentTextKey(sessionId)).keep(unsent)
}

/** The books that a message points at. */
export const revisionsIn = (parts: readonly ComposerPart[]): string[] =>
  parts.flatMap((part) =>
    part.kind === 'tag' && part.ref.type === 'research_source' ? part.ref.revisionId : [],
  )

/** Long words beside a book: the disk has them only once they were held against its text. */
export const mayRepeatBook = (sessionId: string, parts: readonly ComposerPart[]): boolean =>
  (hasBook(sessionId) || isAboutBook(parts)) && mayBePassage(serializeComposerParts(parts))

export const isAboutBook = (parts: readonly ComposerPart[]): boolean =>
  takesBookApart(parts) || parts.some(isBook)

export const isBook = (part: ComposerPart): boolean =>
  part.kind === 'tag' && (part.ref.type === 'research_source' || part.ref.type === 'deconstruction')

function inFrontOf(parts: ComposerPart[], written: ComposerPart[]): ComposerPart[] {
  return parts.length > 0 && written.length > 0
    ? joinParts(parts, [{ kind: 'text', text: '\n' }], written)
    : joinParts(parts, written)
}
