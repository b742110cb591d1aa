/** Takes the keyboard while the text is on its way that the author means to write in. */
export interface EarlyKeys {
  hasText: () => boolean
  /**
   * Lets go of the keyboard as soon as no input method is at work, and answers what was typed. The author may
   * have turned to something else meanwhile.
   */
  end: () => Promise<{ text: string; isWritingOn: boolean }>
  /** Lets go at once. */
  stop: () => string
}

/**
 * Whoever opens a chapter writes on at once. A hidden field takes what comes too early: a real one, so that every
 * input method works in it. `place` must be able to have the focus; under a dialog only the dialog is.
 */
export function catchKeys(place: Element, label: string, text = ''): EarlyKeys {
  const field = document.createElement('textarea')
  field.className = 'pointer-events-none fixed top-1/3 left-1/2 size-px resize-none opacity-0'
  field.ariaLabel = label
  field.spellcheck = false
  field.value = text
  let isComposing = false
  field.addEventListener('compositionstart', () => (isComposing = true))
  field.addEventListener('compositionend', () => (isComposing = false))
  const ending = new AbortController()
  field.addEventListener(
    'blur',
    ({ relatedTarget }) => {
      // A click on the empty paper is no wish to write elsewhere.
      if (!(relatedTarget instanceof Element) || relatedTarget.matches('[data-chapter-prose]')) field.focus()
    },
    ending,
  )
  place.append(field)
  field.focus({ preventScroll: true })
  const hadFocus = document.activeElement === field

  const stop = () => {
    ending.abort()
    field.remove()
    const typed = field.value
    field.value = ''
    return typed
  }
  return {
    hasText: () => field.value !== '',
    stop,
    end: () =>
      new Promise((resolve) => {
        const finish = () => {
          // What was composed is in the field a moment after its end.
          if (isComposing) field.addEventListener('compositionend', () => setTimeout(finish), { once: true })
          else {
            const isWritingOn = !hadFocus || document.activeElement === field
            resolve({ text: stop(), isWritingOn })
          }
        }
        finish()
      }),
  }
}

const waiting = new Map<string, string>()

/** Keeps what was typed for a chapter until that is opened. */
export function keepEarlyText(chapterId: string, text: string): void {
  if (text !== '') waiting.set(chapterId, text)
}

export function takeEarlyText(chapterId: string): string | undefined {
  const text = waiting.get(chapterId)
  waiting.delete(chapterId)
  return text
}
