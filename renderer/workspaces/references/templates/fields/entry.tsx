/*
 * Draws a titled list whose rows open to the fields of one item each. The list decides only how an
 * item is added, and each row keeps for itself whether it is open and whether its removal was
 * refused. Removal goes by path through `remove` of the editing context, whose answer decides if
 * the warning shows. The context's `target` works the other way: it opens a row from outside when
 * a field within it is to be seen.
 */
import { ChevronDown, ChevronRight, Plus, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button, Heading, Icon } from '../../../../kit/index.ts'
import { cn, StatusMessage, useTranslation } from '../../../../shell/index.ts'
import { TemplateText } from '../../../../templates/index.ts'
import { useTemplateEditing } from './editing-context.ts'

interface EntryListProps {
  title: string
  /** Absent where there is no room for more. */
  onAdd?: () => void
  /** In place of the button, where there are several kinds. */
  add?: ReactNode
  children: ReactNode
}

/**
 * `add` takes the place of the plain button altogether. With neither `add` nor `onAdd`, the button
 * is still drawn but disabled, so the header looks the same when the list is full.
 */
export function EntryList({ title, onAdd, add, children }: EntryListProps) {
  const { t } = useTranslation()
  return (
    <section aria-label={title} className="mb-6">
      <header className="mb-2 flex min-h-7 items-center">
        <Heading level={3} accessibilityLevel={2} className="grow">
          {title}
        </Heading>
        {add ?? (
          <Button
            variant="ghost"
            size="sm"
            icon={Plus}
            label={t('assets.workbench.addRow')}
            aria-label={`${t('assets.workbench.addRow')} · ${title}`}
            isDisabled={!onAdd}
            onClick={onAdd}
            className="-me-2"
          />
        )}
      </header>
      <ul>{children}</ul>
    </section>
  )
}

interface EntryProps {
  /** Where it stands, as in `structure.beats.3`. */
  at: string
  title: string
  note?: string
  /** The program has named it, not the author's story. */
  isPlain?: boolean
  children: ReactNode
}

/** One thing of a list: a line that opens to its fields. */
export function Entry({ at, title, note, isPlain = false, children }: EntryProps) {
  const { t } = useTranslation()
  const { parameters, choices, remove, target } = useTemplateEditing()
  const [isOpen, setOpen] = useState(false)
  // The target this row has already answered. It is compared by identity: the same object does not
  // reopen a row that the author has closed, while a new object with the same path does.
  const [seenTarget, setSeenTarget] = useState<typeof target>()
  const [isRefused, setRefused] = useState(false)
  // State is set while rendering, so React renders the row again at once, already open. The new
  // target must be noted in this branch, or the row would render without end.
  if (target !== seenTarget) {
    setSeenTarget(target)
    // The dot keeps neighbours apart: `structure.beats.1.label` opens `structure.beats.1`, but
    // `structure.beats.12.label` does not. A target elsewhere leaves an open row open.
    if (target?.at.startsWith(`${at}.`)) setOpen(true)
  }
  return (
    <li className="group border-t border-(--color-border)">
      <div className="flex h-11 items-center">
        <button
          type="button"
          aria-expanded={isOpen}
          className="flex h-full min-w-0 grow items-center gap-2 text-start -outline-offset-2"
          onClick={() => setOpen(!isOpen)}
        >
          <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" color="secondary" />
          <span className={cn('truncate', isPlain ? 'font-medium' : 'manuscript font-semibold')}>
            {title ? <TemplateText text={title} parameters={parameters} choices={choices} /> : '…'}
          </span>
          {note && (
            <span className="shrink-0 truncate text-(length:--text-supporting-size) text-(--color-text-secondary)">
              {note}
            </span>
          )}
        </button>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={Trash2}
          label={`${t('assets.workbench.stateRemoveRow')} · ${title}`}
          className={cn(
            '-me-1.5',
            !isOpen && 'opacity-0 group-focus-within:opacity-100 group-hover:opacity-100',
          )}
          onClick={() => setRefused(!remove(at))}
        />
      </div>
      {isRefused && (
        <StatusMessage tone="warning" className="mb-3">
          {t('templates.edit.inUse')}
        </StatusMessage>
      )}
      {isOpen && <div className="flex flex-col gap-3 pb-4">{children}</div>}
    </li>
  )
}

/** Two short fields beside each other. */
export const Pair = ({ children }: { children: ReactNode }) => (
  <div className="grid items-start gap-3 @min-[520px]:grid-cols-2">{children}</div>
)
