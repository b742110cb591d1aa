import { type DefaultTreeAdapterTypes as Html, defaultTreeAdapter as tree } from 'parse5'
import { cutText } from '../../../shared/text/index.ts'
import { attributeOf, elementsOf, nodesOf, parsePage, putAhead, textOf } from '../html.ts'
import { BLOCKS, type ExtractedPageText, TITLE_MAX_CHARS } from './visible-html.ts'

/** What stands around the main text of a page, or is none. */
export const NOISE = new Set(
  'script style noscript template iframe object embed svg form nav header footer aside'.split(' '),
)

/** Where the main text of a page stands, the likeliest first. */
const CONTAINERS: ((element: Html.Element) => boolean)[] = [
  ({ tagName }) => tagName === 'main',
  ({ tagName }) => tagName === 'article',
  (element) => attributeOf(element, 'role') === 'main',
]

interface ReadableText extends Omit<ExtractedPageText, 'hasScripts'> {
  /** Where it was found: "body-text" is everything that the page says. */
  method: 'readable-content' | 'semantic-container' | 'body-text'
}

interface ReadableOptions {
  /** Of the page, to which its links are relative. */
  url?: string
  maxElements?: number
  maxChars?: number
  /** Less is no text. */
  minChars?: number
  /** Knows better where the main text of a page is. It may change the page, and fail. */
  readContent?: (page: Html.Document) => { title?: string; text: string } | null
}

/** The main text of a page without its menus, a line for each paragraph; null for a page that has none. */
export function extractReadableHtml(
  source: string,
  { url, maxElements = 30_000, maxChars = 200_000, minChars = 60, readContent }: ReadableOptions = {},
): ReadableText | null {
  const parsed = () => parsePage(source, maxElements)
  const page = parsed()
  const titleElement = [...elementsOf(page)].find(({ tagName }) => tagName === 'title')
  const ownTitle = titleElement ? textOf(titleElement) : ''

  const found = (
    method: ReadableText['method'],
    given: string,
    title = ownTitle,
  ): ReadableText | undefined => {
    const text = normalized(given)
    if (text.length < minChars) return undefined
    const truncated = text.length > maxChars
    return { method, title: cutText(title.trim(), TITLE_MAX_CHARS), text: cutText(text, maxChars), truncated }
  }

  if (readContent) {
    const content = unlessItFails(() => readContent(withoutNoise(parsed(), url)))
    const readable = content && found('readable-content', content.text, content.title || undefined)
    if (readable) return readable
  }
  withoutNoise(page, url)
  for (const isContainer of CONTAINERS)
    for (const container of outermost(page, isContainer)) {
      const readable = found('semantic-container', textOf(container))
      if (readable) return readable
    }
  const [body] = outermost(page, ({ tagName }) => tagName === 'body')
  return (body && found('body-text', textOf(body))) ?? null
}

/** What stands within another one says no more than that does. */
function outermost(page: Html.Document, isWanted: (element: Html.Element) => boolean): Html.Element[] {
  const found: Html.Element[] = []
  const ahead: Html.Node[] = [page]
  for (let node = ahead.pop(); node; node = ahead.pop())
    if (tree.isElementNode(node) && isWanted(node)) found.push(node)
    else putAhead(ahead, node)
  return found
}

/** Changes the page: its texts stand in lines of their own then, and each link says where it leads. */
function withoutNoise(page: Html.Document, url: string | undefined): Html.Document {
  for (const element of elementsOf(page)) if (NOISE.has(element.tagName)) tree.detachNode(element)
  // Where the source of a page breaks its lines means nothing, but for texts that are laid out already.
  for (const node of nodesOf(page, ({ tagName }) => tagName === 'pre'))
    if (tree.isTextNode(node)) node.value = node.value.replace(/\s+/g, ' ')
  for (const element of elementsOf(page)) {
    const { tagName, childNodes } = element
    if (tagName === 'a') nameTarget(element, url)
    if (tagName !== 'br' && !BLOCKS.has(tagName)) continue
    if (childNodes[0]) tree.insertTextBefore(element, '\n', childNodes[0])
    tree.insertText(element, '\n')
  }
  return page
}

function nameTarget(link: Html.Element, url: string | undefined): void {
  const href = attributeOf(link, 'href')?.trim()
  const label = textOf(link).replace(/\s+/g, ' ').trim()
  if (!href || !label || /^(?:#|javascript:)/i.test(href)) return
  const address = URL.canParse(href, url) ? new URL(href, url).href : href
  link.childNodes = []
  tree.insertText(link, `[${label}](${address})`)
}

const normalized = (text: string): string =>
  text.replace(/\s+/g, (space) => (space.includes('\n') ? '\n' : ' ')).trim()

function unlessItFails<T>(run: () => T): T | null {
  try {
    return run()
  } catch {
    return null
  }
}
