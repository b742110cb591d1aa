import { isRecord } from '../../../../shared/json.ts'

/**
 * A result lies whole with its tool instance. The model and the pages get copies that fit: what is long shows its
 * beginning, middle and end, and says how much was left out.
 */
export const TOOL_RESULT_MODEL_BYTES = 16 * 1024
export const TOOL_RESULT_PROJECTION_VERSION = 1

const MIN_BUDGET = 1024
const MAX_DEPTH = 10
const ATTEMPTS = 8

/** What the model must never miss of a result: whether it worked, and how to go on. */
const IMPORTANT_KEY = /^(ok|code|status|message|issues|locator|revision|nextOffset)$/
/** Members that hold the main text. */
const TEXT_KEYS = new Set(['content', 'text', 'body'])

interface Limits {
  text: number
  items: number
}

type Fields = Record<string, unknown>

interface ProjectionOptions {
  /** With it the model can read on in the whole result; only for models that have the tool for it. */
  instanceId?: string | null
  budgetBytes?: number
}

/** What of a result is meant for models. */
export const shownPart = (result: unknown): unknown =>
  isRecord(result) && isRecord(result.modelView) ? result.modelView : result

/** A result as the model sees it. */
export function projectToolResult(result: unknown, options: ProjectionOptions = {}): string {
  const { instanceId = null, budgetBytes = TOOL_RESULT_MODEL_BYTES } = options
  const shown = shownPart(result)
  requireBudget(budgetBytes)
  const text = typeof shown === 'string' ? shown : JSON.stringify(shown ?? null)
  const originalBytes = Buffer.byteLength(text)
  if (originalBytes <= budgetBytes) return text
  const projection = {
    version: TOOL_RESULT_PROJECTION_VERSION,
    ...(instanceId && { sourceRef: `tool-result:v1:${instanceId}` }),
    sourceAvailable: Boolean(instanceId),
    originalBytes,
    budgetUnit: 'utf8_bytes',
    omitted: true,
    rangeUnit: 'utf16_code_units',
  }
  return encodeProjection(shown, projection, budgetBytes)
}

function encodeProjection(result: unknown, projection: Fields, budget: number): string {
  const limits = { text: 2048, items: 16 }
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const encoded = JSON.stringify({ projection, result: clip(result, limits, 0) })
    if (Buffer.byteLength(encoded) <= budget) return encoded
    limits.text = Math.max(24, Math.floor(limits.text / 2))
    limits.items = Math.max(1, Math.floor(limits.items / 2))
  }
  const message =
    'The protected receipt/error metadata exceeds this view. Retrieve the original result by sourceRef; this omission does not change its execution outcome.'
  return JSON.stringify({
    projection,
    projectionWarning: { code: 'tool_result_metadata_exceeds_budget', message },
  })
}

function clip(value: unknown, limits: Limits, depth: number): unknown {
  if (typeof value === 'string')
    return value.length <= limits.text ? value : textFragments(value, limits.text)
  if (typeof value !== 'object' || value === null) return value
  if (depth >= MAX_DEPTH) return { kind: 'omitted_nested_value' }
  if (Array.isArray(value)) {
    const { length } = value
    if (length <= limits.items) return value.map((item) => clip(item, limits, depth + 1))
    const first = Array.from({ length: Math.max(1, limits.items - 2) }, (_, index) => index)
    const shown = new Set([...first, Math.floor(length / 2), length - 1])
    const items = [...shown].map((index) => ({ index, value: clip(value[index], limits, depth + 1) }))
    return { kind: 'array_fragments', totalItems: length, items }
  }
  const entries = Object.entries(value)
  const important = entries.filter(([key]) => IMPORTANT_KEY.test(key))
  const texts = entries.filter(([key]) => TEXT_KEYS.has(key))
  const others = entries.filter(([key]) => !IMPORTANT_KEY.test(key) && !TEXT_KEYS.has(key))
  const shown = [...texts, ...others.slice(0, limits.items)]
  const omitted = others.length - limits.items
  return {
    ...Object.fromEntries(important),
    ...Object.fromEntries(shown.map(([key, member]) => [key, clip(member, limits, depth + 1)])),
    ...(omitted > 0 && { __omittedFields: omitted }),
  }
}

function textFragments(text: string, limit: number): Fields {
  const span = Math.max(8, Math.floor(limit / 3))
  const offsets = [0, Math.floor((text.length - span) / 2), text.length - span]
  return {
    kind: 'text_fragments',
    unit: 'utf16_code_units',
    totalChars: text.length,
    fragments: offsets.map((offset) => sliceToolResultText(text, offset, span)),
  }
}

/** Never cuts a character in two. */
export function sliceToolResultText(text: string, offset: number, length: number) {
  const wanted = Math.max(0, offset)
  const start = splitsPair(text, wanted) ? wanted - 1 : wanted
  const end = Math.min(text.length, wanted + length)
  return { offset: start, text: text.slice(start, splitsPair(text, end) ? end + 1 : end) }
}

const splitsPair = (text: string, at: number): boolean =>
  at > 0 && at < text.length && /[\uDC00-\uDFFF]/.test(text.charAt(at))

/** Cuts a view that was sent before to a smaller one. Null when the model could not get the rest back, or nothing is won. */
export function shrinkToolResultProjection(text: string, budgetBytes = MIN_BUDGET): string | null {
  requireBudget(budgetBytes)
  if (Buffer.byteLength(text) <= budgetBytes) return null
  const lines = text.split('\n')
  for (const [index, line] of lines.entries()) {
    const view = pageableView(line)
    if (!view) continue
    const others = Buffer.byteLength(text) - Buffer.byteLength(line)
    const budget = budgetBytes - others
    if (budget <= 0) return null
    const encoded = encodeProjection(view.result, view.projection, budget)
    if (Buffer.byteLength(encoded) > Math.min(budget, Buffer.byteLength(line) - 1)) return null
    return lines.with(index, encoded).join('\n')
  }
  return null
}

function pageableView(line: string): { projection: Fields; result: unknown } | undefined {
  if (!line.startsWith('{"projection":')) return undefined
  try {
    const { projection, ...view } = JSON.parse(line) as { projection: Fields; result?: unknown }
    const isPageable =
      projection.version === TOOL_RESULT_PROJECTION_VERSION &&
      projection.sourceAvailable === true &&
      'result' in view
    return isPageable ? { projection, result: view.result } : undefined
  } catch {
    return undefined
  }
}

function requireBudget(bytes: number): void {
  if (!Number.isSafeInteger(bytes) || bytes < MIN_BUDGET) throw new Error('Invalid tool result budget.')
}

const PREVIEW_BYTES = 8 * 1024
const PREVIEW_ITEMS = 100
/** A card needs most members of a record to show anything at all. */
const MIN_MEMBERS = 30
const TRUNCATION_MARKER = '…'
/** By these a card knows what became of the call, and where it leads. */
const KEPT_WHOLE = new Set(['ok', 'code', 'status', 'kind', 'path', 'title', 'artifactRefs'])
const MAX_KEPT_BYTES = 4 * 1024
/** Of a page or a hit of the web: a shortened address would lead elsewhere. */
const KEPT_OF_SOURCES = new Set(['url', 'status', 'errorCode'])

/** A result in its own form for the cards of pages, with long texts and lists cut short. */
export function toolResultPreview(given: unknown): unknown {
  const result = isRecord(given) ? withoutModelView(given) : given
  const fits = (value: unknown, bytes = PREVIEW_BYTES) =>
    Buffer.byteLength(JSON.stringify(value ?? null)) <= bytes
  if (fits(result)) return result
  const members = isRecord(result) ? Object.entries(result).filter(([key]) => KEPT_WHOLE.has(key)) : []
  const kept = fits(members, MAX_KEPT_BYTES) ? Object.fromEntries(members) : {}
  for (let maxLength = 4000; maxLength >= 30; maxLength = Math.floor(maxLength / 2)) {
    const cut = clipped(result, maxLength, Math.min(PREVIEW_ITEMS, Math.ceil(maxLength / 20)))
    const preview = isRecord(cut) ? { ...cut, ...kept } : cut
    if (fits(preview)) return preview
  }
  return { ...kept, ...sourcesOf(result), truncated: true }
}

const isSource = (value: unknown): value is Fields & { url: string } =>
  isRecord(value) && typeof value.url === 'string'
const isSourceList = (value: unknown): value is (Fields & { url: string })[] =>
  Array.isArray(value) && value.length > 0 && value.every(isSource)

/** With addresses so long that nothing else fits, each leads at least to its site. */
function sourcesOf(result: unknown): Fields {
  const lists = Object.entries(isRecord(result) ? result : {}).filter(([, member]) => isSourceList(member))
  const short = ({ url, status, errorCode }: Fields) => ({
    url: URL.canParse(String(url)) ? new URL(String(url)).origin : '',
    status,
    errorCode,
  })
  return Object.fromEntries(
    lists.map(([key, list]) => [key, (list as Fields[]).slice(0, MIN_MEMBERS).map(short)]),
  )
}

/** Most of what a model reads of a result stands there twice; of a refusal it alone says what was there instead. */
function withoutModelView({ modelView, ...result }: Fields): Fields {
  if (result.ok !== false || !isRecord(modelView)) return result
  const { candidates, current, content } = modelView
  return { ...result, candidates, current, content }
}

function clipped(value: unknown, maxLength: number, maxItems: number): unknown {
  if (typeof value === 'string')
    return value.length > maxLength
      ? sliceToolResultText(value, 0, maxLength).text + TRUNCATION_MARKER
      : value
  const inner = (member: unknown) => clipped(member, maxLength, maxItems)
  if (isSourceList(value)) return value.slice(0, MIN_MEMBERS).map(inner)
  if (Array.isArray(value)) return value.slice(0, maxItems).map(inner)
  if (!isRecord(value)) return value
  const members = Object.entries(value).slice(0, Math.max(MIN_MEMBERS, maxItems))
  const isWhole = (key: string) => isSource(value) && KEPT_OF_SOURCES.has(key)
  return Object.fromEntries(members.map(([key, member]) => [key, isWhole(key) ? member : inner(member)]))
}
