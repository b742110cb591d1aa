import { posix } from 'node:path'
import { type DefaultTreeAdapterTypes as Html, defaultTreeAdapter as tree, html, parse } from 'parse5'
import { refuse } from './limits.ts'
import type { ParsedChapter } from './split-text.ts'
import { readXml, requireEntry } from './texts.ts'

type Entries = ReadonlyMap<string, Uint8Array>

/** The pages of an EPUB in reading order. Where it is read as seen, it may lack what a reader can do without. */
export function epubChapters(entries: Entries, asSeen: boolean): ParsedChapter[] {
  const rules = asSeen ? SEEN : PLAIN
  if (!asSeen && requireEntry(entries, 'mimetype').trim() !== 'application/epub+zip')
    refuse('invalid_document')
  const locked = readLockedEntries(entries)
  const packagePath = readPackagePath(requireEntry(entries, 'META-INF/container.xml'))
  const chapters: ParsedChapter[] = []
  for (const href of readSpine(requireEntry(entries, packagePath), asSeen)) {
    const path = resolveEntry(packagePath, href)
    if (locked.has(path)) refuse('encrypted_document')
    if (asSeen && !entries.has(path)) continue
    const page = requireEntry(entries, path)
    chapters.push(readPage(page, `Section ${chapters.length + 1}`, rules))
  }
  return chapters
}

const ENCRYPTION = 'META-INF/encryption.xml'

/** Many books hide nothing but their fonts. */
function readLockedEntries(entries: Entries): ReadonlySet<string> {
  const locked = new Set<string>()
  if (!entries.has(ENCRYPTION)) return locked
  readXml(requireEntry(entries, ENCRYPTION), {
    open(name, attribute) {
      if (name === 'CipherReference') locked.add(resolveEntry('', attribute('URI') ?? ''))
    },
  })
  return locked
}

function readPackagePath(container: string): string {
  const paths: (string | undefined)[] = []
  readXml(container, {
    open(name, attribute) {
      if (name === 'rootfile') paths.push(attribute('full-path'))
    },
  })
  const path = paths[0] ?? ''
  return path === '' || path.startsWith('/') || path.split('/').includes('..')
    ? refuse('unsafe_archive')
    : path
}

const PAGE_TYPES = ['application/xhtml+xml', 'text/html']

/** The addresses of the pages, without the table of contents. What stands beside the text, such as notes, is seen, too. */
function readSpine(packageXml: string, asSeen: boolean): string[] {
  interface Item {
    href: string
    type: string
    isContents: boolean
  }
  const items = new Map<string, Item>()
  const spine: string[] = []
  readXml(packageXml, {
    open(name, attribute) {
      if (name === 'item') {
        items.set(attribute('id') ?? '', {
          href: attribute('href') ?? '',
          type: attribute('media-type') ?? '',
          isContents: (attribute('properties') ?? '').split(/\s+/).includes('nav'),
        })
      } else if (name === 'itemref' && (asSeen || attribute('linear') !== 'no'))
        spine.push(attribute('idref') ?? '')
    },
  })
  return spine.flatMap((id) => {
    const item = items.get(id)
    const isPage = item && PAGE_TYPES.includes(item.type)
    if (!isPage) return asSeen ? [] : refuse('invalid_document')
    return item.isContents ? [] : [item.href]
  })
}

/** The entry that a link names; whatever would lead out of the archive is refused. */
export function resolveEntry(base: string, href: string): string {
  const path = decodeLink(href.split('#', 1)[0] ?? '')
  const isStrange = path === '' || /[\\\0?]/.test(path) || /^(?:\/|[a-z][\w+.-]*:)/i.test(path)
  if (isStrange) refuse('unsafe_archive')
  const resolved = posix.join(posix.dirname(base), path)
  return resolved === '..' || resolved.startsWith('../') ? refuse('unsafe_archive') : resolved
}

function decodeLink(link: string): string {
  try {
    return decodeURIComponent(link)
  } catch {
    return refuse('unsafe_archive')
  }
}

const { TAG_ID } = html
const LEFT_OUT = [
  TAG_ID.SCRIPT,
  TAG_ID.STYLE,
  TAG_ID.NAV,
  TAG_ID.IFRAME,
  TAG_ID.OBJECT,
  TAG_ID.SVG,
  TAG_ID.FORM,
  TAG_ID.HEAD,
]
const ENDS_PARAGRAPH = [
  TAG_ID.P,
  TAG_ID.DIV,
  TAG_ID.LI,
  TAG_ID.SECTION,
  TAG_ID.H1,
  TAG_ID.H2,
  TAG_ID.H3,
  TAG_ID.BLOCKQUOTE,
]

/** What becomes of the elements of a page, and of its text. */
interface PageRules {
  /** The first of them is the page's title. */
  titles: ReadonlySet<number>
  leftOut: ReadonlySet<number>
  endsParagraph: ReadonlySet<number>
  /** Also where one begins, whatever stands before it. */
  beginsParagraph: boolean
  readText: (source: string) => string
  finish: (text: string) => string
}

const PLAIN: PageRules = {
  titles: new Set([TAG_ID.H1, TAG_ID.H2]),
  leftOut: new Set(LEFT_OUT),
  endsParagraph: new Set(ENDS_PARAGRAPH),
  beginsParagraph: false,
  readText: (source) => source,
  finish: (text) => text.trim(),
}

/**
 * As a reader shows it: a line of the source is no line of the text, cells and small headings stand apart, and the reading
 * of a word stands above it, not inside of a name.
 */
const SEEN: PageRules = {
  titles: new Set([TAG_ID.H1, TAG_ID.H2, TAG_ID.H3]),
  leftOut: new Set([...LEFT_OUT, TAG_ID.RT, TAG_ID.RTC, TAG_ID.RP]),
  endsParagraph: new Set([
    ...ENDS_PARAGRAPH,
    TAG_ID.H4,
    TAG_ID.H5,
    TAG_ID.H6,
    TAG_ID.TD,
    TAG_ID.TH,
    TAG_ID.CAPTION,
    TAG_ID.FIGCAPTION,
    TAG_ID.DT,
    TAG_ID.DD,
    TAG_ID.ARTICLE,
    TAG_ID.ASIDE,
    TAG_ID.HEADER,
    TAG_ID.FOOTER,
    TAG_ID.PRE,
  ]),
  beginsParagraph: true,
  readText: (source) => source.replace(/[\u00ad\u200b]/g, '').replace(/[ \t]*\n[ \t\n]*/g, SOURCE_LINE),
  finish: (text) =>
    text
      .replace(BETWEEN_UNSPACED, '')
      .replace(/[ \t\r\u00a0]+/g, ' ')
      .replace(/ ?\n ?/g, '\n')
      .trim(),
}

/** Only the whole text shows whether a blank or nothing stands there: Chinese and Japanese have none between words. */
const SOURCE_LINE = '\r'
const UNSPACED = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]`
const BETWEEN_UNSPACED = new RegExp(String.raw`(?<=${UNSPACED})\r+(?=${UNSPACED})`, 'gu')

function readPage(source: string, usualTitle: string, rules: PageRules): ParsedChapter {
  const { titles, leftOut, endsParagraph, beginsParagraph, readText, finish } = rules
  let hasTitle = false
  let title = ''
  let text = ''
  const read = (node: Html.Node): void => {
    if (tree.isTextNode(node)) text += readText(node.value)
    if (!('childNodes' in node)) return
    const tag = tree.isElementNode(node) ? html.getTagID(node.tagName) : undefined
    if (tag !== undefined && leftOut.has(tag)) return
    if (tag === TAG_ID.BR) text += '\n'
    if (!hasTitle && tag !== undefined && titles.has(tag)) {
      hasTitle = true
      const before = text
      text = ''
      node.childNodes.forEach(read)
      title = finish(text)
      text = before
      return
    }
    const isParagraph = tag !== undefined && endsParagraph.has(tag)
    if (isParagraph && beginsParagraph) text += '\n\n'
    node.childNodes.forEach(read)
    if (isParagraph) text += '\n\n'
  }
  read(parse(withClosedElements(source)))
  return { title: title || usualTitle, body: finish(text).replace(/\n{3,}/g, '\n\n') }
}

const NEVER_CLOSED = /^(?:area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/i

/**
 * These pages are XHTML, where `<title/>` is whole. An HTML parser takes it for the beginning of a title and the
 * book for its text.
 */
function withClosedElements(source: string): string {
  return source.replace(/<([a-z][\w:-]*)((?:\s[^<>]*)?)\/>/gi, (whole, name: string, attributes: string) =>
    NEVER_CLOSED.test(name) ? whole : `<${name}${attributes}></${name}>`,
  )
}
