/**
 * Values between page and main process: JSON, with every Uint8Array carried as it is behind the text. The
 * three functions also run inside the page, where only their source text arrives: they use nothing from
 * outside themselves.
 */
export interface Packed {
  text: string
  bytes: Uint8Array[]
}

/** Where each Uint8Array was taken out of the value, and how long it is. */
type Taken = { path: (string | number)[]; length: number }

export function pack(value: unknown): Packed {
  const bytes: Uint8Array[] = []
  const taken: Taken[] = []
  const path: (string | number)[] = []
  // Copies only the branches that hold bytes; everything else goes to JSON as it is.
  const without = (field: unknown): unknown => {
    if (typeof field !== 'object' || field === null) return field
    if (field instanceof Uint8Array) {
      bytes.push(field)
      taken.push({ path: [...path], length: field.length })
      return null
    }
    const before = bytes.length
    const branch: [string | number, unknown][] = (
      Array.isArray(field) ? [...field.entries()] : Object.entries(field)
    ).map(([name, inner]) => {
      path.push(name)
      const rest = without(inner)
      path.pop()
      return [name, rest]
    })
    if (bytes.length === before) return field
    return Array.isArray(field) ? branch.map(([, inner]) => inner) : Object.fromEntries(branch)
  }
  const rest = without(value)
  return { text: JSON.stringify(bytes.length ? { taken, rest } : { rest }), bytes }
}

/** One block of bytes: the length of the text, the text, then the bytes one after another. */
export function join({ text, bytes }: Packed): Uint8Array<ArrayBuffer> {
  const encoded = new TextEncoder().encode(text)
  const whole = new Uint8Array(4 + encoded.length + bytes.reduce((sum, { length }) => sum + length, 0))
  new DataView(whole.buffer).setUint32(0, encoded.length)
  let at = 4
  for (const part of [encoded, ...bytes]) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

/** Reads what `pack` and `join` made: the text alone when there were no bytes, else the block. */
export function unpack(packed: string | Uint8Array): unknown {
  const start =
    typeof packed === 'string' ? 0 : 4 + new DataView(packed.buffer, packed.byteOffset).getUint32(0)
  const text = typeof packed === 'string' ? packed : new TextDecoder().decode(packed.subarray(4, start))
  const whole: { taken?: Taken[]; rest?: unknown } = JSON.parse(text)
  let at = start
  for (const { path, length } of whole.taken ?? []) {
    const bytes = packed.slice(at, (at += length))
    let holder = whole as Record<string | number, unknown>
    for (const [index, name] of ['rest', ...path].entries()) {
      if (index === path.length) holder[name] = bytes
      else holder = holder[name] as Record<string | number, unknown>
    }
  }
  return whole.rest
}
