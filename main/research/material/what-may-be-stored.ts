import type { ToolName } from '../../../shared/assistant/index.ts'
import { isRecord } from '../../../shared/json.ts'
import { MAX_OWN_WORDS, RECEIVED_NOTICE, WITHHELD_NOTICE } from '../../../shared/research/index.ts'
import { type RealValues, recordPorts, type RunContents } from '../../assistant/record/index.ts'
import { holdValues, readTextsOf, rememberReadText } from './held-values.ts'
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
    if (place.isHelper || text.length <= MAX_OWN_WORDS || !mayBePasted(place, text)) return text
    hold(place, { text })
    return RECEIVED_NOTICE
  },
  reply(json, place) {
    const answers = JSON.parse(json) as unknown
    const kept = mayBePasted(place, answers) ? withoutLongTexts(answers) : answers
    if (JSON.stringify(kept) === JSON.stringify(answers)) return json
    hold(place, { result: answers })
    return JSON.stringify(kept)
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

/** Once the book is done, an author's long words are their own again, unless they repeat it. */
const mayBePasted = ({ isResearch, sessionId }: Place, words: unknown): boolean =>
  isResearch || isCopied(sessionId, words)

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

function withoutLongTexts(value: unknown): unknown {
  if (typeof value === 'string') return value.length > MAX_OWN_WORDS ? RECEIVED_NOTICE : value
  if (Array.isArray(value)) return value.map(withoutLongTexts)
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, withoutLongTexts(member)]))
}

function rememberPages(place: Place, result: unknown): boolean {
  const pages = isRecord(result) && Array.isArray(result.pages) ? result.pages.filter(isRecord) : []
  return pages.every(({ text, title, url, requestedUrl }) => {
    const titles = [title, url, requestedUrl].filter((known) => typeof known === 'string')
    return typeof text !== 'string' || rememberReadText(place, text, titles)
  })
}
