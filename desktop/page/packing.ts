/**
 * Values between page and main process: JSON, with every Uint8Array carried as it is behind the text, unless it is so
 * small that it goes along as text: each key that an author presses sends a few bytes, and they must not cost it a way of
 * their own. The three functions also run inside the page, where only their source text arrives: they use nothing from
 * outside themselves.
 */
interface Packed {
  text: string
  bytes: Uint8Array[]
  /** What a page hands over without reading it: these arrive as bytes, behind the others. */
  files: Blob[]
}

/** Where a Uint8Array was taken out of the value, and how long it is. A small one stands here itself. */
interface Taken {
  path: string[]
  length: number
  small?: string
}

export function pack(value: object): Packed {
  const mostAsText = 4096
  const bytes: Uint8Array[] = []
  const files: Blob[] = []
  const taken: Taken[] = []
  const takenFiles: Taken[] = []
  // Copies only the branches that hold bytes; everything else goes to JSON as it is.
  const without = (field: object, path: string[]): unknown => {
    if (field instanceof Uint8Array) {
      const { length } = field
      if (length <= mostAsText) {
        taken.push({ path: [...path], length, small: btoa(String.fromCharCode(...field)) })
      } else {
        bytes.push(field)
        taken.push({ path: [...path], length })
      }
      return null
    }
    if (field instanceof Blob) {
      files.push(field)
      takenFiles.push({ path: [...path], length: field.size })
      return null
    }
    const fields = field as Record<string, unknown>
    let copy: Record<string, unknown> | undefined
    for (const name of Object.keys(fields)) {
      const inner = fields[name]
      if (typeof inner !== 'object' || inner === null) continue
      path.push(name)
      const rest = without(inner, path)
      path.pop()
      if (rest === inner) continue
      copy ??= (Array.isArray(field) ? [...field] : { ...field }) as Record<string, unknown>
      copy[name] = rest
    }
    return copy ?? field
  }
  const rest = without(value, [])
  const all = [...taken, ...takenFiles]
  return { text: JSON.stringify(all.length ? { taken: all, rest } : { rest }), bytes, files }
}

/** One block of bytes: the length of the text, the text, then the bytes one after another. Files are to follow. */
export function join({ text, bytes }: Omit<Packed, 'files'>): Uint8Array<ArrayBuffer> {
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

/** Reads what `pack` made: its text alone when no bytes follow, else the block that `join` made. */
export function unpack(packed: string | Uint8Array): unknown {
  const isText = typeof packed === 'string'
  let at = isText ? 0 : 4 + new DataView(packed.buffer, packed.byteOffset).getUint32(0)
  const bytes = isText ? new Uint8Array() : packed
  const whole = JSON.parse(isText ? packed : new TextDecoder().decode(bytes.subarray(4, at)))
  for (const { path, length, small } of (whole.taken ?? []) as Taken[]) {
    const place: string[] = ['rest', ...path]
    const name = place.pop()!
    const holder = place.reduce((field, inner) => field[inner], whole)
    // A copy, so that its buffer holds nothing but these bytes.
    holder[name] =
      small === undefined
        ? new Uint8Array(bytes.subarray(at, (at += length)))
        : Uint8Array.from(atob(small), (character) => character.charCodeAt(0))
  }
  return whole.rest
}
