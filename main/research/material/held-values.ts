import { onRunEnd } from '../../assistant/index.ts'
import type { RealValues } from '../../assistant/record/index.ts'
import { registerAccountCache, systemEnv } from '../../runtime/index.ts'
import { ReadTexts } from './read-texts.ts'

// What conversations have read of books, and what they have said while they did. It is here and in no file. The next message
// of the same conversation still finds it.

interface Conversation {
  values: Map<string, RealValues>
  texts: ReadTexts
  /** By run, in bytes. */
  pages: Map<string, number>
  args: Map<string, number>
  /** Since when no run of it has been at work. */
  freeSince?: number
}

const MB = 2 ** 20
const MAX_PAGES_OF_RUN = 64 * MB
const MAX_ARGS_OF_RUN = 16 * MB
const MAX_BYTES = 256 * MB
const MAX_AGE_MS = 12 * 60 * 60 * 1000

const conversations = new Map<string, Conversation>()
registerAccountCache(() => conversations.clear())

onRunEnd(({ sessionId }) => {
  const conversation = conversations.get(sessionId)
  if (!conversation) return
  conversation.freeSince = systemEnv.now()
  setTimeout(dropOld, MAX_AGE_MS).unref()
})

function dropOld(): void {
  const oldest = systemEnv.now() - MAX_AGE_MS
  for (const [sessionId, { freeSince }] of conversations) {
    if (freeSince !== undefined && freeSince <= oldest) conversations.delete(sessionId)
  }
}

/** A computer that sleeps fires late, so whoever asks drops what is too old as well. */
function find(sessionId: string): Conversation | undefined {
  dropOld()
  return conversations.get(sessionId)
}

export const heldValues = (sessionId: string): ReadonlyMap<string, RealValues> | undefined =>
  find(sessionId)?.values

/** Undefined when the conversation has read nothing that could be copied. */
export const readTextsOf = (sessionId: string): ReadTexts | undefined => find(sessionId)?.texts

/** Itself, its helpers and whoever has sent it out, as far as they have read anything. */
export function listReadTogether(sessionId: string): string[] {
  const texts = conversations.get(sessionId)?.texts
  return [...conversations].flatMap(([id, conversation]) => (conversation.texts === texts ? id : []))
}

/** With all that were read together. */
export function dropHeldValues(sessionId: string): void {
  for (const id of listReadTogether(sessionId)) conversations.delete(id)
}

/** A run begins, and what it is about to read must not go before it has ended. */
export function keepForRun(sessionId: string): void {
  delete find(sessionId)?.freeSince
}

/** A helper and whoever has sent it out repeat nothing that either has read. */
export function readTogether(sessionId: string, senderSessionId: string): void {
  const texts = find(senderSessionId)?.texts ?? find(sessionId)?.texts ?? new ReadTexts()
  for (const id of [sessionId, senderSessionId]) open(id).texts = texts
}

/** So much around the place where two passages meet has to be remembered, too: a copy may begin in one and end in the other. */
export const OVERLAP = 80

/** Remembers a text that is read, so that nothing of it is stored. False when memory has no room for it: then nobody may read it. */
export function rememberReadText(
  { sessionId, runId }: { sessionId: string; runId: string },
  text: string,
  titles?: readonly string[],
): boolean {
  const conversation = open(sessionId)
  // Normalised, with its index, it takes six times as much as a Latin text of this length.
  if (!hasRoom(conversation, 'pages', runId, 12 * text.length)) return false
  count(conversation, 'pages', runId, conversation.texts.add(text, titles))
  return true
}

interface Place {
  sessionId: string
  runId: string
  /** The part of the record in which something else stands for the values. */
  id: string
}

/** False when memory has no room for them. */
export function holdValues({ sessionId, runId, id }: Place, values: RealValues): boolean {
  const conversation = open(sessionId)
  const known = conversation.values.get(id)
  const json = JSON.stringify(values)
  const isKnown = known && Object.entries(values).every(([name, value]) => equals(known, name, value))
  if (isKnown) return true
  const kind = 'args' in values ? 'args' : 'pages'
  const bytes = 2 * json.length
  if (!hasRoom(conversation, kind, runId, bytes)) return false
  count(conversation, kind, runId, bytes)
  conversation.values.set(id, { ...known, ...values })
  return true
}

const equals = (known: RealValues, name: string, value: unknown): boolean =>
  name in known && JSON.stringify(known[name as keyof RealValues]) === JSON.stringify(value)

function open(sessionId: string): Conversation {
  let conversation = find(sessionId)
  if (!conversation) {
    conversation = { values: new Map(), texts: new ReadTexts(), pages: new Map(), args: new Map() }
    conversations.set(sessionId, conversation)
  }
  delete conversation.freeSince
  return conversation
}

function count(conversation: Conversation, kind: 'pages' | 'args', runId: string, bytes: number): void {
  conversation[kind].set(runId, (conversation[kind].get(runId) ?? 0) + bytes)
}

const bytesOf = ({ pages, args }: Conversation): number =>
  [...pages.values(), ...args.values()].reduce((sum, bytes) => sum + bytes, 0)

function hasRoom(own: Conversation, kind: 'pages' | 'args', runId: string, bytes: number): boolean {
  const most = kind === 'pages' ? MAX_PAGES_OF_RUN : MAX_ARGS_OF_RUN
  if ((own[kind].get(runId) ?? 0) + bytes > most) return false
  const all = () => [...conversations.values()].reduce((sum, one) => sum + bytesOf(one), 0)
  // Those that nobody works on go first, the longest idle one at the head.
  const idle = [...conversations]
    .filter(([, one]) => one !== own && one.freeSince !== undefined)
    .sort(([, one], [, other]) => one.freeSince! - other.freeSince!)
  while (all() + bytes > MAX_BYTES) {
    const next = idle.shift()
    if (!next) return false
    conversations.delete(next[0])
  }
  return true
}
