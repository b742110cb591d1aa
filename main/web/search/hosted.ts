/*
 * Sends a query to the hosted search as a tool call over MCP and turns the answer into results.
 * searchExa connects, calls and parses, keeps the outcome back, closes the connection whether or
 * not that worked, and only then returns or throws. Each failure on this way is reduced to one
 * code of WebSearchError, by which searchWeb decides how to go on. The parser tries structured
 * data first, then JSON in the text, then labelled lines and at last Markdown links, and
 * normalizeSearchResults checks the rows of all four.
 */
import type { fetch as undiciFetch } from 'undici'
import { isRecord, parsedJson } from '../../../shared/json.ts'
import { findPolicyError, type LookupAll, PUBLIC_URL_MAX_CHARS, untilAborted } from '../../network/index.ts'
import { createExaGuardedFetch, ExaHttpStatusError } from './hosted-fetch.ts'
import { normalizeSearchResults, type WebSearchRequest, type WebSearchResult } from './results.ts'
import { type WebSearchCode, WebSearchError } from './search-error.ts'

const EXA_MCP_ENDPOINT = 'https://mcp.exa.ai/mcp'
const EXA_SEARCH_TOOL_NAME = 'web_search_exa'
const EXA_CONTENT_MAX_CHARS = 1_000_000
const CLOSE_TIMEOUT_MS = 2000
const NO_RECONNECTING = {
  initialReconnectionDelay: 1,
  maxReconnectionDelay: 1,
  reconnectionDelayGrowFactor: 1,
  maxRetries: 0,
}

/** Asks the hosted search over a connection of its own, which is gone when it has answered. */
export async function searchExa(
  { query, limit, signal }: WebSearchRequest,
  options: { fetchImpl?: typeof undiciFetch; lookupAll?: LookupAll } = {},
): Promise<WebSearchResult[]> {
  // Loaded when a search runs and not with this module; later searches get the same modules from
  // the cache.
  const [{ Client }, { StreamableHTTPClientTransport }] = await Promise.all([
    import('@modelcontextprotocol/sdk/client/index.js'),
    import('@modelcontextprotocol/sdk/client/streamableHttp.js'),
  ])
  const hosted = createExaGuardedFetch(options)
  const transport = new StreamableHTTPClientTransport(new URL(EXA_MCP_ENDPOINT), {
    // Both speak the same language; only their type definitions have different authors.
    fetch: hosted.fetch as unknown as typeof fetch,
    reconnectionOptions: NO_RECONNECTING,
  })
  const client = new Client({ name: 'larkspindle', version: '1.0.0' })
  let results: WebSearchResult[] | undefined
  let failure: unknown
  try {
    await untilAborted(client.connect(transport, { signal }), signal)
    const call = { name: EXA_SEARCH_TOOL_NAME, arguments: { query, numResults: limit } }
    const answer = await untilAborted(client.callTool(call, undefined, { signal }), signal)
    // Stands inside the try, so that an answer nobody can read is followed by the cleanup too. Its
    // code comes through classifyExaError unchanged.
    results = parseExaSearchResult(answer, limit)
  } catch (error) {
    failure = new WebSearchError(classifyExaError(error))
  }
  // A close that rejects counts like one that takes too long. Either replaces results that were
  // already read, as well as an earlier failure.
  if (!(await settlesWithin(Promise.all([client.close(), hosted.closeBodies()]), CLOSE_TIMEOUT_MS)))
    throw new WebSearchError('cleanup_failed')
  // An empty list is truthy and is returned, so only a search without an answer throws.
  if (!results) throw failure
  return results
}

/**
 * Never rejects: true means that the work was fulfilled in time, false that it failed or is still
 * running.
 */
async function settlesWithin(work: Promise<unknown>, ms: number): Promise<boolean> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<false>((resolve) => {
    timer = setTimeout(() => resolve(false), ms)
  })
  // Handles the rejection as well, so that one which comes after the time is over isn't reported
  // as unhandled.
  const done = work.then(
    () => true,
    () => false,
  )
  // A timer left running would keep the process alive until it fires.
  return Promise.race([done, late]).finally(() => clearTimeout(timer))
}

/**
 * Error codes of JSON-RPC, on which MCP is built.
 */
const BY_PROTOCOL: Readonly<Record<number, WebSearchCode>> = {
  [-32601]: 'tool_unavailable',
  [-32600]: 'protocol_unavailable',
  [-32603]: 'protocol_unavailable',
  [-32602]: 'provider_rejected',
}

/** Why it did not answer; whoever asked tells a stop from a time that is over. */
function classifyExaError(error: unknown): WebSearchCode {
  if (error instanceof WebSearchError) return error.code
  // Has to come before the look at the code: a policy error carries a string there and would pass
  // for a failed transport, though some of them are refusals.
  const policy = findPolicyError(error)
  if (policy)
    return policy.code === 'NETWORK_FAILED' || policy.code === 'DNS_FAILED'
      ? 'transport_unavailable'
      : 'policy_refused'
  const { code } = error as { code?: unknown }
  if (error instanceof ExaHttpStatusError) return classifyHttpStatus(error.status)
  if (typeof code !== 'number') return 'transport_unavailable'
  // A number from 400 up is taken for an HTTP status, so 429 means transport_unavailable. So does
  // a negative one that the table doesn't know.
  return BY_PROTOCOL[code] ?? (code >= 400 ? classifyHttpStatus(code) : 'transport_unavailable')
}

function classifyHttpStatus(status: number): WebSearchCode {
  // Asked first because of 501, which the next test would take for a passing trouble like 503.
  // What neither names, such as 400, is a rejection.
  if ([404, 405, 501].includes(status)) return 'protocol_unavailable'
  return status >= 500 || [401, 403, 408, 425, 429].includes(status)
    ? 'transport_unavailable'
    : 'provider_rejected'
}

/** An answer may be data, data as text, or a text for people. */
export function parseExaSearchResult(answer: unknown, limit: number): WebSearchResult[] {
  if (!isRecord(answer)) throw new WebSearchError('malformed_content')
  if (answer.isError === true) throw new WebSearchError('provider_rejected')
  const data = rowsOf(answer.structuredContent)
  const text = (Array.isArray(answer.content) ? answer.content : [])
    .flatMap((part: unknown) => (isRecord(part) && part.type === 'text' ? String(part.text) : []))
    .join('\n')
  // Structured rows are taken even when there are none, since ?? passes over undefined alone.
  const rows =
    data ?? (text.length > EXA_CONTENT_MAX_CHARS ? [] : (rowsOf(parsedJson(text)) ?? rowsFromExaText(text)))
  const results = normalizeSearchResults(rows, limit)
  // No hits are believed only when the service says so, by an empty list or in words. Rows that
  // were all unusable are malformed content.
  const isEmpty = data?.length === 0 || rowsOf(parsedJson(text))?.length === 0 || NOTHING_FOUND.test(text)
  if (!results.length && !isEmpty) throw new WebSearchError('malformed_content')
  return results
}

const NOTHING_FOUND = /^\s*no (?:search )?results (?:were )?found/i

/**
 * Takes a bare list or an object with one under "results". Undefined means another shape, which an
 * empty list is not.
 */
function rowsOf(value: unknown): unknown[] | undefined {
  const rows = isRecord(value) ? value.results : value
  return Array.isArray(rows) ? rows : undefined
}

const LINE = /^\s*(title|url|text|snippet|summary|highlights|published(?: date)?|author)\s*:\s*(.*)$/i
const ADDRESS = /^https?:\/\/\S+$/
const OPENING: Readonly<Record<string, string>> = { ')': '(', ']': '[' }

/** A sentence may end behind an address. A bracket is part of it when it was opened there. */
function readAddress(text: string): string | undefined {
  let address = text.trim()
  if (address.length > PUBLIC_URL_MAX_CHARS || !ADDRESS.test(address)) return undefined
  for (;;) {
    const last = address.slice(-1)
    const opening = OPENING[last]
    const isBehind = opening
      ? address.split(last).length > address.split(opening).length
      : /[.,;:!?]/.test(last)
    if (!isBehind) return address
    address = address.slice(0, -1)
  }
}

interface Row {
  title: string
  url?: string
  snippet: string[]
}

/** Each hit begins with its title; what has no label belongs to the text above it. */
export function rowsFromExaText(text: string): object[] {
  const rows: Row[] = []
  for (const line of text.split(/\r?\n/)) {
    // A line without a label leaves both empty and goes through the same branches.
    const [, label = '', rest = ''] = LINE.exec(line) ?? []
    // Undefined before the first title; lines up to there are dropped.
    const row = rows.at(-1)
    const name = label.toLowerCase()
    if (name === 'title' && rest) rows.push({ title: rest, snippet: [] })
    else if (!row || /^(?:published|author)/.test(name) || /^\s*-{3,}\s*$/.test(line)) continue
    else if (name === 'url') row.url ??= readAddress(rest)
    else if (name) row.snippet.push(rest)
    else if (row.url) row.snippet.push(line)
  }
  // Markdown links are looked for only when no titled row has got an address, so a link inside a
  // snippet doesn't become a hit of its own.
  const hits = rows.filter(({ url }) => url)
  if (hits.length) return hits.map((row) => ({ ...row, snippet: row.snippet.join(' ') }))
  return [
    ...text.matchAll(
      /\[([^[\]\n]+)\]\((https?:\/\/(?:[^()\s]|\([^()\s]*\)){1,2048})\)[ \t]*(?:[-–—:][ \t]*)?(.*)/g,
    ),
  ].map(([, title, url, snippet]) => ({ title, url, snippet }))
}
