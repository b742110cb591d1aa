import { scrollOwners } from './scroll-owners.ts'

const FOCUSABLE_SELECTOR = [
  'a[href]',
  'area[href]',
  'button',
  'input',
  'select',
  'textarea',
  'summary',
  'iframe',
  'audio[controls]',
  'video[controls]',
  '[contenteditable]:not([contenteditable="false"])',
  '[tabindex]',
].join(',')

/** Roles that only describe structure. Any other role may own the keyboard of what is inside it. */
const PASSIVE_ROLES: ReadonlySet<string> = new Set([
  'article',
  'banner',
  'blockquote',
  'caption',
  'cell',
  'columnheader',
  'complementary',
  'contentinfo',
  'definition',
  'figure',
  'form',
  'generic',
  'group',
  'heading',
  'list',
  'listitem',
  'main',
  'navigation',
  'none',
  'note',
  'paragraph',
  'presentation',
  'region',
  'row',
  'rowgroup',
  'rowheader',
  'search',
  'section',
  'table',
  'term',
])

/**
 * Sends Tab that enters a scrolling viewport straight on to the link or button with which its content begins:
 * the arrow keys scroll from there as well, and the author meets one stop instead of two. Shift+Tab skips the
 * viewport in the same way. Only the browser's own focus move counts; a script that focuses the viewport means
 * the viewport.
 */
export function attachScrollKeyboardDelegation(viewport: HTMLElement, content: HTMLElement): () => void {
  const document = viewport.ownerDocument
  const window = document.defaultView
  if (!window) return () => undefined

  let pendingTab: { event: KeyboardEvent; target: EventTarget | null } | undefined
  let delegated: Element | undefined
  let restoreTabStop: (() => void) | undefined
  let timer: number | undefined

  const reset = () => {
    pendingTab = undefined
    window.clearTimeout(timer)
    restoreTabStop?.()
    restoreTabStop = undefined
  }

  const onKeyDown = (event: KeyboardEvent) => {
    reset()
    if (event.key !== 'Tab' || event.ctrlKey || event.metaKey) return
    pendingTab = { event, target: event.target }
    const active = document.activeElement
    if (event.shiftKey && active && active === delegated && viewport.contains(active)) {
      restoreTabStop = lowerTabStop(viewport)
    }
    // The browser moves the focus right after the key event, before any timer.
    timer = window.setTimeout(reset, 0)
  }

  const onFocusIn = (event: FocusEvent) => {
    const tab = pendingTab
    reset()
    if (event.target !== viewport) {
      if (!(event.target instanceof Node && viewport.contains(event.target))) delegated = undefined
      return
    }
    delegated = undefined
    if (!tab || tab.event.shiftKey || tab.event.defaultPrevented) return
    // A press still being dispatched means that one of its listeners moved the focus.
    if (tab.event.eventPhase !== Event.NONE) return
    if (event.relatedTarget !== null && event.relatedTarget !== tab.target) return
    const target = firstDelegationTarget(viewport, content)
    if (!target) return
    target.focus()
    if (document.activeElement === target) delegated = target
  }

  document.addEventListener('keydown', onKeyDown, true)
  document.addEventListener('keyup', reset, true)
  document.addEventListener('pointerdown', reset, true)
  document.addEventListener('focusin', onFocusIn, true)
  window.addEventListener('blur', reset)
  return () => {
    reset()
    document.removeEventListener('keydown', onKeyDown, true)
    document.removeEventListener('keyup', reset, true)
    document.removeEventListener('pointerdown', reset, true)
    document.removeEventListener('focusin', onFocusIn, true)
    window.removeEventListener('blur', reset)
  }
}

function lowerTabStop(viewport: HTMLElement): () => void {
  const previous = viewport.getAttribute('tabindex')
  viewport.tabIndex = -1
  return () => {
    // Someone else has decided about it meanwhile.
    if (viewport.getAttribute('tabindex') !== '-1') return
    if (previous === null) viewport.removeAttribute('tabindex')
    else viewport.setAttribute('tabindex', previous)
  }
}

/** The element with which the content begins, if it is a plain link or button that owns no keys but its own. */
export function firstDelegationTarget(viewport: HTMLElement, content: HTMLElement): HTMLElement | undefined {
  const focusable = [...content.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)]
  if (content.matches(FOCUSABLE_SELECTOR)) focusable.unshift(content)
  const sequential = focusable.filter(isSequential)
  const candidate = sequential[0]
  if (!candidate || sequential.some((element) => element.tabIndex > 0)) return undefined

  const nativeRole = candidate.matches('button')
    ? 'button'
    : candidate.matches('a[href]')
      ? 'link'
      : undefined
  if (!nativeRole || candidate.tabIndex !== 0 || hasOwnMeaning(candidate)) return undefined

  let element: HTMLElement | null = candidate
  while (element && element !== viewport) {
    const role = element.getAttribute('role')?.trim().toLowerCase()
    const isPlainRole = !role || role === nativeRole || (element !== candidate && PASSIVE_ROLES.has(role))
    if (!isPlainRole || ownsKeyboard(element)) return undefined
    element = element.parentElement
  }
  return element ? candidate : undefined
}

function isSequential(element: HTMLElement): boolean {
  if (element.tabIndex < 0 || element.matches(':disabled') || element.closest('[inert], [hidden]'))
    return false
  if (element.getClientRects().length === 0) return false
  return !['hidden', 'collapse'].includes(getComputedStyle(element).visibility)
}

function hasOwnMeaning(element: HTMLElement): boolean {
  const popup = element.getAttribute('aria-haspopup')
  return (
    element.closest('[aria-hidden="true"]') !== null ||
    element.getAttribute('aria-disabled') === 'true' ||
    (popup !== null && popup !== 'false')
  )
}

function ownsKeyboard(element: HTMLElement): boolean {
  const editable = element.getAttribute('contenteditable')
  return (
    element.hasAttribute('aria-activedescendant') ||
    element.isContentEditable ||
    (editable !== null && editable !== 'false') ||
    scrollOwners.has(element) ||
    scrollsInside(element)
  )
}

function scrollsInside(element: HTMLElement): boolean {
  const { overflowX, overflowY } = getComputedStyle(element)
  const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll' || overflow === 'overlay'
  return (
    (scrolls(overflowX) && element.scrollWidth > element.clientWidth + 1) ||
    (scrolls(overflowY) && element.scrollHeight > element.clientHeight + 1)
  )
}
