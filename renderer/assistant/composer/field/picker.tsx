import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import {
  COMMAND_PRIORITY_HIGH,
  HISTORIC_TAG,
  KEY_DOWN_COMMAND,
  type LexicalEditor,
  type TextNode,
  type UpdateListener,
} from 'lexical'
import type { LucideIcon } from 'lucide-react'
import {
  type CSSProperties,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { Icon, useLayer } from '../../../kit/index.ts'
import { cn } from '../../../shell/index.ts'
import type { QueryToken } from '../../message/index.ts'
import { $readQuery } from './content.ts'

interface PickerRow {
  key: string
  /** Read aloud when the row is marked. */
  name: string
  icon?: LucideIcon
  content: ReactNode
  /** One line of it, and all beside the row while that is marked. */
  description?: string
  /** Writes what the row stands for in place of the query. */
  $insert: () => void
}

export interface PickerGroup {
  key: string
  label?: string
  rows: readonly PickerRow[]
}

interface OpenQuery extends QueryToken {
  /** Without what an input method is still composing. */
  settled: string
  /** Where the "@" or "/" stands on the screen. */
  rect: DOMRect
}

/** The "@" or "/" with its words at the caret, from the first key until the author turns to something else. */
export function useOpenQuery() {
  const [editor] = useLexicalComposerContext()
  const [query, setQuery] = useState<OpenQuery | 'dismissed'>()
  const open = query === 'dismissed' ? undefined : query

  const follow: UpdateListener = useEffectEvent(({ editorState, dirtyLeaves, tags }) => {
    // The editor reports once more when its field leaves the page, and then nothing has a place there.
    const isShown = editor.getRootElement() !== null
    const found = isShown && !tags.has(HISTORIC_TAG) ? editorState.read($readQuery) : undefined
    if (!found) {
      // When a composition begins, the caret is nowhere for a moment.
      if (!editor.isComposing()) setQuery(undefined)
      return
    }
    const { node, ...token } = found
    const settled = editor.isComposing() ? (open?.settled ?? '') : token.query
    const next = { ...token, settled, rect: characterRect(editor, node, token.index) }
    // Only typing opens a picker. A caret that passes by doesn't.
    setQuery((now) => (now === 'dismissed' ? now : now || dirtyLeaves.size > 0 ? next : undefined))
  })
  useEffect(() => editor.registerUpdateListener((update) => follow(update)), [editor])
  return { open, dismiss: () => setQuery((now) => now && 'dismissed') }
}

interface PickerOptions {
  open: OpenQuery | undefined
  dismiss: () => void
  groups: readonly PickerGroup[]
  /** The accessible name of the list. */
  label: string
}

interface Mark {
  /** Of the row. */
  key: string
  /** The first row is marked for these words only; where the author has moved the mark, it stays. */
  query?: string
}

/** The list that opens at "@" and "/". Without rows it is closed, and every key means what it always does. */
export function usePicker({ open, dismiss, groups, label }: PickerOptions) {
  const [editor] = useLexicalComposerContext()
  const id = useId()
  const [mark, setMark] = useState<Mark>()
  const rows = groups.flatMap((group) => group.rows)
  // The mark belongs to a row, not to a position: rows may arrive late, and Enter means the one that was seen marked.
  const isValid = mark && (mark.query === undefined || mark.query === open?.query)
  const marked = (isValid && rows.find(({ key }) => key === mark.key)) || rows[0]
  if (!open && mark) setMark(undefined)
  if (open && marked && !(isValid && mark.key === marked.key)) setMark({ key: marked.key, query: open.query })

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!marked || event.shiftKey) return false
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      const place = rows.indexOf(marked) + (event.key === 'ArrowDown' ? 1 : -1)
      setMark({ key: rows.at(place % rows.length)!.key })
    } else if (event.key === 'Enter') choose(marked)
    else if (event.key === 'Escape') dismiss()
    else return false
    event.preventDefault()
    return true
  })
  useEffect(
    () => editor.registerCommand(KEY_DOWN_COMMAND, (event) => onKeyDown(event), COMMAND_PRIORITY_HIGH),
    [editor],
  )

  function choose(row: PickerRow) {
    endComposition(editor)
    editor.update(() => {
      const query = $readQuery()
      query?.node.select(query.index, query.index + 1 + query.query.length)
      row.$insert()
    })
    // Also where it has refused, and the query still stands there.
    dismiss()
  }

  const optionId = (row: PickerRow) => `${id}${row.key}`
  return {
    /** The caret stays in the text: only its attributes tell a screen reader of the list. */
    fieldProps: {
      onBlur: dismiss,
      'aria-autocomplete': 'list',
      'aria-haspopup': 'listbox',
      'aria-controls': marked && id,
      'aria-activedescendant': marked && optionId(marked),
    } as const,
    list: open && marked && (
      <Floating rect={open.rect} width={open.trigger === '@' ? 288 : 320}>
        <div
          id={id}
          role="listbox"
          aria-label={label}
          className="max-h-[260px] scroll-py-1 overflow-y-auto p-1"
          // The field keeps the focus.
          onMouseDown={(event) => event.preventDefault()}
        >
          {groups.map(({ key, label: heading, rows: own }) => (
            <div key={key} role="group" aria-label={heading}>
              {heading && (
                <p
                  aria-hidden="true"
                  className="px-2 pt-1.5 pb-0.5 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)"
                >
                  {heading}
                </p>
              )}
              {own.map((row) => (
                <div
                  key={row.key}
                  id={optionId(row)}
                  role="option"
                  aria-selected={row === marked}
                  aria-label={row.name}
                  ref={
                    row === marked ? (element) => element?.scrollIntoView({ block: 'nearest' }) : undefined
                  }
                  onMouseMove={() => setMark({ key: row.key })}
                  onClick={() => choose(row)}
                  className={cn(
                    'flex cursor-default gap-2 rounded-(--radius-element) px-2 py-1.5',
                    row === marked && 'bg-(--color-overlay-hover)',
                  )}
                >
                  {row.icon && (
                    <Icon icon={row.icon} size="sm" color="secondary" className="mt-0.5 shrink-0" />
                  )}
                  <div className="min-w-0 grow">
                    {row.content}
                    {row.description && <Description text={row.description} isMarked={row === marked} />}
                  </div>
                </div>
              ))}
            </div>
          ))}
        </div>
      </Floating>
    ),
  }
}

function Description({ text, isMarked }: { text: string; isMarked: boolean }) {
  const { ref, show, hide, render } = useLayer()
  const line = useRef<HTMLParagraphElement>(null)
  useLayoutEffect(() => {
    const shown = line.current!
    ref(shown.closest('[role=option]'))
    // The list itself may still be closed, and measure nothing.
    const observer = new ResizeObserver(() => {
      if (isMarked && shown.scrollWidth > shown.clientWidth + 1) show()
      else hide()
    })
    observer.observe(shown)
    return () => observer.disconnect()
  }, [isMarked, text, ref, show, hide])
  return (
    <>
      <p ref={line} className="truncate text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {text}
      </p>
      {isMarked &&
        render(
          <div className="w-60 rounded-(--radius-container) bg-(--color-background-popover) p-3 text-(length:--text-supporting-size) leading-5 shadow-(--shadow-med)">
            {text}
          </div>,
          // The row itself is read aloud with all of it.
          { placement: 'end', alignment: 'start', offset: 12, role: 'presentation' },
        )}
    </>
  )
}

interface FloatingProps {
  rect: DOMRect
  width: number
  children: ReactNode
}

/** Above the character, or below it where there is no room above. */
function Floating({ rect: { left, top, bottom }, width, children }: FloatingProps) {
  const { show, render } = useLayer()
  useLayoutEffect(show)
  const style: CSSProperties = {
    width,
    left: Math.max(8, Math.min(left, innerWidth - width - 8)),
    ...(top >= 160 ? { bottom: Math.max(8, innerHeight - top + 6) } : { top: bottom + 6 }),
  }
  return render(
    <div className="rounded-(--radius-container) bg-(--color-background-popover) shadow-(--shadow-med)">
      {children}
    </div>,
    { positioning: 'custom', style },
  )
}

/** Without its end the editor waits for it, and ignores every key. */
function endComposition(editor: LexicalEditor): void {
  if (!editor.isComposing()) return
  editor.getRootElement()?.blur()
  editor.getRootElement()?.focus()
}

/** The caret itself has no place on the screen in an empty line and beside a chip. A character always has. */
function characterRect(editor: LexicalEditor, node: TextNode, index: number): DOMRect {
  const text = editor.getElementByKey(node.getKey())!.firstChild!
  const range = document.createRange()
  range.setStart(text, index)
  range.setEnd(text, index + 1)
  return range.getBoundingClientRect()
}
