// Runs in pages of the open web, out of reach of their scripts.

const MAX_ELEMENTS = 30_000
const MAX_HTML_CHARS = 2 * 1024 * 1024
const THIN_CHARS = 200

export type BrowserSnapshot =
  /** Nothing to read yet, or only the question whether a person reads it. */
  | null
  /** The browser's own page says that there is none. */
  | { failed: true }
  | { tooLarge: true }
  /** What is shown changes still. */
  | { changing: true }
  /** Thin is a page with scripts that says next to nothing: perhaps only that it loads. */
  | { url: string; html: string; isThin?: boolean }

/**
 * Answers what is shown once it is the same as the last time, with nothing under way to the page. At the last call it has to do
 * as it is.
 */
export const snapshotScript = (now: { isLastCall: boolean; isQuiet: boolean }): string =>
  `(${BROWSER_SNAPSHOT})(${JSON.stringify(now)})`

const BROWSER_SNAPSHOT = String.raw`({ isLastCall, isQuiet }) => {
  if (!/^https?:$/.test(location.protocol)) return location.protocol === 'chrome-error:' ? { failed: true } : null
  if (!document.body || (document.readyState !== 'complete' && !isLastCall)) return null
  const isVerification =
    /just a moment|captcha|verify you are human|access denied|访问验证|验证码/i.test(document.title) ||
    document.querySelector('#challenge-running, #challenge-stage, form#challenge-form')
  if (isVerification) return null
  const root = document.documentElement
  const shown = [root, ...root.querySelectorAll('*')]
  if (shown.length > ${MAX_ELEMENTS}) return { tooLarge: true }

  const isProgram = (script) =>
    (script.hasAttribute('src') || script.textContent.trim()) &&
    /^(?:|module|(?:text|application)\/(?:java|ecma)script)$/i.test((script.getAttribute('type') ?? '').trim())
  const hasScripts = [...document.scripts].some(isProgram)

  const copy = root.cloneNode(true)
  const copies = [copy, ...copy.querySelectorAll('*')]
  const leftOut = new Set(['script', 'style', 'noscript', 'template', 'iframe', 'object', 'embed', 'svg'])
  const kept = new Set(
    ['id', 'class', 'href', 'value', 'rel', 'role', 'itemprop', 'alt', 'aria-label', 'aria-hidden'],
  )
  const isHidden = (element) => {
    const { display, visibility, opacity } = getComputedStyle(element)
    return display === 'none' || visibility !== 'visible' || opacity === '0' ||
      element.hasAttribute('hidden') || element.getAttribute('aria-hidden') === 'true'
  }
  for (let at = shown.length - 1; at > 0; at--) {
    const element = shown[at]
    const twin = copies[at]
    const isInBody = element !== document.body && document.body.contains(element)
    if (leftOut.has(element.localName) || (isInBody && isHidden(element))) {
      // In a form, a field of that name would stand in the place of the method.
      Element.prototype.remove.call(twin)
      continue
    }
    for (const name of twin.getAttributeNames()) if (!kept.has(name)) twin.removeAttribute(name)
    if (element.localName === 'a' && element.hasAttribute('href')) twin.setAttribute('href', String(element.href))
  }

  const body = copy.querySelector('body')
  const says = (element, attribute) => element.getAttribute(attribute)?.trim()
  const hasText = (element) =>
    element.textContent.trim() !== '' || Boolean(says(element, 'aria-label')) ||
    [...element.querySelectorAll('[aria-label]')].some((inner) => says(inner, 'aria-label')) ||
    [...element.querySelectorAll('img')].some((image) => says(image, 'alt'))
  if (!body || !hasText(body)) return null
  if (hasScripts) {
    const filled = 'img, svg, canvas, video, audio, iframe, input, button, select, textarea'
    const hasContent = (element) => hasText(element) || element.querySelector(filled) !== null
    const inner = body.cloneNode(true)
    const beside = 'header, nav, footer, aside, [role=banner], [role=navigation], [role=contentinfo], [role=complementary]'
    for (const element of inner.querySelectorAll(beside)) element.remove()
    const places = [...inner.querySelectorAll('main, [role=main], #root, #app')]
    if (places.length && !places.some(hasContent) && !hasContent(inner)) return null
  }

  const html = '<!doctype html>' + copy.outerHTML
  if (html.length > ${MAX_HTML_CHARS}) return { tooLarge: true }
  const isStill = globalThis.lastHtml === html
  globalThis.lastHtml = html
  const isThin = hasScripts && body.textContent.trim().length < ${THIN_CHARS}
  return isLastCall || (isStill && isQuiet) ? { url: location.href, html, isThin } : { changing: true }
}`
