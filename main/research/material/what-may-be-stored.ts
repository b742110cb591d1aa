import type { ToolName } from '../../../shared/assistant/index.ts'
import { isRecord } from '../../../shared/json.ts'
import { MAX_OWN_WORDS, RECEIVED_NOTICE, WITHHELD_NOTICE } from '../../../shared/research/index.ts'
import { type RealValues, recordPorts, type RunContents } from '../../assistant/record/index.ts'
import { holdValues, readTextsOf, rememberReadText } from './held-values.ts'
import { ownWordsOf } from './own-words.ts'
import { argumentsReceipt, materialReceipt } from './receipts.ts'
import { DECONSTRUCT, markResearchRun, researchRun } from './research-runs.ts'

// Of a run that reads a book the record keeps no sentence of that book, except for short quotations that name their source.

type WhatMayBeStored = typeof recordPorts.whatMayBeStored

/** Their arguments are prose, or lead to it. */
const PRIVATE_ARGUMENTS = new Set<string>([
  'write_deconstruction_report',
  'web_fetch',
  'spawn_subagent',
  'message_subagent',
] satisfies ToolName[])
/** They bring prose. */
const PRIVATE_RESULTS = new Set<string>([
  'read_research_source',
  'web_fetch',
  'read_tool_result',
] satisfies ToolName[])

export const NO_ROOM = {
  ok: false,
  code: 'RESEARCH_MEMORY_FULL',
  message:
    'No more of the book fits into memory in this turn. Save what you have found, and tell the author that "go on" continues.',
}

interface Place {
  runId: string
  sessionId: string
  id?: string
  toolName?: string
  isFinal: boolean
  /** The run itself reads a book, not only an earlier one of its conversation. */
  isResearch: boolean
  isHelper: boolean
}

/** By kind, what may be stored of a run that reads a book. */
const RULES: {
  [Kind in keyof RunContents]: (value: RunContents[Kind], place: Place) => RunContents[Kind] | null
} = {
  // Nothing shows before it was looked at, and that takes whole paragraphs.
  said: (text, { sessionId, isFinal }) =>
    isFinal ? withoutCopies(sessionId, text) : withoutCopies(sessionId, wholeParagraphs(text)) || null,
  summary: (text, { sessionId }) => withoutCopies(sessionId, text),
  title: (text, { sessionId }) => (isCopied(sessionId, text) ? null : text),
  failure: (text, { sessionId }) => (isCopied(sessionId, text) ? WITHHELD_NOTICE : text),
  proposal: (value, { sessionId }) => (isCopied(sessionId, value) ? null : value),
  items: () => null,
  thought: (text, place) => (place.isFinal && hold(place, { text }) ? '' : null),
  args(text, place) {
    if (!place.isFinal) return null
    if (!PRIVATE_ARGUMENTS.has(place.toolName ?? ''))
      return isCopied(place.sessionId, JSON.parse(text)) ? null : text
    return hold(place, { args: text }) ? argumentsReceipt(text) : null
  },
  result(value, place) {
    // A refusal says what to do, and the guard against going in circles knows it by its code.
    if (isRecord(value) && value.ok === false && !isCopied(place.sessionId, value)) return value
    if (PRIVATE_RESULTS.has(place.toolName ?? '')) {
      if (place.toolName === 'web_fetch' && !rememberPages(place, value)) return NO_ROOM
      return hold(place, { result: value }) ? materialReceipt(value) : NO_ROOM
    }
    if (!isCopied(place.sessionId, value)) return value
    hold(place, { result: value })
    return { kind: 'research_output_withheld', message: WITHHELD_NOTICE }
  },
  mail: (text, { sessionId }) => (isCopied(sessionId, text) ? null : text),
  message(text, place) {
    // What a helper is told was looked at as mail.
    const own = place.isHelper ? text : withoutBook(text, place)
    if (own !== text) hold(place, { text })
    return own
  },
  reply(json, place) {
    const answers = JSON.parse(json) as unknown
    const kept = JSON.stringify(withoutBook(answers, place))
    if (kept === JSON.stringify(answers)) return json
    hold(place, { result: answers })
    return kept
  },
}

export const whatMayBeStored: WhatMayBeStored = (connection, place, value) => {
  const { runId, kind, id, toolName, phase } = place
  if (kind === 'args' && beginsResearch(toolName, value as string)) markResearchRun(connection, runId)
  const run = researchRun(connection, runId)
  if (!run?.seesBook) return value
  const { sessionId, isResearch, isHelper } = run
  const isFinal = phase !== 'provisional'
  const rule = RULES[kind] as (given: unknown, where: Place) => unknown
  return rule(value, { runId, sessionId, id, toolName, isFinal, isResearch, isHelper }) as typeof value | null
}

/** An author's words are their own, unless they repeat the book. While it is read and nobody can tell, long ones may do so. */
function withoutBook<Words>(words: Words, place: Place): Words
function withoutBook(words: unknown, place: Place): unknown {
  if (typeof words === 'string') {
    if (words.length <= MAX_OWN_WORDS) return words
    const own = place.isResearch ? ownWordsOf(words) : words
    if (own === undefined) return RECEIVED_NOTICE
    return withoutCopies(place.sessionId, own).replaceAll(WITHHELD_NOTICE, RECEIVED_NOTICE)
  }
  if (Array.isArray(words)) return words.map((one) => withoutBook(one as unknown, place))
  if (!isRecord(words)) return words
  return Object.fromEntries(Object.entries(words).map(([name, one]) => [name, withoutBook(one, place)]))
}

const beginsResearch = (toolName: string | undefined, args: string): boolean =>
  toolName === 'read_research_source' ||
  toolName === 'write_deconstruction_report' ||
  (toolName === 'read_skill' && args.includes(`"${DECONSTRUCT}"`))

const withoutCopies = (sessionId: string, text: string): string =>
  readTextsOf(sessionId)?.withoutCopies(text) ?? text

const wholeParagraphs = (text: string): string => /^[^]*\n(?=[^\S\n]*\n)/.exec(text)?.[0] ?? ''

const isCopied = (sessionId: string, value: unknown): boolean => readTextsOf(sessionId)?.areIn(value) ?? false

const hold = ({ id, ...place }: Place, values: RealValues): boolean =>
  id !== undefined && holdValues({ ...place, id }, values)

function rememberPages(place: Place, result: unknown): boolean {
  const pages = isRecord(result) && Array.isArray(result.pages) ? result.pages.filter(isRecord) : []
  return pages.every(({ text, title, url, requestedUrl }) => {
    const titles = [title, url, requestedUrl].filter((known) => typeof known === 'string')
    return typeof text !== 'string' || rememberReadText(place, text, titles)
  })
}
