import { type FocusEvent, type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react'
import { isImeKeyEvent } from '../../../kit/index.ts'
import {
  cn,
  formatFriendlyDate,
  readUnsaved,
  registerEditorSave,
  useAction,
  useClock,
  useLeaving,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { GoneNotice, GoneText, SavedNotice, TwoTexts, UnsavedNotice } from './unsaved-text.tsx'

export interface OutlineTextProps {
  /** Keeps what is typed until it is saved. */
  unsavedKey: string
  /** Of the novel, in which the text is written. */
  language: string
  stored: string
  label: string
  placeholder: string
  /** One line, which has to say something. */
  isTitle?: boolean
  /** How the words look, in the field as well as outside it. */
  className?: string
  /** Refuses when another text than `before` stands there by now. */
  save: (text: string, before: string | undefined) => Promise<unknown>
  readStored: () => Promise<string>
  /** What it belongs to was deleted. Words that were typed until then can still be read and copied. */
  isGone?: boolean
  /** Hears whether its author is writing, or has written what is not saved. */
  onWrite: (isWritten: boolean) => void
}

/** The words stand on the same spot, in the field and outside it. */
const PLACE =
  '-mx-2 block w-[calc(100%+1rem)] rounded-(--radius-element) border px-[7px] py-[3px] text-start wrap-anywhere whitespace-pre-wrap'

/** A text of the plan. It opens as a field where it stands, and is saved as soon as its author leaves it. */
export function OutlineText({
  unsavedKey,
  language,
  stored,
  label,
  placeholder,
  isTitle = false,
  className,
  save,
  readStored,
  isGone = false,
  onWrite,
}: OutlineTextProps) {
  const { t } = useTranslation()
  const now = useClock()
  const form = useUnsavedForm(unsavedKey, { text: stored }, ['text'])
  const [isOpen, setIsOpen] = useState(false)
  /** Where the caret goes when the field opens. Afterwards it is the author's. */
  const caret = useRef<number>(undefined)
  /** Half a word is no text yet. It is kept until the author goes on. */
  const isComposing = useRef(false)
  /** It was left by the keyboard, which then stays with it. */
  const [takesFocus, setTakesFocus] = useState(false)
  const [savedAt, setSavedAt] = useState<number>()
  const isUnsaved = form.changes.text !== undefined
  const text = isOpen || isUnsaved ? form.fields.text : stored
  /** Then there is nothing to write. */
  const isAsStored = text.trim() === stored.trim() || (isTitle && !text.trim())

  /** Others have written there while the field was open. Before that is replaced, it has to stand beside the author's words. */
  const isOtherUnseen = useRef(false)
  const saving = useAction(async () => {
    const isSaved = await form.save(
      async ({ text: typed }, before) => {
        if (typed !== undefined) await save(typed, before.text)
        return true
      },
      async () => ({ text: await readStored() }),
    )
    isOtherUnseen.current = !isSaved
    if (isSaved) setSavedAt(Date.now())
  }, 'assets.volumeOutline.saveFailed')
  /** One after the other, or the second would be refused for what the first has written. */
  const queue = useRef(Promise.resolve())
  const commit = async () => {
    if (!isUnsaved || isGone || isAsStored) return
    await (queue.current = queue.current.then(async () => {
      if (!isOtherUnseen.current) await saving.run()
    }))
  }
  /** While the field is open, its author may go on after a blank, or with a new title. */
  const dropBlanks = () => {
    if (isUnsaved && !isGone && isAsStored) form.startOver()
  }
  const close = (how: { byKeyboard: boolean }) => {
    setTakesFocus(how.byKeyboard)
    setIsOpen(false)
  }
  const giveUp = useLeaving(isUnsaved && !isAsStored, () => {
    form.startOver()
    close({ byKeyboard: true })
  })
  const leave = (how: { byKeyboard: boolean }) => {
    close(how)
    dropBlanks()
    void commit()
  }

  const latest = useRef({ isOpen, commit, dropBlanks, onWrite })
  useEffect(() => {
    latest.current = { isOpen, commit, dropBlanks, onWrite }
  })
  useEffect(() => {
    // The program may have ended while the field was open.
    latest.current.dropBlanks()
    // A field that is taken away reports no blur. What was left undecided stays so.
    const saveOpen = async () => {
      const { current } = latest
      if (current.isOpen) await current.commit()
    }
    const unregister = registerEditorSave(async () => {
      if (!isComposing.current) await saveOpen()
      // What was left a moment ago may still be on its way.
      await queue.current
    })
    return () => {
      unregister()
      latest.current.dropBlanks()
      void saveOpen().then(() => {
        if (readUnsaved(unsavedKey) === undefined) latest.current.onWrite(false)
      })
    }
  }, [unsavedKey])
  const isWritten = isOpen || isUnsaved
  useEffect(() => onWrite(isWritten), [onWrite, isWritten])

  if (isOpen) {
    return (
      <>
        <textarea
          lang={text ? language : undefined}
          aria-label={label}
          placeholder={placeholder}
          value={text}
          rows={1}
          maxLength={isTitle ? 500 : 200_000}
          autoFocus
          spellCheck={false}
          className={cn(
            PLACE,
            'field-sizing-content resize-none border-(--focus-outline-color) bg-(--color-background-surface) shadow-[0_0_0_1px_var(--focus-outline-color)] outline-none',
            className,
          )}
          onFocus={({ currentTarget }) => {
            // It also comes back from another window.
            if (caret.current !== undefined) currentTarget.setSelectionRange(caret.current, caret.current)
            caret.current = undefined
          }}
          onChange={({ target }) =>
            form.change({ text: isTitle ? target.value.replaceAll('\n', ' ') : target.value })
          }
          onCompositionStart={() => (isComposing.current = true)}
          onCompositionEnd={() => (isComposing.current = false)}
          onKeyDown={(event: KeyboardEvent) => {
            if (isImeKeyEvent(event.nativeEvent)) return
            if (event.key === 'Escape') {
              event.stopPropagation()
              // Or the browser closes the question with the same key.
              event.preventDefault()
              giveUp.leave()
            }
            if (event.key === 'Enter' && isTitle) {
              event.preventDefault()
              leave({ byKeyboard: true })
            }
          }}
          onBlur={({ currentTarget }: FocusEvent) => {
            // Until that is answered, the words are neither saved nor given up.
            if (giveUp.isAsked) return
            // The author only looks at another window.
            if (document.activeElement === currentTarget) void commit()
            else leave({ byKeyboard: false })
          }}
        />
        {isGone && <GoneNotice />}
        {giveUp.question}
      </>
    )
  }

  if (isGone && isUnsaved) return <GoneText text={text} language={language} onDiscard={form.startOver} />

  const open = (event: MouseEvent<HTMLElement>) => {
    if (!isUnsaved) form.catchUp({ text: stored })
    if (!saving.isPending) isOtherUnseen.current = false
    setSavedAt(undefined)
    caret.current = text ? caretUnder(event) : 0
    setIsOpen(true)
  }
  const isUndecided = isUnsaved && !isAsStored && !saving.isPending
  if (isUndecided && saving.error === undefined) {
    return (
      <TwoTexts
        message={
          form.unseen.text === undefined && form.keptAt !== undefined
            ? t('common.unsaved.restored', { time: formatFriendlyDate(form.keptAt, t, now) })
            : t('assets.volumeOutline.conflict')
        }
        language={language}
        mine={text}
        stored={stored}
        onOpen={open}
        onKeepMine={() => void saving.run()}
        onKeepStored={form.startOver}
      />
    )
  }
  return (
    <div className="min-w-0">
      <button
        type="button"
        lang={text ? language : undefined}
        title={t('assets.volumeOutline.clickToEdit')}
        autoFocus={takesFocus}
        className={cn(
          PLACE,
          'cursor-text border-transparent hover:border-(--color-border-emphasized)',
          className,
          !text && 'text-(--color-text-secondary)',
        )}
        // The field that is left grows smaller, and this one moves away from under the pointer.
        onPointerDown={({ currentTarget, pointerId }) => currentTarget.setPointerCapture(pointerId)}
        onClick={open}
      >
        <span className={isTitle ? undefined : 'line-clamp-3'}>{text || placeholder}</span>
      </button>
      {isUndecided && <UnsavedNotice onRetry={() => void saving.run()}>{saving.error}</UnsavedNotice>}
      {savedAt !== undefined && !isUnsaved && <SavedNotice key={savedAt} />}
    </div>
  )
}

/** Where in the words was clicked; by the keyboard, at their end. */
function caretUnder({ clientX, clientY, detail, currentTarget }: MouseEvent<HTMLElement>): number {
  const place = detail > 0 ? document.caretRangeFromPoint?.(clientX, clientY) : undefined
  const isInWords = place?.startContainer.nodeType === Node.TEXT_NODE
  return isInWords && currentTarget.contains(place.startContainer)
    ? place.startOffset
    : currentTarget.textContent.length
}
