import { jsonrepair } from 'jsonrepair'
import { z } from 'zod'
import { parsedJson } from '../../../shared/json.ts'

/** Prose may be full of braces, and only so many of them are tried. */
const BEGINNINGS = 50

/**
 * What a model was asked for, wherever it stands in its answer: the last object that fits and says something, since many
 * show an example or a draft before. Only when there is none is the answer mended, since mending makes something of any
 * text. Throws what is wrong with the best find.
 */
export function extractAndParseJson<Wanted>(answer: string, schema: z.ZodType<Wanted>): Wanted {
  const text = answer.split('</think>').at(-1)!
  let misfit: z.ZodError | undefined
  const listed = schema.safeParse(listAlone(text, schema))
  if (!listed.error) return listed.data
  const fitting: Wanted[] = []
  /** Behind the last of these. */
  let end = 0
  let left = BEGINNINGS
  for (const { index } of text.matchAll(/\{/g)) {
    // A part of one that fits.
    if (index < end) continue
    if (left-- === 0) break
    const found = parsedObjectAt(text, index)
    if (!found) continue
    const { data, error } = schema.safeParse(found.value)
    misfit ??= error
    if (error) continue
    fitting.push(data)
    end = found.end
  }
  const said = fitting.findLast((data) => !isEmpty(data))
  if (said !== undefined) return said
  for (const { index } of [...text.slice(end).matchAll(/\{/g)].slice(0, BEGINNINGS)) {
    const found = mendedObjectAt(text, end + index)
    if (found === undefined) continue
    const { data, error } = schema.safeParse(found)
    if (!error) return data
    misfit ??= error
  }
  if (fitting.length > 0) return fitting.at(-1)!
  if (!misfit) throw new SyntaxError('The answer holds no object.')
  const [issue] = misfit.issues
  throw new SyntaxError(`${issue?.path.join('.')}: ${issue?.message}`)
}

/** Nothing but empty lists. */
const isEmpty = (data: unknown): boolean =>
  Object.values(data as object).every((value) => Array.isArray(value) && value.length === 0)

/** Asked for an object that holds one list, some models answer the list alone. */
function listAlone(text: string, schema: z.ZodType): unknown {
  const [field, ...others] = schema instanceof z.ZodObject ? Object.keys(schema.shape) : []
  const [, list] = /^\s*(?:```\w*\s*)?(\[[^]*\])\s*(?:```\s*)?$/.exec(text) ?? []
  const found = list && !others.length ? (parsedJson(list) ?? repaired(list)) : undefined
  return field && Array.isArray(found) ? { [field]: found } : undefined
}

function parsedObjectAt(text: string, beginning: number): { value: unknown; end: number } | undefined {
  let depth = 0
  let isInString = false
  for (let at = beginning; at < text.length; at++) {
    const character = text[at]
    if (isInString) {
      if (character === '\\') at++
      else if (character === '"') isInString = false
    } else if (character === '"') isInString = true
    else if (character === '{') depth++
    else if (character === '}' && --depth === 0) {
      const value = parsedJson(text.slice(beginning, at + 1))
      return value === undefined ? undefined : { value, end: at + 1 }
    }
  }
  return undefined
}

function mendedObjectAt(text: string, beginning: number): unknown {
  const end = text.lastIndexOf('}') + 1
  const span = text.slice(beginning, end > beginning ? end : undefined)
  return repaired(span) ?? repaired(withEscapedQuotes(span))
}

/** What follows the quote that ends a string. Behind a quote of the author's the sentence goes on. */
const AFTER_VALUE = /^\s*(?:[}\]]|$|,\s*(?:["{[]|-?\d|true\b|false\b|null\b))/
const AFTER_KEY = /^\s*:/

/** For texts in which somebody speaks: `"She said "no", and left."` */
function withEscapedQuotes(json: string): string {
  let result = ''
  let end: RegExp | undefined
  for (let at = 0; at < json.length; at++) {
    const character = json[at]!
    if (character === '\\') result += character + (json[++at] ?? '')
    else if (character !== '"') result += character
    else if (!end) {
      const isKey =
        /[{,]\s*$/.test(json.slice(Math.max(0, at - 20), at)) && /^"[^"]*"\s*:/.test(json.slice(at, at + 80))
      end = isKey ? AFTER_KEY : AFTER_VALUE
      result += character
    } else if (end.test(json.slice(at + 1, at + 40))) {
      end = undefined
      result += character
    } else result += '\\"'
  }
  return result
}

function repaired(text: string): unknown {
  try {
    return parsedJson(jsonrepair(text))
  } catch {
    return undefined
  }
}
