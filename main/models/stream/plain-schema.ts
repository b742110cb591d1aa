type Schema = Record<string, unknown>

/**
 * The input of a tool in the few words that every server takes: many refuse a whole request for a single one that they don't
 * know, or can't turn into a grammar. What else a field has to be stands in its description, and the program checks it anyway.
 * At the top there is always one object.
 */
export function plainSchema(schema: Schema): Schema {
  const branches = (schema.oneOf ?? schema.anyOf) as Schema[] | undefined
  return plain(schema.type || !branches ? schema : merged(branches))
}

/** Whatever may be left out needs no null. */
function plain(schema: Schema, isOptional = false): Schema {
  const isTelling = (type: unknown) => !isOptional || type !== 'null'
  const { anyOf, oneOf = anyOf, ...rest } = schema
  const branches = ((oneOf ?? []) as Schema[]).filter(({ type }) => isTelling(type))
  if (branches.length === 1) return plain({ ...rest, ...branches[0] }, isOptional)

  const types = [schema.type ?? []].flat().filter(isTelling)
  const required = (schema.required ?? []) as string[]
  const fields = Object.entries((schema.properties ?? {}) as Record<string, Schema>)
  const words: Schema = {
    type: types.length > 1 ? types : types[0],
    description: [schema.description, limitInWords(schema)].filter(Boolean).join(' ') || undefined,
    enum: 'const' in schema ? [schema.const] : schema.enum,
    properties:
      schema.properties &&
      Object.fromEntries(fields.map(([name, field]) => [name, plain(field, !required.includes(name))])),
    required: required.length > 0 ? required : undefined,
    items: schema.items && plain(schema.items as Schema),
    anyOf: branches.length > 0 ? branches.map((branch) => plain(branch)) : undefined,
  }
  return Object.fromEntries(Object.entries(words).filter(([, value]) => value !== undefined))
}

/** More is no limit that a model comes near. */
const TELLING_NUMBER = 1_000_000

function limitInWords({ maxLength, maxItems, minimum = 0, maximum }: Schema): string | undefined {
  if (typeof maxLength === 'number') return `At most ${maxLength} characters.`
  if (typeof maxItems === 'number') return `At most ${maxItems}.`
  return Number(maximum) < TELLING_NUMBER ? `From ${String(minimum)} to ${String(maximum)}.` : undefined
}

/** Fields that only some branches have are free to leave out. */
function merged(branches: readonly Schema[]): Schema {
  const properties: Record<string, Schema> = {}
  for (const branch of branches)
    for (const [name, field] of Object.entries((branch.properties ?? {}) as Record<string, Schema>)) {
      const { const: own, ...rest } = field
      const { enum: before = [] } = properties[name] ?? {}
      if (own === undefined) properties[name] ??= field
      else properties[name] = { ...rest, enum: [...(before as unknown[]), own] }
    }
  const required = branches
    .map((branch) => (branch.required ?? []) as string[])
    .reduce((all, some) => all.filter((name) => some.includes(name)))
  return { type: 'object', properties, required }
}
