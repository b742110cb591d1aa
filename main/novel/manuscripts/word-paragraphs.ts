import { refuse } from './limits.ts'
import { symbolOf } from './symbols.ts'
import { readXml, requireEntry, type XmlReader } from './texts.ts'

type Entries = ReadonlyMap<string, Uint8Array>
type Attribute = Parameters<NonNullable<XmlReader['open']>>[1]

export interface WordParagraph {
  text: string
  /** Its place in the outline, from 0; null without one. */
  level: number | null
  /** What the program has put together itself from the headings. */
  isContents: boolean
  /** Has the style that programs keep for the title of the whole book. */
  isBookTitle: boolean
  /** Has italics, links or pictures. */
  hasLook: boolean
  /** Its whole text leads elsewhere. */
  isLink: boolean
  /** Stands in a table or holds a box, where an empty one means nothing. */
  isInside: boolean
  /** The notes that it refers to. */
  notes: readonly string[]
}

/** Long documents have hundreds of thousands of paragraphs, so each is made once and filled while it is read. */
interface OpenParagraph extends WordParagraph {
  style?: string
  /** Its own place in the outline; null when it says something that is no level. */
  ownLevel?: number | null
  /** The next one continues it: its author has deleted its end, or it is a large first letter. */
  hasNoEnd: boolean
  /** How much of its text leads elsewhere. */
  linked: number
}

/**
 * The paragraphs of a document in their order, empty ones too. With `notes` it is read as its author sees it: as a
 * manuscript. Reference books are stored as they were always read.
 */
export function readWordParagraphs(entries: Entries, notes?: WordNotes): readonly WordParagraph[] {
  requireEntry(entries, '[Content_Types].xml')
  const document = readPart(entries, 'document') ?? refuse('invalid_document')
  const styles = readPart(entries, 'styles')
  return readDocument(document, styles === undefined ? usualStyle : readStyles(styles), notes)
}

/** Saved in a browser, a document has its text in "word/document2.xml", and its other parts likewise. */
function readPart(entries: Entries, name: string): string | undefined {
  const usual = `word/${name}.xml`
  const numbered = new RegExp(`^word/${name}\\d+\\.xml$`)
  const path = entries.has(usual) ? usual : [...entries.keys()].find((other) => numbered.test(other))
  return path && requireEntry(entries, path)
}

/**
 * What Word keeps for the record or for older readers, not for the page: deleted text, the place that moved text
 * has left, earlier formats, and a second copy of whatever an old reader cannot draw. Tab stops are no tabs.
 */
const UNSEEN = new Set(['del', 'moveFrom', 'Fallback', 'pPrChange', 'rPrChange', 'tabs'])
const MARKS: ReadonlyMap<string, string> = new Map([
  ['tab', '\t'],
  ['br', '\n'],
  ['cr', '\n'],
  ['noBreakHyphen', '\u2011'],
])

function readDocument(xml: string, styleOf: StyleOf, notes: WordNotes | undefined): OpenParagraph[] {
  const paragraphs: OpenParagraph[] = []
  /** A text box stands inside a paragraph and has paragraphs of its own. */
  const open: OpenParagraph[] = []
  /** The innermost one. */
  let current: OpenParagraph | undefined
  let body: 'before' | 'inside' | 'after' = 'before'
  let unseenDepth = 0
  let tables = 0
  let isText = false
  let isField = false
  let isLink = false
  let isProperties = false
  /** Of the stretch that is being read. */
  let isItalic = false
  /** How a word is read: in the file it comes before the word, on the page it stands above. */
  let reading = { from: 0, text: '' }

  const openParagraph = () => {
    // Those around it were marked when this one began.
    if (current) current.isInside = true
    const before = paragraphs.at(-1)?.hasNoEnd && open.length === 0 ? paragraphs.pop() : undefined
    const paragraph: OpenParagraph = {
      text: before?.text ?? '',
      level: null,
      isContents: false,
      isBookTitle: false,
      hasLook: before?.hasLook ?? false,
      isLink: false,
      linked: before?.linked ?? 0,
      isInside: tables > 0 || open.length > 0,
      notes: before?.notes ?? NONE,
      hasNoEnd: false,
    }
    paragraphs.push(paragraph)
    open.push(paragraph)
    current = paragraph
  }
  const openInside = (paragraph: OpenParagraph, name: string, attribute: Attribute) => {
    switch (name) {
      case 't':
        isText = true
        return
      case 'pPr':
        isProperties = true
        return
      case 'pStyle':
        paragraph.style ??= attribute('val') ?? ''
        return
      case 'outlineLvl':
        paragraph.ownLevel ??= levelFrom(attribute('val'))
        return
      case 'framePr':
        // A large first letter stands in a paragraph of its own.
        if (notes && /^(?:drop|margin)$/.test(attribute('dropCap') ?? '')) paragraph.hasNoEnd = true
        return
      case 'rStyle':
        if (!isProperties) isItalic = styleOf(attribute('val') ?? '').isItalic
        return
      case 'i':
        if (!isProperties) isItalic = isOn(attribute)
        return
      case 'hyperlink':
        // Those without an id lead to another place in the document, as in a table of contents.
        isLink = attribute('id') !== undefined
        paragraph.hasLook ||= isLink
        return
      case 'instrText':
        isField = true
        return
      case 'fldSimple':
        paragraph.hasLook ||= OUTWARD_LINK.test(attribute('instr') ?? '')
        return
      case 'pic':
      case 'imagedata':
      case 'chart':
      case 'relIds':
        paragraph.hasLook = true
        return
      case 'rt':
        reading = { from: paragraph.text.length, text: '' }
        return
      case 'sym':
        if (notes)
          paragraph.text += symbolOf(attribute('font') ?? '', Number.parseInt(attribute('char') ?? '', 16))
        return
      case 'footnoteReference':
      case 'endnoteReference': {
        const note = notes?.(name, attribute('id') ?? '')
        if (!note) return
        paragraph.text += note.mark
        paragraph.notes = [...paragraph.notes, `${note.mark} ${note.text}`]
        return
      }
      default:
        paragraph.text += MARKS.get(name) ?? ''
    }
  }
  const closeInside = (paragraph: OpenParagraph, name: string) => {
    switch (name) {
      case 't':
        isText = false
        return
      case 'pPr':
        isProperties = false
        return
      case 'r':
        isItalic = false
        return
      case 'instrText':
        isField = false
        return
      case 'hyperlink':
        isLink = false
        return
      case 'p': {
        open.pop()
        current = open.at(-1)
        const style = styleOf(paragraph.style ?? '')
        paragraph.level = paragraph.ownLevel === undefined ? style.level : paragraph.ownLevel
        paragraph.isContents = style.isContents
        paragraph.isBookTitle = style.isBookTitle
        paragraph.isLink = paragraph.linked > 0 && paragraph.linked >= paragraph.text.trim().length
        paragraph.hasLook ||=
          style.isItalic && !style.isBookTitle && paragraph.level === null && paragraph.text.trim() !== ''
        if (!paragraph.hasNoEnd) paragraph.text = paragraph.text.trim()
        return
      }
      case 'rt':
        if (!notes) return
        reading.text = paragraph.text.slice(reading.from)
        paragraph.text = paragraph.text.slice(0, reading.from)
        return
      case 'ruby':
        if (reading.text) paragraph.text += `（${reading.text}）`
        reading.text = ''
    }
  }

  readXml(xml, {
    open(name, attribute) {
      if (unseenDepth > 0 || UNSEEN.has(name)) {
        const isOfEnd = isProperties && unseenDepth === 0 && (name === 'del' || name === 'moveFrom')
        if (isOfEnd && current && notes) current.hasNoEnd = true
        unseenDepth++
        return
      }
      if (name === 'body' && body === 'before') body = 'inside'
      if (body !== 'inside') return
      if (name === 'p') openParagraph()
      else if (name === 'tbl') tables++
      else if (current) openInside(current, name, attribute)
    },
    close(name) {
      if (unseenDepth > 0) unseenDepth--
      else if (name === 'tbl') tables--
      else if (current) closeInside(current, name)
      else if (name === 'body' && body === 'inside') body = 'after'
    },
    text(text) {
      if (unseenDepth > 0 || !current) return
      if (isText) {
        current.text += text
        if (isLink) current.linked += text.length
        current.hasLook ||= isItalic && text.trim() !== ''
      } else if (isField) current.hasLook ||= OUTWARD_LINK.test(text)
    },
  })
  return body === 'before' ? refuse('invalid_document') : paragraphs
}

const NONE: readonly string[] = []
/** "\\l" means a place in the document itself. */
const OUTWARD_LINK = /\bHYPERLINK\s+(?!\\l)/

const isOn = (attribute: Attribute): boolean => !/^(?:0|false|off|none)$/.test(attribute('val') ?? '')

function levelFrom(value: string | undefined): number | null | undefined {
  if (value === undefined) return undefined
  return /^\s*\d+\s*$/.test(value) ? Number(value) : null
}

/** What a style makes of its paragraphs. */
type StyleOf = (
  id: string,
) => Pick<WordParagraph, 'level' | 'isContents' | 'isBookTitle'> & { isItalic: boolean }

const usualStyle: StyleOf = (id) => ({ level: levelOfStyleName(id), ...roleOf(id), isItalic: false })

function levelOfStyleName(style: string): number | null {
  const digit = /^(?:heading|标题)\s*([1-6])$/i.exec(style)?.[1]
  return digit === undefined ? null : Number(digit) - 1
}

const roleOf = (name: string) => ({
  isContents: /^toc ?(?:\d|heading)$/i.test(name),
  isBookTitle: /^title$/i.test(name),
})

function readStyles(xml: string): StyleOf {
  interface Style {
    name?: string
    level?: number
    isItalic?: boolean
    basedOn?: string
  }
  const styles = new Map<string, Style>()
  let style: Style | undefined
  readXml(xml, {
    open(name, attribute) {
      if (name === 'style') styles.set(attribute('styleId') ?? '', (style = {}))
      else if (style && name === 'name') style.name ??= attribute('val') ?? ''
      else if (style && name === 'basedOn') style.basedOn ??= attribute('val') ?? ''
      else if (style && name === 'i') style.isItalic ??= isOn(attribute)
      else if (style && name === 'outlineLvl') {
        const value = attribute('val') ?? ''
        if (/^\d$/.test(value)) style.level ??= Number(value)
      }
    },
    close(name) {
      if (name === 'style') style = undefined
    },
  })
  /** What the style says, or the nearest one of those on which it is based. */
  const inherited = <T>(name: string, read: (id: string) => T | null | undefined): T | null => {
    const seen = new Set<string>()
    for (let id: string | undefined = name; id !== undefined && !seen.has(id); id = styles.get(id)?.basedOn) {
      seen.add(id)
      const said = read(id)
      if (said !== null && said !== undefined) return said
    }
    return null
  }
  const known = new Map<string, ReturnType<StyleOf>>()
  return (id) => {
    const found = known.get(id) ?? {
      level: inherited(id, (style) => styles.get(style)?.level ?? levelOfStyleName(style)),
      ...roleOf(styles.get(id)?.name ?? id),
      isItalic: inherited(id, (style) => styles.get(style)?.isItalic) ?? false,
    }
    known.set(id, found)
    return found
  }
}

/** Answers the note that a reference means: its mark in the text, and what it says. */
type WordNotes = (
  reference: 'footnoteReference' | 'endnoteReference',
  id: string,
) => { mark: string; text: string } | undefined

/** Notes at the foot of a page and at the end, counted together in the order in which the text refers to them. */
export function readWordNotes(entries: Entries): WordNotes {
  const textsOf = (kind: string) => {
    const xml = readPart(entries, `${kind}s`)
    return xml === undefined ? undefined : readNoteTexts(xml, kind)
  }
  const notes = { footnoteReference: textsOf('footnote'), endnoteReference: textsOf('endnote') }
  let count = 0
  return (reference, id) => {
    const text = notes[reference]?.get(id)
    return text ? { mark: `[${++count}]`, text } : undefined
  }
}

function readNoteTexts(xml: string, kind: string): Map<string, string> {
  const texts = new Map<string, string>()
  let id = ''
  let text = ''
  let unseenDepth = 0
  let isText = false
  readXml(xml, {
    open(name, attribute) {
      if (unseenDepth > 0 || UNSEEN.has(name)) unseenDepth++
      else if (name === kind) {
        id = attribute('id') ?? ''
        text = ''
      } else if (name === 't') isText = true
      else if (name === 'p' || MARKS.has(name)) text += ' '
    },
    close(name) {
      if (unseenDepth > 0) unseenDepth--
      else if (name === 't') isText = false
      else if (name === kind) texts.set(id, text.replace(/\s+/g, ' ').trim())
    },
    text(piece) {
      if (isText && unseenDepth === 0) text += piece
    },
  })
  return texts
}
