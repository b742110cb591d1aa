import { type ReactNode, useState } from 'react'
import { Button, Heading, Icon } from '../../kit/index.ts'
import { cn, useTranslation, WorkspacePagination } from '../../shell/index.ts'
import type { Pages } from './use-trash.ts'

/** A picture, what was deleted, what tells it from others, how long it stays, and what can be done with it. */
const COLUMNS =
  'grid grid-cols-[20px_minmax(0,3fr)_minmax(0,2fr)_56px_auto] gap-x-3 @max-[600px]:grid-cols-[20px_minmax(0,1fr)_56px_auto]'
const ROW = 'col-span-full grid grid-cols-subgrid items-center px-2'
/** Room for it is there only while nothing is open beside the table. */
const ABOUT = 'truncate @max-[600px]:hidden'

interface TrashTableProps {
  id: string
  title: string
  /** What the third column holds. */
  about: string
  /** What the last column holds. */
  end: ReactNode
  /** What can be done with all rows. */
  action?: ReactNode
  children: ReactNode
}

export function TrashTable({ id, title, about, end, action, children }: TrashTableProps) {
  return (
    <section aria-labelledby={id} className="@container mt-8">
      <div className={COLUMNS}>
        <header className={cn(ROW, 'h-9 text-(length:--text-supporting-size) text-(--color-text-secondary)')}>
          <span className="col-span-2 -ms-2 flex items-center gap-2">
            <Heading level={3} accessibilityLevel={2} id={id}>
              {title}
            </Heading>
            {action}
          </span>
          <span className={ABOUT}>{about}</span>
          <span className="w-max justify-self-end">{end}</span>
        </header>
        <ul className="contents">{children}</ul>
      </div>
    </section>
  )
}

/** Below a table that has more than one page. */
export const TrashPages = ({ page, hasNextPage, setPage }: Pages) =>
  (page > 0 || hasNextPage) && (
    <WorkspacePagination
      page={page + 1}
      totalPages={page + (hasNextPage ? 2 : 1)}
      onPageChange={(next) => setPage(next - 1)}
    />
  )

interface TrashRowProps {
  picture: ReactNode
  name: string
  /** Of the novel that the name is from. */
  language?: string | undefined
  /** After the name. */
  note?: string
  about: ReactNode
  end?: ReactNode
  actions: ReactNode
  isOpen?: boolean
  /** Opens it for reading. */
  onOpen?: () => void
}

export function TrashRow({
  picture,
  name,
  language,
  note,
  about,
  end,
  actions,
  isOpen,
  onOpen,
}: TrashRowProps) {
  return (
    <li
      aria-current={isOpen || undefined}
      className={cn(
        ROW,
        'relative h-11 border-t border-(--color-border) focus-within:bg-(--color-overlay-hover) hover:bg-(--color-overlay-hover) aria-[current]:bg-(--color-accent-muted)',
      )}
    >
      <span aria-hidden="true" className="justify-self-center text-(--color-icon-secondary)">
        {picture}
      </span>
      <span className="truncate">
        {onOpen ? (
          <button
            type="button"
            lang={language}
            onClick={onOpen}
            className="manuscript max-w-full truncate text-start font-semibold outline-none after:absolute after:inset-0 focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-(--color-accent)"
          >
            {name}
          </button>
        ) : (
          <span lang={language} className="manuscript font-semibold">
            {name}
          </span>
        )}
        {note && (
          <span className="ms-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {note}
          </span>
        )}
      </span>
      <span className={cn(ABOUT, 'text-(--color-text-secondary)')}>{about}</span>
      <span className="w-max justify-self-end tabular-nums">{end}</span>
      <span className="relative -me-1 flex items-center">{actions}</span>
    </li>
  )
}

const DAY_MS = 86_400_000
/** What was deleted a moment ago may be ahead of the page's clock. */
const CLOCK_MS = 60_000
const FEW_DAYS = 3

export function DaysLeft({ until }: { until: number }) {
  const [now] = useState(Date.now)
  const days = Math.max(1, Math.ceil((until - now - CLOCK_MS) / DAY_MS))
  return (
    <span className={cn('flex items-center gap-1', days <= FEW_DAYS && 'text-(--color-text-warning)')}>
      {days <= FEW_DAYS && <Icon icon="warning" size="sm" />}
      {days}
    </span>
  )
}

/** Of the novel from which something was deleted, if it is still known. */
export function NovelTitle({ novel }: { novel: { title: string; language: string } | undefined }) {
  const { t } = useTranslation()
  if (!novel) return t('trash.goneNovel')
  return (
    <span lang={novel.language} className="manuscript">
      {novel.title}
    </span>
  )
}

export function RestoreButton({ isDisabled, onClick }: { isDisabled: boolean; onClick: () => void }) {
  const { t } = useTranslation()
  return (
    <Button
      variant="ghost"
      size="sm"
      label={t('trash.restore')}
      isDisabled={isDisabled}
      onClick={onClick}
      // In line with those beside which there is one more.
      className="last:me-7"
    />
  )
}
