import { SaxesParser, type SaxesTagPlain } from 'saxes'
import { refuse } from './limits.ts'

/** Reads bytes that have to be text, and answers it with plain line ends. */
export function decodeText(bytes: Uint8Array): string {
  const text = decodeStrictly(bytes)
  if (text.includes('\0')) refuse('invalid_document')
  return withPlainLineEnds(text)
}

export const withPlainLineEnds = (text: string): string =>
  text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text

/** A backslash in Markdown only says that the next character is no markup, or that a line ends there, as two blanks do. */
export const withoutEscapes = (markdown: string): string =>
  markdown.replace(/\\([!-/:-@[-`{-~]|(?=\n))/g, '$1').replace(/ +\n/g, '\n')

function decodeStrictly(bytes: Uint8Array): string {
  const mark = ((bytes[0] ?? 0) << 8) | (bytes[1] ?? 0)
  const encoding = mark === 0xfffe ? 'utf-16le' : mark === 0xfeff ? 'utf-16be' : 'utf-8'
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    return refuse('invalid_document')
  }
}

/** The text of an entry that the document cannot do without. */
export function requireEntry(entries: ReadonlyMap<string, Uint8Array>, name: string): string {
  return decodeText(entries.get(name) ?? refuse('invalid_document'))
}

export interface XmlReader {
  /** Names come without their prefix, which every writer chooses for itself. */
  open?: (name: string, attribute: (name: string) => string | undefined) => void
  close?: (name: string) => void
  text?: (text: string) => void
}

/** Namespaces and line numbers would take half of the time. */
const WITHOUT_EXTRAS = { xmlns: false, position: false } as const

/** Walks through XML once. Entities that a document declares itself could grow without end, so none may. */
export function readXml(xml: string, { open, close, text }: XmlReader): void {
  // Most documents have no such mark at all, and finding that out is quick.
  const markAt = xml.indexOf('<!')
  if (markAt >= 0 && /<!(?:DOCTYPE|ENTITY)/i.test(xml.slice(markAt))) refuse('unsafe_archive')
  const parser = new SaxesParser(WITHOUT_EXTRAS)
  const path: string[] = []
  let tag: SaxesTagPlain
  const attribute = (wanted: string) => {
    for (const name in tag.attributes) if (localName(name) === wanted) return tag.attributes[name]
    return undefined
  }
  parser.on('opentag', (opened) => {
    tag = opened
    const name = localName(opened.name)
    path.push(name)
    open?.(name, attribute)
  })
  parser.on('closetag', () => {
    const name = path.pop()
    if (name !== undefined) close?.(name)
  })
  if (text) {
    parser.on('text', text)
    parser.on('cdata', text)
  }
  try {
    parser.write(xml).close()
  } catch {
    refuse('invalid_document')
  }
}

const localNames = new Map<string, string>()

/** Remembered, because a long document has millions of tags and a dozen names. */
function localName(name: string): string {
  let known = localNames.get(name)
  if (known === undefined) {
    known = name.slice(name.lastIndexOf(':') + 1)
    if (localNames.size < 1000) localNames.set(name, known)
  }
  return known
}
