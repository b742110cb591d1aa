import { posix } from 'node:path'
import { decodeAnyText, decodeAs } from '../../../shared/text/index.ts'
import { FIRST_PAGES, readPage, SEEN_PAGES } from './book-page.ts'
import { refuse } from './limits.ts'
import type { ParsedChapter } from './split-text.ts'
import { decodeText, readXml, requireEntry, withPlainLineEnds } from './texts.ts'

type Entries = ReadonlyMap<string, Uint8Array>

export interface ElectronicBook {
  /** As the book says itself; empty where it doesn't. */
  title: string
  author: string
  chapters: ParsedChapter[]
}

/**
 * The chapters of an EPUB in reading order. It may lack what a reader can do without: a page that is gone, or a cover that is
 * a picture. `asFirst` reads it as the first version did: each page is a chapter.
 */
export async function readElectronicBook(entries: Entries, asFirst: boolean): Promise<ElectronicBook> {
  const locked = readLockedEntries(entries)
  const packagePath = readPackagePath(requireEntry(entries, 'META-INF/container.xml'))
  const { title, author, pages, contents } = readPackage(
    withoutDoctype(await decodePage(entries.get(packagePath) ?? refuse('invalid_document'))),
    asFirst,
  )
  if (pages.length === 0) refuse('invalid_document')
  const paths = pages.map((href) => resolveEntry(packagePath, href))
  const named = asFirst ? new Map<string, Labels>() : await readContents(entries, packagePath, contents)
  const chapters: ParsedChapter[] = []
  // Some books name a page again for each of its parts.
  for (const path of asFirst ? paths : new Set(paths)) {
    if (locked.has(path)) refuse('encrypted_document')
    const page = entries.get(path)
    if (!page) continue
    const isFirst = !asFirst && chapters.every(({ body }) => body === '')
    const labels = named.get(path) ?? NO_LABELS
    // What stands in front of the first of several has no name there.
    const label = labels.size > 1 && !labels.has('') ? undefined : labels.values().next().value
    const usualTitle = label ?? ((isFirst && title) || `Section ${chapters.length + 1}`)
    const rules = asFirst ? FIRST_PAGES : SEEN_PAGES
    chapters.push(...readPage(await decodePage(page), usualTitle, rules, labels))
  }
  return { title, author, chapters }
}

/** By the place on the page to which each leads, which is empty for the page as a whole. */
type Labels = ReadonlyMap<string, string>
const NO_LABELS: Labels = new Map()

/** What the table of contents calls the pages: in many books no heading is marked as one. */
async function readContents(
  entries: Entries,
  packagePath: string,
  contents: readonly string[],
): Promise<ReadonlyMap<string, Labels>> {
  const titles = new Map<string, Map<string, string>>()
  for (const href of contents) {
    const path = resolveEntry(packagePath, href)
    const table = entries.get(path)
    if (!table) continue
    let label = ''
    let target = ''
    /** Some tables list the printed pages, too. */
    let isOfPages = false
    const note = (link: string) => {
      const page = findEntry(path, link)
      const title = label.replace(/\s+/g, ' ').trim()
      if (!page || !title || isOfPages) return
      const place = link.split('#', 2)[1] ?? ''
      const labels = titles.get(page) ?? new Map<string, string>()
      if (!labels.has(place)) titles.set(page, labels.set(place, title))
    }
    try {
      readXml(withoutDoctype(await decodePage(table)), {
        open(name, attribute) {
          if (name === 'nav') isOfPages = attribute('type') === 'page-list'
          if (name === 'pageList') isOfPages = true
          if (name === 'a' || name === 'navLabel') label = ''
          if (name === 'a') target = attribute('href') ?? ''
          if (name === 'content') note(attribute('src') ?? '')
        },
        close(name) {
          if (name === 'a') note(target)
        },
        text(text) {
          label += text
        },
      })
    } catch {
      // Whoever reads the book finds its pages without a table: they only lack names.
    }
  }
  return titles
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

/** Old books name the grammar of their parts, which declares nothing that a reader needs. */
const withoutDoctype = (xml: string) => xml.replace(/<!DOCTYPE[^<>[\]]*>/i, '')

const ENCODING = /(?:<\?xml[^<>]*?\sencoding|<meta\b[^<>]*?\bcharset)\s*=\s*["']?\s*([\w:.-]+)/i
const HEAD_BYTES = 2048

/** Old books say in their first lines in what encoding they are, unless that is the usual one. */
async function decodePage(bytes: Uint8Array): Promise<string> {
  try {
    return decodeText(bytes)
  } catch {
    const head = Buffer.from(bytes.subarray(0, HEAD_BYTES)).toString('latin1')
    const named = ENCODING.exec(head)?.[1]
    const isUsual = !named || /^utf-?(?:8|16)/i.test(named)
    const text = (isUsual ? undefined : decodeAs(bytes, named)) ?? (await decodeAnyText(bytes, 'en-US'))?.text
    return text === undefined ? refuse('invalid_document') : withPlainLineEnds(text)
  }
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

const OLD_CONTENTS = 'application/x-dtbncx+xml'
const PAGE_TYPES = ['application/xhtml+xml', 'text/html']

interface BookPackage extends Omit<ElectronicBook, 'chapters'> {
  /** The addresses of the pages, without the table of contents. */
  pages: string[]
  /** The addresses of the tables of contents, the newer form first. */
  contents: string[]
}

/** What stands beside the text, such as notes, comes behind it: between the chapters it would be one of them. */
function readPackage(packageXml: string, asFirst: boolean): BookPackage {
  interface Item {
    href: string
    type: string
    isContents: boolean
  }
  const items = new Map<string, Item>()
  const spine: string[] = []
  const beside: string[] = []
  const said = { title: [] as string[], creator: [] as string[] }
  let field: keyof typeof said | undefined
  readXml(packageXml, {
    open(name, attribute) {
      if (name === 'title' || name === 'creator') {
        field = name
        said[field].push('')
      } else if (name === 'item') {
        items.set(attribute('id') ?? '', {
          href: attribute('href') ?? '',
          type: attribute('media-type') ?? '',
          isContents: (attribute('properties') ?? '').split(/\s+/).includes('nav'),
        })
      } else if (name === 'itemref') {
        const part = attribute('linear') === 'no' ? beside : spine
        part.push(attribute('idref') ?? '')
      }
    },
    close() {
      field = undefined
    },
    text(text) {
      if (field) said[field].push((said[field].pop() ?? '') + text)
    },
  })
  const cleaned = (texts: readonly string[]) => texts.map((text) => text.replace(/\s+/g, ' ').trim())
  return {
    title: cleaned(said.title)[0] ?? '',
    author: cleaned(said.creator)[0] ?? '',
    contents: [...items.values()]
      .filter(({ type, isContents }) => isContents || type === OLD_CONTENTS)
      .sort((one, other) => Number(other.isContents) - Number(one.isContents))
      .map(({ href }) => href),
    pages: [...spine, ...(asFirst ? [] : beside)].flatMap((id) => {
      const item = items.get(id)
      return item && PAGE_TYPES.includes(item.type) && !item.isContents ? [item.href] : []
    }),
  }
}

/** The entry that a link names; whatever would lead out of the archive is refused. */
export function resolveEntry(base: string, href: string): string {
  const path = decodeLink(href.split('#', 1)[0] ?? '')
  const isStrange = path === '' || /[\\\0?]/.test(path) || /^(?:\/|[a-z][\w+.-]*:)/i.test(path)
  if (isStrange) refuse('unsafe_archive')
  const resolved = posix.join(posix.dirname(base), path)
  return resolved === '..' || resolved.startsWith('../') ? refuse('unsafe_archive') : resolved
}

/** Undefined for a link that leads nowhere in the book, as to its publisher. */
function findEntry(base: string, href: string): string | undefined {
  try {
    return resolveEntry(base, href)
  } catch {
    return undefined
  }
}

function decodeLink(link: string): string {
  try {
    return decodeURIComponent(link)
  } catch {
    return refuse('unsafe_archive')
  }
}
