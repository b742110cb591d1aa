/**
 * The binary form of DevTools messages, a small part of CBOR. Every map and array stands in an envelope
 * (tag 24 and a 32-bit byte length), binary fields are byte strings tagged 22, which saves base64 both
 * ways, and untagged byte strings hold UTF-16 text.
 */
const ENVELOPE = 0xd8
const ENVELOPE_HEAD = 7
const BINARY = 0xd6
const MAP = 0xbf
const LIST = 0x9f
const END = 0xff
const FALSE = 0xf4
const TRUE = 0xf5
const NULL = 0xf6
const DOUBLE = 0xfb

export function encode(message: object): Buffer {
  const parts: Uint8Array[] = []
  let size = 0
  const put = (part: Uint8Array) => {
    parts.push(part)
    size += part.length
  }
  const head = (major: number, count: number) => {
    if (count < 24) return put(Uint8Array.of((major << 5) | count))
    if (count < 256) return put(Uint8Array.of((major << 5) | 24, count))
    const long = Buffer.allocUnsafe(5)
    long[0] = (major << 5) | 26
    long.writeUInt32BE(count, 1)
    put(long)
  }
  const text = (value: string) => {
    const bytes = Buffer.from(value, 'utf8')
    head(3, bytes.length)
    put(bytes)
  }
  const enveloped = (open: number, write: () => void) => {
    const envelope = Buffer.from([ENVELOPE, 0x18, 0x5a, 0, 0, 0, 0])
    put(envelope)
    const before = size
    put(Uint8Array.of(open))
    write()
    put(Uint8Array.of(END))
    envelope.writeUInt32BE(size - before, 3)
  }
  const item = (value: unknown) => {
    if (value === null || value === undefined) put(Uint8Array.of(NULL))
    else if (typeof value === 'boolean') put(Uint8Array.of(value ? TRUE : FALSE))
    else if (typeof value === 'string') text(value)
    else if (typeof value === 'number') {
      if (Number.isInteger(value) && Math.abs(value) < 2 ** 31) {
        head(value < 0 ? 1 : 0, value < 0 ? -1 - value : value)
      } else {
        const double = Buffer.allocUnsafe(9)
        double[0] = DOUBLE
        double.writeDoubleBE(value, 1)
        put(double)
      }
    } else if (value instanceof Uint8Array) {
      put(Uint8Array.of(BINARY))
      head(2, value.length)
      put(value)
    } else if (Array.isArray(value)) enveloped(LIST, () => value.forEach(item))
    else {
      enveloped(MAP, () => {
        for (const [name, field] of Object.entries(value)) {
          if (field === undefined) continue
          text(name)
          item(field)
        }
      })
    }
  }
  item(message)
  return Buffer.concat(parts, size)
}

/** The length of the message that starts the buffer, or Infinity while its head is incomplete. */
export function messageLength(buffer: Buffer): number {
  return buffer.length < ENVELOPE_HEAD ? Infinity : ENVELOPE_HEAD + buffer.readUInt32BE(3)
}

/** Binary fields of the result are views into `buffer`. */
export function decode(buffer: Buffer): unknown {
  let at = 0
  const count = (info: number): number => {
    if (info < 24) return info
    if (info === 24) return buffer.readUInt8(at++)
    const size = info === 25 ? 2 : info === 26 ? 4 : 8
    at += size
    return size === 8 ? Number(buffer.readBigUInt64BE(at - 8)) : buffer.readUIntBE(at - size, size)
  }
  const skipText = () => {
    const length = count(buffer.readUInt8(at++) & 31)
    at += length
  }
  const item = (): unknown => {
    const first = buffer.readUInt8(at++)
    const major = first >> 5
    const info = first & 31
    if (first === ENVELOPE) {
      at += ENVELOPE_HEAD - 1
      return item()
    }
    if (first === BINARY) {
      const length = count(buffer.readUInt8(at++) & 31)
      at += length
      return buffer.subarray(at - length, at)
    }
    if (first === MAP) {
      const map: Record<string, unknown> = {}
      while (buffer[at] !== END) {
        const name = String(item())
        // A page's large message comes here a second time, as text: reading that would hold up everything else.
        if (name === 'postData') skipText()
        else map[name] = item()
      }
      at++
      return map
    }
    if (first === LIST) {
      const list: unknown[] = []
      while (buffer[at] !== END) list.push(item())
      at++
      return list
    }
    if (first === FALSE || first === TRUE) return first === TRUE
    if (first === NULL) return null
    if (first === DOUBLE) {
      at += 8
      return buffer.readDoubleBE(at - 8)
    }
    const n = count(info)
    if (major === 0) return n
    if (major === 1) return -1 - n
    if (major > 3) throw new Error(`Unexpected byte 0x${first.toString(16)} in a message of the browser`)
    at += n
    return buffer.toString(major === 3 ? 'utf8' : 'utf16le', at - n, at)
  }
  return item()
}
