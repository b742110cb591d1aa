/*
 * Shows and edits one text of the template in three modes. At rest it is light markup with
 * directives drawn as tokens; focus or a press puts the Lexical editor in its place, and `source`
 * is a plain text area. The draft holds the text: `write` sends each change there as an edit, and
 * it returns as `value`. Faults from the context, what the check of the text finds and news from
 * others share one status, in that order.
 */
import { type FocusEvent, memo, type MouseEvent, useEffect, useId, useMemo, useRef, useState } from 'react'
import {
  cutTemplateText,
  holdsDirective,
  readDirective,
  type TemplateChoice,
  type TemplateParameter,
  templateReferences,
} from '../../../../../shared/templates/index.ts'
import { Button, Field } from '../../../../kit/index.ts'
import { cn, Textarea, useTranslation } from '../../../../shell/index.ts'
import { put } from '../draft/edits.ts'
import { useTemplateEditing } from './editing-context.ts'
import { Directive } from './token-node.tsx'
import { WordsEditor } from './words-editor.tsx'

interface TemplateFieldProps {
  /** Where the text stands, as in `structure.beats.3.label`. */
  at: string
  label: string
  value: string | undefined
  isMultiline?: boolean
  /** Every line is an entry of a list. */
  isList?: boolean
  /** A heading that can be written in. What is wrong with it is said by whoever shows it: it has no room for that. */
  isTitle?: boolean
  hint?: string
}

/** A text of the template. Its variables are shown by their names, unless the author wants to see the source. */
export const TemplateField = memo(function TemplateField({
  at,
  label,
  value = '',
  isMultiline = false,
  isList = false,
  isTitle = false,
  hint,
}: TemplateFieldProps) {
  const { t } = useTranslation()
  const { parameters, choices, change, faults, unseen } = useTemplateEditing()
  const labelId = useId()
  // Focus moves the field between `rest` and `words`. `source` is left only by its button, not
  // when the focus goes elsewhere.
  const [mode, setMode] = useState<'rest' | 'words' | 'source'>('rest')
  const [caret, setCaret] = useState<number>()
  const leaveLater = useRelease(mode === 'words')
  const { isMalformed, missing } = useMemo(
    () => checkText(value, parameters, choices),
    [value, parameters, choices],
  )

  // For a list, each line becomes an entry: two lines `a` and `b` are stored as `['a', 'b']`. A
  // text with nothing in it has to be stored as `[]`, since `split` would make one blank entry of
  // it. Blank lines between others stay as entries.
  const write = (text: string) => change(put(at, isList ? (text ? text.split('\n') : []) : text))
  // The first that applies is shown. A directive being typed is malformed until its last brace
  // stands, so that is not reported while the editor is open.
  const fault =
    faults.get(at) ??
    (isMalformed && mode !== 'words' ? t('templates.fault.malformed') : undefined) ??
    (missing && t('templates.fault.undeclared', { name: missing }))
  const hasSource = parameters.length > 0 || choices.length > 0
  const news = unseen.get(at)
  const status = fault
    ? ({ type: 'error', message: fault } as const)
    : news === undefined
      ? undefined
      : ({ type: 'warning', message: t('common.unseenText', { text: news }) } as const)

  // A malformed text at rest is shown as source too. Focus then has to set the mode to `source`:
  // otherwise the keystroke that makes the text well-formed would swap the area for the resting
  // view under the author's hands.
  if (mode === 'source' || (isMalformed && mode === 'rest'))
    return (
      <div className="flex flex-col items-end gap-1" data-at={at}>
        <Textarea
          variant="code"
          autoSize
          width="100%"
          label={label}
          value={value}
          status={status}
          onFocus={() => setMode('source')}
          onChange={write}
        />
        <Button
          variant="ghost"
          size="sm"
          label={t('templates.text.names')}
          isDisabled={isMalformed}
          onClick={() => setMode('rest')}
        />
      </div>
    )

  const box = cn(
    isTitle
      ? 'manuscript w-80 shrink-0 truncate rounded-(--radius-element) px-2 text-[17px] leading-8 font-semibold hover:bg-(--color-overlay-hover)'
      : 'min-h-8 rounded-(--radius-element) border border-(--color-border-emphasized) px-2.5 py-[3px] leading-6 wrap-anywhere whitespace-pre-wrap',
    'cursor-text outline-offset-0 select-text focus-visible:outline-2 focus-visible:outline-(--color-accent)',
    isMultiline && 'min-h-14',
  )
  // The caret is set together with the mode because the editor reads it only once, when it is
  // made.
  const enter = (place: number) => {
    setCaret(place)
    setMode('words')
  }
  const leave = ({ currentTarget, relatedTarget, target }: FocusEvent) => {
    // Another window has the keyboard for a while.
    if (relatedTarget === null && document.activeElement === target) return
    // Focus that moves within the box, as to the buttons below the editor, does not end the
    // editing. The mode is looked at again when the callback runs, which may be later: if it has
    // become `source` by then, it must stay so.
    if (!currentTarget.contains(relatedTarget))
      leaveLater(() => setMode((now) => (now === 'words' ? 'rest' : now)))
  }
  return (
    <Field
      label={label}
      labelID={labelId}
      isGroupLabel
      isLabelHidden={isTitle}
      description={hint}
      width="100%"
      status={isTitle ? undefined : status}
      statusVariant="detached"
    >
      <div
        className={cn('flex min-w-0 gap-1.5', isTitle ? 'items-center' : 'flex-col')}
        data-at={at}
        onBlur={leave}
      >
        {mode === 'words' ? (
          <WordsEditor
            value={value}
            onChange={write}
            labelledBy={labelId}
            isMultiline={isMultiline}
            caret={caret ?? value.length}
            className={box}
            // Without variables and choices the source is what stands there.
            onShowSource={isTitle || !hasSource ? undefined : () => setMode('source')}
          />
        ) : (
          <div
            role="textbox"
            tabIndex={0}
            aria-labelledby={labelId}
            aria-multiline={isMultiline}
            aria-invalid={fault !== undefined || undefined}
            className={box}
            onFocus={() => enter(value.length)}
            onMouseDown={(event) => {
              if (event.button !== 0) return
              // Without this the press would focus the box too, and `onFocus` would put the caret
              // at the end instead of where the author pressed.
              event.preventDefault()
              enter(offsetAt(event) ?? value.length)
            }}
          >
            {isTitle && value === '' ? (
              // Without a border, nothing else would say that a name belongs there.
              <span aria-hidden="true" className="font-normal text-(--color-text-secondary)">
                {label}
              </span>
            ) : (
              <RestingText text={value} />
            )}
          </div>
        )}
      </div>
    </Field>
  )
})

/**
 * Gives each piece an offset in the source for `offsetAt` to read: plain text its start, a
 * directive its end, so that a press on a token puts the caret behind it. If `Hi {{ a }}!` is cut
 * into three pieces, they carry 0, 10 and 10. The React key is the start, here 0, 3 and 10, which
 * stays distinct.
 */
function RestingText({ text }: { text: string }) {
  let start = 0
  return cutTemplateText(text).map((piece) => {
    const from = start
    start += piece.length
    const isDirective = readDirective(piece) !== undefined
    return (
      <span key={from} data-from={isDirective ? start : from}>
        {isDirective ? <Directive source={piece} /> : piece}
      </span>
    )
  })
}

/** The character of the text that was pressed on. */
function offsetAt({ clientX, clientY }: MouseEvent): number | undefined {
  // Where the browser lacks this method, or the press hit no piece, the result is `undefined` and
  // the caller puts the caret at the end.
  const place = document.caretRangeFromPoint?.(clientX, clientY)
  const node = place?.startContainer
  const piece = (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>('[data-from]')
  if (!place || !piece) return undefined
  // The offset within the node counts only for text directly inside the piece: four characters
  // into a piece that starts at 10 gives 14. For any other node the offset of the piece stands
  // alone.
  return Number(piece.dataset.from) + (node?.parentNode === piece ? place.startOffset : 0)
}

/** What a press is on must not move away before it is released. */
function useRelease(isEnabled: boolean): (run: () => void) => void {
  const isPressed = useRef(false)
  useEffect(() => {
    if (!isEnabled) return
    const note = ({ type }: Event) => {
      isPressed.current = type === 'pointerdown'
    }
    const types = ['pointerdown', 'pointerup', 'pointercancel'] as const
    // Listening in the capture phase notes the press before a handler further down can stop it.
    // `pointerdown` also comes before the blur that the press causes, so the ref is up to date
    // when `leave` asks.
    for (const type of types) window.addEventListener(type, note, true)
    return () => {
      for (const type of types) window.removeEventListener(type, note, true)
    }
  }, [isEnabled])
  return (run) => {
    // Closing the editor takes its row of buttons away and shifts what lies below. During a press,
    // `run` therefore waits for the release, and the timeout lets the click that follows
    // `pointerup` reach its target first. A blur by keyboard runs it at once.
    if (isPressed.current) window.addEventListener('pointerup', () => setTimeout(run), { once: true })
    else run()
  }
}

/**
 * Tells broken syntax from unknown names. An exception from `templateReferences` is taken as
 * malformed, and then no names are reported.
 */
function checkText(
  text: string,
  parameters: readonly TemplateParameter[],
  choices: readonly TemplateChoice[],
): { isMalformed: boolean; missing?: string } {
  if (!holdsDirective(text)) return { isMalformed: false }
  try {
    const named = templateReferences(text)
    // A choice counts as declared only if it is `omittable`, so naming a `replaceable` one is
    // reported as well. With `hero` as the sole parameter, a text that names the parameters `hero`
    // and `town` yields `town`.
    const missing = [
      ...named.parameters.filter((name) => !parameters.some(({ key }) => key === name)),
      ...named.choices.filter((name) => !choices.some(({ id, kind }) => id === name && kind === 'omittable')),
    ]
    return { isMalformed: false, ...(missing.length > 0 && { missing: missing.join('、') }) }
  } catch {
    return { isMalformed: true }
  }
}
