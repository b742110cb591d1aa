/** A decoded message as a page may have it. */
export type Plain<T> = T extends bigint
  ? number
  : T extends Uint8Array
    ? string
    : T extends readonly (infer Item)[]
      ? Plain<Item>[]
      : T extends object
        ? { [Key in keyof T as Key extends '$typeName' | '$unknown' ? never : Key]: Plain<T[Key]> }
        : T

/** Whole numbers of 64 bits become ordinary ones, bytes Base64 text; what only the decoder needs goes. */
export function plainifyProto<T>(value: T): Plain<T> {
  return plain(value) as Plain<T>
}

function plain(value: unknown): unknown {
  if (typeof value === 'bigint') return Number(value)
  if (value instanceof Uint8Array) return Buffer.from(value).toString('base64')
  if (Array.isArray(value)) return value.map(plain)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name]) => name !== '$typeName' && name !== '$unknown')
      .map(([name, member]) => [name, plain(member)]),
  )
}
