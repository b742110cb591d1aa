import { MANUSCRIPT_IMPORT_MAX_BYTES, type ProjectLanguage } from '../../../shared/novel/index.ts'
import { isArchive, readReferenceArchive } from './archive.ts'
import { MANUSCRIPT_LIMITS, MANUSCRIPT_PREAMBLE_TITLES, refuse } from './limits.ts'
import type { HeadingTag, ManuscriptBlock, ParsedChapter } from './split-text.ts'
import { readXml, requireEntry } from './texts.ts'

/** The chapters of a DOCX manuscript, with the headings inside them. */
export function parseDocxManuscript(bytes: Uint8Array, language: ProjectLanguage): ParsedChapter[] {
  if (bytes.length > MANUSCRIPT_IMPORT_MAX_BYTES) refuse('document_too_large')
  if (!isArchive(bytes)) refuse('invalid_document')
  const preambleTitle = MANUSCRIPT_PREAMBLE_TITLES[language]
  const chapters = docxChapters(readReferenceArchive(bytes, MANUSCRIPT_LIMITS), preambleTitle)
  if (!chapters.some(({ title, body }) => body !== '' || title !== preambleTitle)) refuse('empty_document')
  return chapters
}

export function docxChapters(
  entries: ReadonlyMap<string, Uint8Array>,
  preambleTitle = 'Text',
): ParsedChapter[] {
  requireEntry(entries, '[Content_Types].xml')
  const document = requireEntry(entries, 'word/document.xml')
  const levelOfStyle = entries.has('word/styles.xml')
    ? readStyleLevels(requireEntry(entries, 'word/styles.xml'))
    : levelOfStyleName
  const paragraphs = readParagraphs(document)
    .map(({ text, style = '', level }) => ({
      text: text.trim(),
      level: level === undefined ? levelOfStyle(style) : level,
    }))
    .filter(({ text }) => text !== '')
  return divide(paragraphs, preambleTitle)
}

interface Paragraph {
  text: string
  style?: string
  /** Its own place in the outline, from 0; null when it says something that is no level. */
  level?: number | null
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

function readParagraphs(xml: string): Paragraph[] {
  const paragraphs: Paragraph[] = []
  /** A text box stands inside a paragraph and has paragraphs of its own. */
  const open: Paragraph[] = []
  let body: 'before' | 'inside' | 'after' = 'before'
  let unseenDepth = 0
  let isText = false
  readXml(xml, {
    open(name, attribute) {
      if (unseenDepth > 0 || UNSEEN.has(name)) {
        unseenDepth++
        return
      }
      if (name === 'body' && body === 'before') body = 'inside'
      if (body !== 'inside') return
      if (name === 'p') {
        const paragraph: Paragraph = { text: '' }
        paragraphs.push(paragraph)
        open.push(paragraph)
        return
      }
      const paragraph = open.at(-1)
      if (!paragraph) return
      if (name === 't') isText = true
      else if (name === 'pStyle') paragraph.style ??= attribute('val') ?? ''
      else if (name === 'outlineLvl') paragraph.level ??= levelFrom(attribute('val'))
      else paragraph.text += MARKS.get(name) ?? ''
    },
    close(name) {
      if (unseenDepth > 0) {
        unseenDepth--
        return
      }
      if (name === 't') isText = false
      else if (name === 'p') open.pop()
      else if (name === 'body' && open.length === 0 && body === 'inside') body = 'after'
    },
    text(text) {
      const paragraph = open.at(-1)
      if (isText && unseenDepth === 0 && paragraph) paragraph.text += text
    },
  })
  return body === 'before' ? refuse('invalid_document') : paragraphs
}

function levelFrom(value: string | undefined): number | null | undefined {
  if (value === undefined) return undefined
  return /^\s*\d+\s*$/.test(value) ? Number(value) : null
}

/** Answers the place in the outline that a style gives to its paragraphs. */
type StyleLevels = (style: string) => number | null

function levelOfStyleName(style: string): number | null {
  const digit = /^(?:heading|标题)\s*([1-6])$/i.exec(style)?.[1]
  return digit === undefined ? null : Number(digit) - 1
}

function readStyleLevels(xml: string): StyleLevels {
  interface Style {
    level?: number
    basedOn?: string
  }
  const styles = new Map<string, Style>()
  let style: Style | undefined
  readXml(xml, {
    open(name, attribute) {
      if (name === 'style') styles.set(attribute('styleId') ?? '', (style = {}))
      else if (style && name === 'basedOn') style.basedOn ??= attribute('val') ?? ''
      else if (style && name === 'outlineLvl') {
        const value = attribute('val') ?? ''
        if (/^\d$/.test(value)) style.level ??= Number(value)
      }
    },
    close(name) {
      if (name === 'style') style = undefined
    },
  })
  return (name) => {
    const seen = new Set<string>()
    for (let id: string | undefined = name; id !== undefined && !seen.has(id); id = styles.get(id)?.basedOn) {
      seen.add(id)
      const level = styles.get(id)?.level ?? levelOfStyleName(id)
      if (level !== null) return level
    }
    return null
  }
}

const HEADING_TAGS: readonly HeadingTag[] = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6']

function divide(paragraphs: readonly { text: string; level: number | null }[], preambleTitle: string) {
  const chapterLevel = [0, 1].find((level) => paragraphs.some((paragraph) => paragraph.level === level))
  const chapters: ParsedChapter[] = []
  let title = preambleTitle
  let blocks: ManuscriptBlock[] = []
  let hasHeading = false
  const close = () => {
    if (!blocks.length && !hasHeading) return
    chapters.push({ title, body: blocks.map(({ text }) => text).join('\n\n'), blocks })
  }
  for (const { text, level } of paragraphs) {
    if (level !== null && level === chapterLevel) {
      close()
      title = text
      blocks = []
      hasHeading = true
      continue
    }
    const tag = level === null ? undefined : HEADING_TAGS[level - (chapterLevel ?? -1) - 1]
    blocks.push(tag ? { type: 'heading', tag, text } : { type: 'paragraph', text })
  }
  close()
  return chapters
}
