import { crc32, deflateRawSync } from 'node:zlib'

export interface MadeEntry {
  name: string
  content: string | Uint8Array
  /** What the directory says instead of the truth. */
  unpackedBytes?: number
  method?: number
  /** Where the entry stands already, as part of another one. */
  inside?: number
}

/** An archive written byte by byte, for proofs with entries that no honest program would write. */
export function archiveOf(entries: readonly MadeEntry[], comment = ''): Buffer {
  const parts: Buffer[] = []
  const directory: Buffer[] = []
  let at = 0
  for (const { name, content, unpackedBytes, method = 8, inside } of entries) {
    const bytes = Buffer.from(content as string)
    const packed = method === 8 ? deflateRawSync(bytes) : bytes
    const path = Buffer.from(name)
    const local = Buffer.alloc(30)
    local.writeUInt32LE(0x04034b50, 0)
    local.writeUInt16LE(method, 8)
    local.writeUInt16LE(path.length, 26)
    const header = Buffer.alloc(46)
    header.writeUInt32LE(0x02014b50, 0)
    header.writeUInt16LE(method, 10)
    header.writeUInt32LE(crc32(bytes), 16)
    header.writeUInt32LE(packed.length, 20)
    header.writeUInt32LE(unpackedBytes ?? bytes.length, 24)
    header.writeUInt16LE(path.length, 28)
    header.writeUInt32LE(inside ?? at, 42)
    directory.push(header, path)
    if (inside !== undefined) continue
    parts.push(local, path, packed)
    at += 30 + path.length + packed.length
  }
  const end = Buffer.alloc(22)
  end.writeUInt32LE(0x06054b50, 0)
  end.writeUInt16LE(entries.length, 8)
  end.writeUInt16LE(entries.length, 10)
  end.writeUInt32LE(Buffer.concat(directory).length, 12)
  end.writeUInt32LE(at, 16)
  end.writeUInt16LE(Buffer.byteLength(comment), 20)
  return Buffer.concat([...parts, ...directory, end, Buffer.from(comment)])
}

/** A word processor's file with the given body, as XML. */
export const docxOf = (body: string, styles?: string, notes?: string): Buffer =>
  archiveOf([
    { name: '[Content_Types].xml', content: '<Types/>' },
    { name: 'word/document.xml', content: `<w:document><w:body>${body}</w:body></w:document>` },
    ...(notes ? [{ name: 'word/footnotes.xml', content: `<w:footnotes>${notes}</w:footnotes>` }] : []),
    ...(styles ? [{ name: 'word/styles.xml', content: `<w:styles>${styles}</w:styles>` }] : []),
  ])
