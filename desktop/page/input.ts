import type { PageNews, PageSettings } from './messages.ts'

// What a browser would do with keys, links and dropped files, and a program does not. All of it runs in the
// isolated world of a page; only its source text reaches the page, so each function uses nothing but its
// parameters.

type Tell = (news: Partial<PageNews>) => void
type InputTools = ReturnType<typeof inputTools>

export function inputTools() {
  /** Acts after every listener of the page, so that whatever the page has taken for itself stays with it. */
  const afterPage = <Name extends keyof WindowEventMap>(
    names: Name[],
    act: (event: WindowEventMap[Name]) => void,
  ) => {
    const untaken = (event: WindowEventMap[Name]) => {
      if (!event.defaultPrevented) act(event)
    }
    for (const name of names) {
      // Joining anew at the start of each event makes it the last in the row.
      const joinLast = () => {
        removeEventListener(name, untaken)
        addEventListener(name, untaken)
      }
      addEventListener(name, joinLast, true)
    }
  }
  const isEditable = (event: Event) => {
    const element = event.composedPath()[0]
    return (
      (element instanceof HTMLElement && element.isContentEditable) ||
      element instanceof HTMLInputElement ||
      element instanceof HTMLTextAreaElement
    )
  }
  return { afterPage, isEditable }
}

export function keepKeys(
  { shortcuts, isMac }: PageSettings,
  tell: Tell,
  { afterPage, isEditable }: InputTools,
) {
  const withMod =
    'T N O S P D G J K L U R F4 F5 + = - Shift++ Shift+= Shift+_ 0 1 2 3 4 5 6 7 8 9 ' +
    'Shift+T Shift+N Shift+W Shift+R Shift+I Shift+J Shift+C Shift+O Shift+P Shift+B Shift+D Shift+M Shift+A ' +
    'Shift+Delete ' +
    (isMac ? 'ArrowLeft ArrowRight [ ]' : 'H W')
  const alone = 'F5 F6 F7 F12 Shift+F5 Shift+Escape Alt+ArrowLeft Alt+ArrowRight Alt+Home'
  const browserKeys = new Set([...alone.split(' '), ...withMod.split(' ').map((key) => `Mod+${key}`)])
  /** The same keystroke by the character it gives and by its place on the keyboard. */
  const chordsOf = (event: KeyboardEvent) => {
    const mod = isMac ? event.metaKey : event.ctrlKey
    const other = isMac ? event.ctrlKey && 'Ctrl+' : event.metaKey && 'Meta+'
    const held = [mod && 'Mod+', other, event.altKey && 'Alt+', event.shiftKey && 'Shift+']
      .filter(Boolean)
      .join('')
    const key = event.key.length === 1 ? event.key.toUpperCase() : event.key
    return [held + key, held + event.code]
  }
  addEventListener(
    'keydown',
    (event) => {
      const chords = chordsOf(event)
      const shortcut = shortcuts.find((chord) => chords.includes(chord))
      if (shortcut === undefined) return
      event.preventDefault()
      event.stopImmediatePropagation()
      tell({ shortcut })
    },
    true,
  )
  afterPage(['keydown'], (event) => {
    // On macOS the same arrows move the caret by words and lines.
    if (isMac && event.key.startsWith('Arrow') && isEditable(event)) return
    if (chordsOf(event).some((chord) => browserKeys.has(chord))) event.preventDefault()
  })
  // A dialog of the host stands in the page, which may refuse keys or have shortcuts of its own.
  for (const name of ['keydown', 'keypress', 'keyup'] as const) {
    const keepFromPage = (event: KeyboardEvent) => {
      if (event.target instanceof Element && event.target.localName === 'host-dialog')
        event.stopImmediatePropagation()
    }
    addEventListener(name, keepFromPage, true)
  }
}

export function keepPointer({ origin }: PageSettings, tell: Tell, { afterPage, isEditable }: InputTools) {
  afterPage(['click', 'auxclick'], (event) => {
    const link = event.composedPath().find((element) => element instanceof HTMLAnchorElement && element.href)
    if (!(link instanceof HTMLAnchorElement)) return
    const isOwn = new URL(link.href).origin === origin
    if (
      isOwn &&
      event.type === 'click' &&
      !link.target &&
      !event.ctrlKey &&
      !event.metaKey &&
      !event.shiftKey
    )
      return
    event.preventDefault()
    if (!isOwn) tell({ outside: link.href })
  })

  // A file or a link dropped beside a target would replace the page.
  afterPage(['dragover', 'drop'], (event) => {
    if (isEditable(event) && !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
  })
  // The browser's own menu offers to save the page and to show its source.
  afterPage(['contextmenu'], (event) => {
    if (!isEditable(event) && getSelection()?.isCollapsed !== false) event.preventDefault()
  })
  // Control and the wheel would zoom past the program. Listening only while the key is down keeps scrolling
  // off the page's thread.
  const keepZoom = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault()
  }
  addEventListener('keydown', (event) => {
    if (event.key === 'Control') addEventListener('wheel', keepZoom, { passive: false })
  })
  for (const name of ['keyup', 'blur'] as const)
    addEventListener(name, () => removeEventListener('wheel', keepZoom))
}
