import { createHash } from 'node:crypto'
import { isRecord, parsedRecord } from '../../../shared/json.ts'

// What the record keeps of a call whose words it may not have: enough to tell calls apart, and what their cards say of them.

const digest = (text: string): string => createHash('sha256').update(text).digest('hex')

/** Ids, kinds and names of fields hold no sentence. */
const WORD = /^[\w-]{1,64}$/
const MOST_ENTRIES = 20

function withoutWords(value: unknown): unknown {
  if (typeof value === 'string') return WORD.test(value) ? value : undefined
  if (Array.isArray(value)) return value.slice(0, MOST_ENTRIES).map((one) => withoutWords(one) ?? null)
  if (!isRecord(value)) return value
  const entries = Object.entries(value)
    .filter(([name]) => WORD.test(name))
    .map(([name, member]) => [name, withoutWords(member)])
  return Object.fromEntries(entries)
}

/** Of its analysis a report call keeps the names of the fields. */
export function argumentsReceipt(argsText: string): string {
  const { analysis, ...args } = parsedRecord(argsText)
  const fields = isRecord(analysis) ? Object.keys(analysis).filter((name) => WORD.test(name)) : undefined
  return JSON.stringify({ ...(withoutWords(args) as object), fields, digest: digest(argsText) })
}

const ERROR_CODES: ReadonlySet<unknown> = new Set([
  'invalid-input',
  'invalid-timeout',
  'blocked-url',
  'network',
  'aborted',
  'timeout',
  'redirect',
  'status',
  'unsupported-binary',
  'too-large',
  'decode',
  'parse',
])

/** Of what was read: how much, and from where. */
export function materialReceipt(result: unknown): object {
  const base = { kind: 'research_material_receipt', digest: digest(JSON.stringify(result ?? null)) }
  if (!isRecord(result)) return base
  if (!Array.isArray(result.pages)) return { ...base, ...(withoutWords(result) as object) }
  const pages = result.pages.slice(0, MOST_ENTRIES).map((given: unknown, index) => {
    const page = isRecord(given) ? given : {}
    return {
      index,
      source: originOf(page.requestedUrl),
      status: page.status === 'success' ? 'success' : 'error',
      errorCode: ERROR_CODES.has(page.errorCode) ? page.errorCode : undefined,
      charactersReturned: typeof page.text === 'string' ? page.text.length : 0,
      evidenceRecorded: /^span_[0-9a-f]{32}$/.test(String(page.readSpanId)),
    }
  })
  const totalFetched = pages.filter(({ status }) => status === 'success').length
  return { ...base, pages, totalRequested: pages.length, totalFetched }
}

function originOf(address: unknown): string | undefined {
  const url = typeof address === 'string' && URL.canParse(address) ? new URL(address) : undefined
  return url && /^https?:$/.test(url.protocol) ? url.origin : undefined
}
