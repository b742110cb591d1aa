import { isRecord } from '../../../shared/json.ts'

type Schema = Record<string, unknown>

/**
 * Rules for single values. The program judges them itself when a call comes back, and servers refuse a whole request for one
 * that they can't turn into a grammar.
 */
const UNSENT = [
  'propertyNames',
  'pattern',
  'format',
  'default',
  'minLength',
  'maxLength',
  'minItems',
  'maxItems',
]
const INNER = ['items', 'additionalProperties', 'anyOf', 'oneOf']

/** A tool's input as every server takes it: one object at the top, and below it only what its fields are. */
export function plainSchema(schema: Schema): Schema {
  const branches = (schema.oneOf ?? schema.anyOf) as Schema[] | undefined
  return plain(schema.type || !branches ? schema : merged(branches)) as Schema
}

function plain(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(plain)
  if (!isRecord(schema)) return schema
  const entries = Object.entries(schema).flatMap(([word, value]): [string, unknown][] => {
    if (UNSENT.includes(word)) return []
    if (word === 'const') return [['enum', [value]]]
    // Fields of any kind: some servers want to know the type wherever a schema stands.
    if (word === 'additionalProperties' && isRecord(value) && !Object.keys(value).length)
      return [[word, true]]
    if (word === 'properties')
      return [
        [word, Object.fromEntries(Object.entries(value as Schema).map(([name, of]) => [name, plain(of)]))],
      ]
    return [[word, INNER.includes(word) ? plain(value) : value]]
  })
  const description = [schema.description, limitInWords(schema)].filter(Boolean).join(' ')
  return { ...Object.fromEntries(entries), ...(description && { description }) }
}

function limitInWords({ maxLength, maxItems }: Schema): string | undefined {
  if (typeof maxLength === 'number') return `At most ${maxLength} characters.`
  return typeof maxItems === 'number' ? `At most ${maxItems}.` : undefined
}

/** Fields that only some branches have are free to leave out. */
function merged(branches: readonly Schema[]): Schema {
  const properties: Record<string, Schema> = {}
  for (const branch of branches)
    for (const [name, rule] of Object.entries((branch.properties ?? {}) as Record<string, Schema>)) {
      const { const: own, ...rest } = rule
      const before = properties[name]
      properties[name] =
        own === undefined
          ? (before ?? rule)
          : { ...rest, enum: [...((before?.enum ?? []) as unknown[]), own] }
    }
  const required = branches
    .map((branch) => (branch.required ?? []) as string[])
    .reduce((all, some) => all.filter((name) => some.includes(name)))
  return { type: 'object', properties, required, additionalProperties: false }
}
