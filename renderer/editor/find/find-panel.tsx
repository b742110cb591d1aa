/*
 * Shows the find and replace fields over the prose and turns clicks and keys into calls on
 * useMatches, which does the searching. The panel keeps no search state itself: what is typed goes
 * up through onChange and comes back as state. Its matches are lent to the parent through a ref,
 * so that keys pressed outside the panel can step through them too.
 */
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { useLexicalEditable } from '@lexical/react/useLexicalEditable'
import { REDO_COMMAND, UNDO_COMMAND } from 'lexical'
import { ChevronDown, ChevronUp, WholeWord } from 'lucide-react'
import { type KeyboardEvent, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { Button, isImeKeyEvent, TextInput, useLayerDismissal } from '../../kit/index.ts'
import { eventToChord, SearchInput, useTranslation } from '../../shell/index.ts'
import { PROSE_SCROLL_CLASS } from '../frame/use-footer-drawer.ts'
import type { FindQuery } from './find-text.ts'
import { useMatches } from './use-matches.ts'

/** What the panel remembers from chapter to chapter. */
export interface FindState extends FindQuery {
  isOpen: boolean
  /** It begins behind what is selected, which its author has found before. */
  isGoingOn: boolean
  replacement: string
}

interface FindPanelProps {
  state: FindState
  onChange: (change: Partial<FindState>) => void
  /** In a language without words between blanks there are no whole ones to look for. */
  hasWords: boolean
  inputRef: Ref<HTMLInputElement>
  matchesRef: Ref<Pick<ReturnType<typeof useMatches>, 'go'>>
}

/** Floats over the top of the paper. */
export function FindPanel({ state, onChange, hasWords, inputRef, matchesRef }: FindPanelProps) {
  const { t } = useTranslation()
  const [editor] = useLexicalComposerContext()
  const isEditable = useLexicalEditable()
  const { text, replacement, isWholeWords, isGoingOn } = state
  const matches = useMatches({ text, isWholeWords }, isGoingOn)
  // Without a dependency list the handle is renewed after each render, so the parent does not step
  // through outdated matches.
  useImperativeHandle(matchesRef, () => matches)
  const close = () => {
    onChange({ isOpen: false })
    matches.leave()
  }
  useLayerDismissal({ isActive: true, onDismiss: close })
  const panel = useRef<HTMLDivElement>(null)
  // Measured before the browser paints, so the prose does not visibly jump. Closing the panel runs
  // the cleanup, which takes the room away again.
  useLayoutEffect(() => {
    const scroller = editor.getRootElement()?.closest<HTMLElement>(`.${PROSE_SCROLL_CLASS}`)
    // The lower edge of the panel, with the gap above it included.
    const height = panel.current ? panel.current.offsetTop + panel.current.offsetHeight : 0
    if (!scroller) return undefined
    return makeRoom(scroller, height)
  }, [editor])

  const handleKeyDown = (event: KeyboardEvent) => {
    // Reached when the focus is on a button of the panel, for example after replacing: undo then
    // acts on the chapter although the focus is not in it.
    const command = HISTORY[eventToChord(event.nativeEvent) ?? '']
    // A field has a history of its own.
    if (!command || event.target instanceof HTMLInputElement) return
    event.preventDefault()
    editor.dispatchCommand(command, undefined)
  }
  const isNothingThere = matches.count === 0
  const count = isNothingThere ? t('editor.find.none') : `${matches.position} / ${matches.count}`
  // The result of a replacement goes before the count. With nothing typed there is no status,
  // rather than a message that nothing was found.
  const status =
    matches.replaced === undefined
      ? text !== '' && count
      : t('editor.find.replaced', { count: matches.replaced })
  return (
    <div
      ref={panel}
      role="search"
      aria-label={t('editor.find.title')}
      onKeyDown={handleKeyDown}
      className="absolute end-4 top-2 z-1 grid w-[min(400px,100%-32px)] grid-cols-[1fr_auto] gap-x-1 gap-y-2 rounded-(--radius-container) bg-(--color-background-popover) p-2 shadow-(--shadow-med)"
    >
      <SearchInput
        size="sm"
        inputRef={inputRef}
        label={t('editor.find.title')}
        placeholder={t('editor.find.title')}
        value={text}
        suffix={
          <span role="status" className="tabular-nums">
            {status}
          </span>
        }
        onChange={(value) => onChange({ text: value })}
        onKeyDown={(event) => {
          // Enter goes forward and Shift+Enter back.
          if (event.key !== 'Enter') return
          event.preventDefault()
          matches.go(event.shiftKey ? -1 : 1)
        }}
      />
      <div className="flex justify-end">
        {hasWords && (
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon={WholeWord}
            label={t('editor.find.wholeWords')}
            aria-pressed={isWholeWords}
            onClick={() => onChange({ isWholeWords: !isWholeWords })}
          />
        )}
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={ChevronUp}
          label={t('editor.find.previous')}
          isDisabled={isNothingThere}
          onClick={() => matches.go(-1)}
        />
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={ChevronDown}
          label={t('editor.find.next')}
          isDisabled={isNothingThere}
          onClick={() => matches.go(1)}
        />
        <Button variant="ghost" size="sm" isIconOnly icon="close" label={t('common.close')} onClick={close} />
      </div>
      <TextInput
        size="sm"
        label={t('editor.find.replacement')}
        isLabelHidden
        placeholder={t('editor.find.replacement')}
        value={replacement}
        onChange={(value) => onChange({ replacement: value })}
        onKeyDown={(event) => {
          // An Enter that only confirms a word in an input method must not replace anything.
          if (event.key !== 'Enter' || isImeKeyEvent(event)) return
          event.preventDefault()
          // The buttons are disabled when the chapter cannot be edited, but Enter does not pass
          // through them and needs its own check.
          if (isEditable) matches.replace(replacement)
        }}
      />
      <div className="flex justify-end gap-1">
        <Button
          variant="ghost"
          size="sm"
          label={t('editor.find.replace')}
          isDisabled={!isEditable || isNothingThere}
          onClick={() => matches.replace(replacement)}
        />
        <Button
          variant="ghost"
          size="sm"
          label={t('editor.find.replaceAll')}
          isDisabled={!isEditable || isNothingThere}
          onClick={() => matches.replaceAll(replacement)}
        />
      </div>
    </div>
  )
}

/** Brings the first lines out from under the panel. Further down in the chapter nothing moves. */
function makeRoom(scroller: HTMLElement, height: number): () => void {
  // The padding comes first: near the end of the chapter the browser would otherwise cut the new
  // scroll position down to the old height.
  const pad = (padding: string, scrollTop: number) => {
    scroller.style.paddingTop = padding
    scroller.scrollTop = scrollTop
  }
  const { scrollTop } = scroller
  // With a height of 90, a chapter scrolled to 40 goes to 0 and its first lines stand below the
  // panel. One scrolled to 300 goes to 390, which makes up for the 90 added above it.
  pad(`${height}px`, scrollTop < height ? 0 : scrollTop + height)
  // Starts from where the reader is by now, so 390 becomes 300 again. The position is read before
  // the padding goes, and a negative result ends up at 0.
  return () => pad('', scroller.scrollTop - height)
}

/**
 * Redo has two chords, as platforms differ in which one they use.
 */
const HISTORY: Partial<Record<string, typeof UNDO_COMMAND>> = {
  'Mod+Z': UNDO_COMMAND,
  'Mod+Shift+Z': REDO_COMMAND,
  'Mod+Y': REDO_COMMAND,
}
