import { dropUnsaved, keepUnsaved, readUnsaved } from '../../shell/index.ts'

/** Takes the keyboard while the text is on its way that the author means to write in. */
export interface EarlyKeys {
  hasText: () => boolean
  /**
   * Lets go of the keyboard as soon as no input method is at work, and answers what was typed. The author may
   * have turned to something else meanwhile.
   */
  end: () => Promise<{ text: string; isWritingOn: boolean }>
  /** Lets go at once, and gives the focus back. */
  stop: () => string
}

/**
 * Whoever opens a chapter writes on at once. A hidden field takes what comes too early: a real one, so that every
 * input method works in it. `place` must be able to have the focus; under a dialog only the dialog is.
 */
export function catchKeys(place: Element, label: string): EarlyKeys {
  const field = document.createElement('textarea')
  field.className = 'pointer-events-none fixed top-1/3 left-1/2 size-px resize-none opacity-0'
  field.ariaLabel = label
  field.spellcheck = false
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
  const before = document.activeElement
  /** The assistant has led here while its author writes on to it. */
  const isLeftAlone = before?.matches('[data-keeps-keys]') === true
  place.append(field)
  if (!isLeftAlone) field.focus({ preventScroll: true })
  const hadFocus = isLeftAlone || document.activeElement === field

  const take = () => {
    ending.abort()
    field.remove()
    const text = field.value
    field.value = ''
    return text
  }
  return {
    hasText: () => field.value !== '',
    stop() {
      const isFocused = document.activeElement === field
      const text = take()
      if (isFocused && before instanceof HTMLElement) before.focus({ preventScroll: true })
      return text
    },
    end: () =>
      new Promise((resolve) => {
        const finish = () => {
          // What was composed is in the field a moment after its end.
          if (isComposing) field.addEventListener('compositionend', () => setTimeout(finish), { once: true })
          else {
            const isWritingOn = !hadFocus || document.activeElement === field
            resolve({ text: take(), isWritingOn })
          }
        }
        finish()
      }),
  }
}

let ofOpeningNovel: EarlyKeys | undefined

/** The first chapter that the novel shows takes them over. */
export function catchKeysForNovel(label: string): void {
  ofOpeningNovel ??= catchKeys(document.body, label)
}

/** No chapter will come. */
export function dropKeysForNovel(): void {
  ofOpeningNovel?.stop()
  ofOpeningNovel = undefined
}

export function catchKeysForChapter(label: string): EarlyKeys {
  const keys = ofOpeningNovel ?? catchKeys(document.body, label)
  ofOpeningNovel = undefined
  return keys
}

const keyOf = (chapterId: string) => `quillVane_earlyText:${chapterId}`

/**
 * Keeps what was typed for a chapter until that is open. Its author may turn to another chapter first, and end the
 * program there.
 */
export function keepEarlyText(chapterId: string, text: string): void {
  if (text !== '') keepUnsaved(keyOf(chapterId), readEarlyText(chapterId) + text)
}

export function takeEarlyText(chapterId: string): string {
  const text = readEarlyText(chapterId)
  dropUnsaved(keyOf(chapterId))
  return text
}

const readEarlyText = (chapterId: string) => (readUnsaved(keyOf(chapterId))?.value ?? '') as string
