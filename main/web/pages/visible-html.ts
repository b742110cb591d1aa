/*
 * Turns the HTML source of a page into plain text with a few Markdown signs. A first walk over the
 * elements gathers the title, the base address and whether there are scripts that could run. If
 * there are, a second walk decides whether the page is still an empty shell, for which the answer
 * is null. The last walk writes the text, and link labels are read on the way by a walk of their
 * own that leaves out the same hidden elements. The two walks that write keep a stack instead of
 * calling themselves, so deep nesting costs no call stack.
 */
import { type DefaultTreeAdapterTypes as Html, defaultTreeAdapter as tree } from 'parse5'
import { cutText } from '../../../shared/text/index.ts'
import { attributeOf, elementsOf, nodesOf, parsePage, putAhead, textOf } from '../html.ts'

export interface ExtractedPageText {
  title: string
  text: string
  /** The page says more than was wanted. */
  truncated: boolean
  /** Scripts may still write what is missing. */
  hasScripts: boolean
}

export const TITLE_MAX_CHARS = 300
const named = (names: string): ReadonlySet<string> => new Set(names.split(' '))

/** What no reader sees. */
const UNSEEN = named(
  'script style template noscript head title object embed iframe noframes noembed datalist rp ' +
    'canvas audio video desc metadata',
)
/**
 * The property has to stand at the start or behind a semicolon: "color: red; display: none" hides
 * an element, "--display: none" doesn't.
 */
const UNSEEN_STYLE = /(?:^|;)\s*(?:display\s*:\s*none|visibility\s*:\s*(?:hidden|collapse))/i
/**
 * Cells are not among them, so that those of one row stay on one line.
 */
export const BLOCKS = named(
  'address article aside blockquote div dl dt dd fieldset figcaption figure footer form h1 h2 ' +
    'h3 h4 h5 h6 header li main nav ol p pre section table tr ul',
)

/**
 * What somebody would see of a page, in its order, with the signs of Markdown for headings, lists and links. Null when there
 * is nothing yet but a frame that scripts would fill.
 */
export function extractVisibleHtml(
  source: string,
  { url, maxElements, maxChars }: { url: string; maxElements: number; maxChars: number },
): ExtractedPageText | null {
  const page = parsePage(source, maxElements)
  let title: string | undefined
  let base: string | undefined
  let hasScripts = false
  for (const element of elementsOf(page)) {
    // The first title counts even when it is empty, because ??= replaces undefined alone.
    if (element.tagName === 'title') title ??= textOf(element)
    const baseAddress = element.tagName === 'base' ? attributeOf(element, 'href') : undefined
    // A base that can't be resolved gives way to the page's own address, and still shuts out the
    // ones behind it.
    if (baseAddress !== undefined) base ??= resolved(baseAddress, url) ?? url
    hasScripts ||= isScript(element)
  }
  // Without scripts nobody would fill the shell, so such a page is read as it stands.
  if (hasScripts && isEmptyApplicationShell(page)) return null
  const text = readShown(page, base ?? url)
  if (!text) return null
  return {
    title: cutText((title ?? '').replace(/\s+/g, ' ').trim(), TITLE_MAX_CHARS),
    text: cutText(text, maxChars),
    truncated: text.length > maxChars,
    hasScripts,
  }
}

/**
 * The first alternative is empty and stands for a script without a type. Data such as
 * application/json doesn't match.
 */
const SCRIPT_TYPE = /^(?:|module|(?:text|application)\/(?:java|ecma)script)$/

const isScript = (element: Html.Element): boolean =>
  element.tagName === 'script' &&
  SCRIPT_TYPE.test((attributeOf(element, 'type') ?? '').trim().toLowerCase()) &&
  (attributeOf(element, 'src') !== undefined || textOf(element).trim() !== '')

const isHidden = (element: Html.Element): boolean => UNSEEN.has(element.tagName) || isHiddenByItself(element)

/**
 * The attribute "hidden" counts by being there, whatever its value, while aria-hidden has to be
 * exactly "true". Children need no check of their own, as the walks that write don't enter a
 * hidden element.
 */
const isHiddenByItself = (element: Html.Element): boolean =>
  element.attrs.some(
    ({ name, value }) =>
      name === 'hidden' ||
      (name === 'aria-hidden' && value === 'true') ||
      (name === 'type' && value.toLowerCase() === 'hidden' && element.tagName === 'input') ||
      (name === 'style' && UNSEEN_STYLE.test(value)),
  )

const LANDMARKS = new Set(['header', 'nav', 'footer', 'aside'])
const LANDMARK_ROLES = new Set(['banner', 'navigation', 'contentinfo', 'complementary'])
/**
 * These show something without any text, so one of them is enough for a page that isn't empty.
 * Some are in UNSEEN too, which is why isAside lets this set overrule that one.
 */
const FILLED = named('img svg canvas video audio iframe input button select textarea')

/** Has a place for what scripts write, and nothing in it yet, nor beside it but menus. */
function isEmptyApplicationShell(page: Html.Document): boolean {
  const isAside = (element: Html.Element) =>
    isHiddenByItself(element) ||
    (UNSEEN.has(element.tagName) && !FILLED.has(element.tagName)) ||
    LANDMARKS.has(element.tagName) ||
    LANDMARK_ROLES.has(attributeOf(element, 'role') ?? '')
  // Finding the container doesn't end the walk, since text may still follow: an empty div with the
  // id "root" makes a shell, but not with a filled paragraph behind it.
  let hasContainer = false
  for (const node of nodesOf(page, isAside)) {
    if (tree.isTextNode(node) && node.value.trim()) return false
    if (!tree.isElementNode(node)) continue
    const label = attributeOf(node, 'aria-label')?.trim()
    if (label || FILLED.has(node.tagName)) return false
    hasContainer ||=
      node.tagName === 'main' ||
      attributeOf(node, 'role') === 'main' ||
      ['root', 'app'].includes(attributeOf(node, 'id') ?? '')
  }
  return hasContainer
}

/** Text that stands between nodes waits in the same order as they do. */
function readShown(page: Html.Document, base: string): string {
  const pieces: string[] = []
  // A stack: what was pushed last is read next.
  const ahead: (Html.Node | string)[] = [page]
  for (let next = ahead.pop(); next !== undefined; next = ahead.pop()) {
    if (typeof next === 'string') pieces.push(next)
    else if (tree.isTextNode(next)) pieces.push(next.value.replace(/\s+/g, ' '))
    else if (!tree.isElementNode(next)) putAhead(ahead, next)
    else if (!isHidden(next)) {
      const { tagName } = next
      // An anchor without href gives undefined and is walked like any other element. Any other
      // link is written whole, and its children are not visited again.
      const link = tagName === 'a' ? readLink(next, base) : undefined
      if (tagName === 'br' || tagName === 'hr') pieces.push('\n')
      else if (tagName === 'img') pieces.push(attributeOf(next, 'alt') ?? '')
      else if (link !== undefined) pieces.push(link)
      else {
        const isBlock = BLOCKS.has(tagName)
        pieces.push(isBlock ? `\n${signOf(tagName)}` : '')
        // Pushed before the children, so it comes off the stack behind them and closes the block.
        // An li with "One" gives "\n- ", "One" and "\n".
        if (isBlock) ahead.push('\n')
        // A row with the cells a and b ends up as "a | b |".
        if (tagName === 'td' || tagName === 'th') ahead.push(' | ')
        putAhead(ahead, next)
      }
    }
  }
  // The order counts: runs of spaces shrink to one, then the space beside a break goes, and only
  // then do blank lines touch each other and can be cut down to one.
  return pieces
    .join('')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

function signOf(tagName: string): string {
  if (tagName === 'li') return '- '
  // Anchored at both ends, so that "header" is no heading; h3 gives "### ".
  const level = /^h([1-6])$/.exec(tagName)?.[1]
  return level ? `${'#'.repeat(Number(level))} ` : ''
}

/** Undefined for a place in the page to which others lead. */
function readLink(link: Html.Element, base: string): string | undefined {
  const href = attributeOf(link, 'href')
  if (href === undefined) return undefined
  const label = accessibleText(link).replace(/\s+/g, ' ').trim()
  const address = resolved(href, base)
  // A mailto link, for example, keeps its label as plain text. Without a label the link leaves
  // nothing.
  if (!label || !address || !/^https?:/.test(address)) return label
  // A bracket in the address could end the Markdown link too early: "pay_(1880)" becomes
  // "pay_%281880%29".
  const target = address.replaceAll('(', '%28').replaceAll(')', '%29')
  return `[${label.replace(/[\\[\]]/g, String.raw`\$&`)}](${target})`
}

/** As a screen reader would say it. */
function accessibleText(root: Html.Element): string {
  let text = ''
  const ahead: Html.Node[] = [root]
  for (let node = ahead.pop(); node; node = ahead.pop()) {
    if (tree.isTextNode(node)) text += node.value
    // Text has been added by now. A hidden element is left out with all that it holds.
    if (!tree.isElementNode(node) || isHidden(node)) continue
    const label = attributeOf(node, 'aria-label')?.trim()
    // The label stands for everything inside, so the children are not read.
    if (label) text += label
    else if (node.tagName === 'img') text += attributeOf(node, 'alt') ?? ''
    else {
      // Keeps the words of neighbouring blocks apart; readLink shrinks spaces that are too many.
      if (node.tagName === 'br' || BLOCKS.has(node.tagName)) text += ' '
      putAhead(ahead, node)
    }
  }
  return text
}

/** Nobody follows a longer one, and a page with one for its base would write it behind each of its links. */
const LONGEST_ADDRESS = 2048

function resolved(address: string, base: string): string | undefined {
  if (address.length > LONGEST_ADDRESS || !URL.canParse(address, base)) return undefined
  const { href } = new URL(address, base)
  // Measured again, because a short relative address grows when it is joined to a long base, and
  // so does one whose characters get encoded.
  return href.length > LONGEST_ADDRESS ? undefined : href
}
