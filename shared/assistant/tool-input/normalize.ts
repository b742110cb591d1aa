/*
 * Walks an input and its JSON schema side by side and builds a corrected value, along with lists
 * of what could not be judged, was ignored or was renamed. `visit` settles one value at a time:
 * nulls and blanks first, then text and numbers, then literals, and last lists, unions or objects,
 * for whose members it calls itself. The lists belong to one call and its inner functions share
 * them, so a step that is tried and given up must take back what it has added. The helpers below
 * hold no state: `isType` asks a rule itself, `acceptsType` looks through its unions as well.
 */
import { asObject } from './repair.ts'

/**
 * Models send arguments that are nearly right: a number as text, one object where a list is expected, `project_id` for
 * `projectId`. They are repaired by the tool's own schema before it judges them. Nothing is invented: a value is only
 * converted, renamed, wrapped or dropped.
 */
export type JsonSchema = Readonly<Record<string, unknown>>
export type FieldPath = readonly (string | number)[]

interface NormalizedToolInput {
  value: unknown
  /** With one of them the input can't be judged at all. */
  issues: { path: FieldPath; message: string }[]
  ignoredFields: string[]
  renamedFields: string[]
}

/**
 * Counted in steps of the path. Stepping into a branch of a union adds none.
 */
const MAX_DEPTH = 64
const MAX_NOTICES = 10
/**
 * A symbol, so that no value from JSON can equal it. `visit` returns it only for optional values,
 * and only `visitFields` passes those, so it never gets into the result.
 */
const DROPPED = Symbol('dropped')
const SAFE_NAME = /^[A-Za-z_][A-Za-z0-9_]{0,63}$/

type JsonType = 'null' | 'boolean' | 'number' | 'string' | 'array' | 'object'

export function normalizeToolInput(input: unknown, schema: JsonSchema | undefined): NormalizedToolInput {
  const issues: NormalizedToolInput['issues'] = []
  const ignoredFields: string[] = []
  const renamedFields: string[] = []
  // Each list stops at ten entries without a word. `issues` has no such limit, since each of them
  // counts.
  const note = (list: string[], text: string) => list.length < MAX_NOTICES && list.push(text)

  function visit(given: unknown, expected: unknown, path: FieldPath, isOptional: boolean): unknown {
    const rule = asObject(expected)
    const branches = rule && alternatives(rule)
    // A rule with neither a type nor branches, such as a bare `enum`, leaves its value as it came.
    if (path.length > MAX_DEPTH || !rule || !(rule.type || branches)) return given
    let value = given
    if (isOptional && value === null && !acceptsType(rule, 'null')) return DROPPED
    if (typeof value === 'string') {
      // Blank text goes only where the schema would refuse an empty one: ' ' is dropped under
      // `minLength: 1`, while '' stays in a plain string field.
      if (isOptional && value.trim() === '' && !acceptsBlank(rule)) return DROPPED
      if (!acceptsType(rule, 'string')) value = fromText(value, rule, path)
    } else if (
      typeof value === 'number' &&
      Number.isFinite(value) &&
      acceptsType(rule, 'string') &&
      !acceptsType(rule, 'number')
    ) {
      value = String(value)
    }
    value = meantBy(value, rule)
    // One value for a list is first converted as an item and only then tested, so 7 for a list of
    // strings becomes '7', fits, and is returned as ['7'].
    if (!Array.isArray(value) && isType(rule, 'array') && rule.items) {
      const lists = [issues, ignoredFields, renamedFields]
      const lengths = lists.map(({ length }) => length)
      const only = visit(value, rule.items, [...path, 0], false)
      if (matchesBranch(rule.items, only)) return [only]
      // It was no item of the list, so nothing that was said about one holds.
      lists.forEach((list, index) => (list.length = lengths[index]!))
    }
    if (branches) {
      const fitting = branches.filter((branch) => matchesBranch(branch, value))
      const lists = branches.filter((branch) => isType(branch, 'array'))
      // Foreign means that no branch takes even the type. A lone object for a union of string and
      // list then goes to the list branch, where it can be wrapped. With several fitting branches
      // nothing is chosen and the value stays.
      const isForeign = fitting.length === 0 && !acceptsType(rule, valueType(value))
      const branch = isForeign && lists.length === 1 ? lists[0] : fitting.length === 1 ? fitting[0] : null
      return branch ? visit(value, branch, path, false) : value
    }
    if (Array.isArray(value))
      return isType(rule, 'array') && rule.items
        ? value.map((item, index) => visit(item, rule.items, [...path, index], false))
        : value
    const fields = asObject(value)
    return fields && isType(rule, 'object') ? visitFields(fields, rule, path) : value
  }

  function fromText(text: string, rule: JsonSchema, path: FieldPath): unknown {
    const trimmed = text.trim()
    const lower = trimmed.toLowerCase()
    if (acceptsType(rule, 'boolean') && (lower === 'true' || lower === 'false')) return lower === 'true'
    // Must come before the parsing: for an object that needs only `title`, the text '2' is to
    // become { title: '2' }, not the number 2. Text that starts with a brace is taken for the
    // object itself.
    const only = onlyWantedText(rule)
    if (only && !trimmed.startsWith('{')) return { [only]: text }
    try {
      const value: unknown = JSON.parse(trimmed)
      // Parsed text counts only if its type is wanted: 'null' for a number stays text, and the
      // schema judges it.
      return acceptsType(rule, valueType(value)) ? value : text
    } catch {
      const isStructured = acceptsType(rule, 'array') || acceptsType(rule, 'object')
      if (isStructured && /^[[{]/.test(trimmed))
        issues.push({ path, message: 'Invalid JSON: provide a complete JSON array or object.' })
      return text
    }
  }

  function visitFields(fields: Record<string, unknown>, rule: JsonSchema, path: FieldPath): unknown {
    const properties = asObject(rule.properties)
    const required = new Set(Array.isArray(rule.required) ? rule.required : [])
    const kept: [string, unknown][] = []
    for (const [received, value] of Object.entries(fields)) {
      let name = received
      if (properties && !Object.hasOwn(properties, received)) {
        const alike = Object.keys(properties).filter((known) => folded(known) === folded(received))
        // Two known fields can fold to the same name, as `a_b` and `aB` do. The value is then left
        // out and reported, because choosing one would be a guess.
        if (alike.length > 1) {
          const message = 'Ambiguous field name; use the exact schema field.'
          issues.push({ path: [...path, received], message })
          continue
        }
        if (alike[0] !== undefined) {
          name = alike[0]
          note(renamedFields, `${formatIssuePath([...path, received])} → ${name}`)
          // A field sent under its exact name wins over its variant, wherever either stands. The
          // renaming is noted all the same.
          if (Object.hasOwn(fields, name)) continue
        }
      }
      const field =
        properties && Object.hasOwn(properties, name) ? properties[name] : asObject(rule.additionalProperties)
      if (!field) {
        // With `properties` given, unknown fields survive only if `additionalProperties` is true
        // or a schema; when it is absent they are dropped and noted.
        if (rule.additionalProperties === true || !properties) kept.push([name, value])
        else
          note(ignoredFields, formatIssuePath([...path, SAFE_NAME.test(received) ? received : '<unknown>']))
        continue
      }
      // A required field is visited as not optional, so its null or blank stays for the schema to
      // refuse instead of vanishing.
      const visited = visit(value, field, [...path, name], !required.has(name))
      if (visited !== DROPPED) kept.push([name, visited])
    }
    return Object.fromEntries(kept)
  }

  return { value: visit(input, schema, [], false), issues, ignoredFields, renamedFields }
}

/** `items[0].summary` */
export const formatIssuePath = (path: FieldPath): string =>
  path.map((part, index) => (typeof part === 'number' ? `[${part}]` : index ? `.${part}` : part)).join('')

/**
 * Whether an empty string would pass: for a union one willing branch is enough, otherwise length,
 * `enum`, `const` and `pattern` must all allow it.
 */
export function acceptsBlank(schema: unknown): boolean {
  const rule = asObject(schema)
  if (!rule) return false
  const branches = alternatives(rule)
  if (branches) return branches.some(acceptsBlank)
  return (
    acceptsType(rule, 'string') &&
    !(typeof rule.minLength === 'number' && rule.minLength > 0) &&
    (!Array.isArray(rule.enum) || rule.enum.includes('')) &&
    (rule.const === undefined || rule.const === '') &&
    (typeof rule.pattern !== 'string' || new RegExp(rule.pattern, 'u').test(''))
  )
}

/** Whether a value is of the branch's kind: its type, and the literals by which objects are told apart. */
export function matchesBranch(schema: unknown, given: unknown): boolean {
  const rule = asObject(schema)
  if (!rule || !acceptsType(rule, valueType(given))) return false
  const value = meantBy(given, rule)
  if (rule.const !== undefined && value !== rule.const) return false
  if (Array.isArray(rule.enum) && !rule.enum.includes(value)) return false
  const fields = asObject(value)
  const required = Array.isArray(rule.required) ? rule.required : []
  return (
    !fields ||
    Object.entries(asObject(rule.properties) ?? {}).every(([name, property]) => {
      // A missing field rules no branch out, so an object without its `kind` can fit several
      // branches and is then left alone.
      if (!required.includes(name) || !Object.hasOwn(fields, name)) return true
      const literals = literalsOf(asObject(property) ?? {})
      return !literals.length || literals.includes(meantBy(fields[name], asObject(property)!))
    })
  )
}

/** The one field that an object must have, where a text can stand for the whole: an option is its label. */
function onlyWantedText(rule: JsonSchema): string | undefined {
  const [only, ...others] = Array.isArray(rule.required) ? (rule.required as string[]) : []
  if (only === undefined || others.length || !isType(rule, 'object')) return undefined
  const field = asObject(asObject(rule.properties)?.[only])
  return field && acceptsType(field, 'string') && !literalsOf(field).length ? only : undefined
}

const meantBy = (given: unknown, rule: JsonSchema): unknown =>
  typeof given === 'string' ? literalFor(given, rule) : given

/**
 * Only a single match replaces the text. 'Create ' becomes `create`, but 'a' stays as sent where
 * both `A` and `a` exist, and 'en' would stay between `en-US` and `en-GB`.
 */
function literalFor(text: string, rule: JsonSchema): string {
  const lower = text.trim().toLowerCase()
  const known = literalsOf(rule).filter((literal): literal is string => typeof literal === 'string')
  const alike = known.filter((literal) => literal.toLowerCase() === lower)
  // `ja` for `ja-JP`
  const begun = alike.length
    ? alike
    : known.filter((literal) => literal.toLowerCase().startsWith(`${lower}-`))
  return begun.length === 1 && begun[0] !== undefined ? begun[0] : text
}

const literalsOf = (rule: JsonSchema): unknown[] =>
  Array.isArray(rule.enum) ? rule.enum : rule.const === undefined ? [] : [rule.const]

function alternatives(rule: JsonSchema): JsonSchema[] | undefined {
  const branches = rule.anyOf ?? rule.oneOf
  return Array.isArray(branches) ? (branches as JsonSchema[]) : undefined
}

/**
 * Where there are branches they alone decide, and a type beside them is not asked.
 */
function acceptsType(rule: JsonSchema, type: JsonType): boolean {
  return alternatives(rule)?.some((branch) => acceptsType(branch, type)) ?? isType(rule, type)
}

/**
 * `type` may be one name or a list. An `integer` counts as a number here, so 2.5 passes this test
 * and is left to the schema.
 */
const isType = (rule: JsonSchema, type: JsonType): boolean =>
  [rule.type].flat().some((named) => named === type || (named === 'integer' && type === 'number'))

function valueType(value: unknown): JsonType {
  if (value === null || value === undefined) return 'null'
  return Array.isArray(value) ? 'array' : (typeof value as JsonType)
}

const folded = (name: string): string => name.replaceAll('_', '').toLowerCase()
