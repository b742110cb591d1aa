/*
 * Lets the model read on in a result that it was shown shortened. A call names its source by
 * sourceRef; the stored result is looked up for this conversation, narrowed by a JSON pointer to
 * one text, and then either searched or paged. Offsets count UTF-16 code units of that narrowed
 * text, so they hold only for the same path.
 */
import { z } from 'zod'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { readShownResult, sliceToolResultText } from '../../assistant/record/index.ts'
import { defineTool, type ToolFactories } from '../catalogue/tool.ts'

/** As the model gets it in a result that was shown shortened. */
const SOURCE = /^tool-result:v1:([\w-]{1,128})$/

const MAX_CHARS = 4096
const USUAL_CHARS = 2048
const MAX_MATCHES = 3
/** Around what was found. */
const CONTEXT_CHARS = 64
const UNIT = 'utf16_code_units'

const readToolResult = (scope: ToolScope) =>
  defineTool({
    description:
      'Read on in a result that was shown shortened. Take sourceRef from it; page with nextOffset or search with query. path is a JSON pointer into the result.',
    input: z.strictObject({
      sourceRef: z.string(),
      path: z.string().default(''),
      query: z.string().max(1000).optional(),
      offset: z.int().min(0).default(0),
      maxChars: z.int().min(1).default(USUAL_CHARS),
    }),
    run({ sourceRef, path, query, offset, maxChars }) {
      const text = toolResultPathText(readSource(scope, sourceRef), path)
      // An offset past the end becomes the end, which gives an empty page or no matches instead of
      // an error.
      const from = Math.min(offset, text.length)
      const place = { sourceRef, path, unit: UNIT }
      // An empty query counts as none and leads to paging. A maxChars above MAX_CHARS is cut down,
      // not refused.
      return query
        ? { ...place, ...search(text, query, from) }
        : { ...place, ...page(text, from, Math.min(maxChars, MAX_CHARS)) }
    },
  })

/** What the model was shown of a call in this conversation, without what was never meant for it. */
function readSource({ database, sessionId }: ToolScope, sourceRef: string): unknown {
  const [, instanceId] = SOURCE.exec(sourceRef) ?? []
  if (!instanceId)
    throw new DocumentError(
      'invalid_tool_result_reference',
      'Take sourceRef from a result that was shown shortened.',
    )
  const found = database.read((db) => readShownResult(db, sessionId, instanceId))
  if (!found)
    throw new DocumentError('tool_result_unavailable', 'This result is not available. Call its tool again.')
  return found.result
}

/** The member that a JSON pointer names: a text as it is, anything else as JSON. */
export function toolResultPathText(result: unknown, path: string): string {
  // Splitting "/a~1b/0" gives an empty first piece, which is dropped, then "a~1b" and "0". The
  // empty path has no segments and names the whole result.
  let value = result
  const isPointer = path === '' || (path.startsWith('/') && !/~(?![01])/.test(path))
  for (const segment of isPointer ? path.split('/').slice(1) : [path]) {
    // The order matters: "~01" must become "~1". With ~0 replaced first it would end up as "/".
    const name = segment.replaceAll('~1', '/').replaceAll('~0', '~')
    // Only own members count, so "/toString" is not found. A malformed pointer enters the loop
    // once, just to be refused here.
    if (!isPointer || typeof value !== 'object' || value === null || !Object.hasOwn(value, name))
      throw new DocumentError(
        'tool_result_path_not_found',
        `The result has nothing at ${JSON.stringify(path)}.`,
      )
    value = (value as Record<string, unknown>)[name]
  }
  return typeof value === 'string' ? value : JSON.stringify(value ?? null)
}

function page(text: string, from: number, length: number) {
  const shown = sliceToolResultText(text, from, length)
  // Counts from the offset that the slice reports, so nextOffset continues where the shown text
  // really ends.
  const end = shown.offset + shown.text.length
  const hasMore = end < text.length
  return { ...shown, totalChars: text.length, hasMore, nextOffset: hasMore ? end : null }
}

function search(text: string, query: string, from: number) {
  const places: number[] = []
  // Collects up to four places, one more than is shown: the fourth only proves that there is more
  // and becomes nextOffset. Each search starts after the previous match, so "aa" in "aaaa" is
  // found at 0 and 2.
  for (let at = text.indexOf(query, from); at >= 0 && places.length <= MAX_MATCHES;)
    at = text.indexOf(query, places[places.push(at) - 1]! + query.length)
  const matches = places.slice(0, MAX_MATCHES).map((offset) => {
    const start = Math.max(0, offset - CONTEXT_CHARS)
    const context = sliceToolResultText(text, start, query.length + 2 * CONTEXT_CHARS)
    return { offset, contextOffset: context.offset, text: context.text }
  })
  return { matches, hasMore: places.length > MAX_MATCHES, nextOffset: places[MAX_MATCHES] ?? null }
}

export const resultTools: ToolFactories = { read_tool_result: readToolResult }
