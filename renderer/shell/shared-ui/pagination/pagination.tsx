/*
 * Draws a row of page buttons between a step back and a step forward, with an optional summary in
 * front. The page and the count are first made whole and brought into range; `pageItems` then
 * decides which numbers and gaps appear, and each press passes through `goTo` before it reaches
 * `onPageChange`. No state is held here, so the marked page moves only when the owner passes
 * another `page`. `WorkspacePagination` is the same pager in compact form, with translated labels.
 */
import type { HTMLAttributes, ReactNode } from 'react'
import { Button, Icon } from '../../../kit/index.ts'
import { cn } from '../../cn.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { pageItems } from './page-items.ts'

interface PaginationProps extends Omit<HTMLAttributes<HTMLElement>, 'children'> {
  /** From 1. Out of range, the nearest page there is. */
  page: number
  totalPages: number
  onPageChange: (page: number) => void
  labels: { navigation: string; previous: string; next: string; page: (page: number) => string }
  summary?: ReactNode
  /** The page is on its way: nothing else can be chosen until it is here. */
  busy?: boolean
  density?: 'comfortable' | 'compact'
}

/**
 * Cuts off fractions and never goes below 1: 2.9 becomes 2, -3 becomes 1, and NaN or an infinite
 * value becomes 1. The pager therefore has at least one page, even for an empty list.
 */
const wholePage = (value: number) => (Number.isFinite(value) ? Math.max(1, Math.trunc(value)) : 1)

export function Pagination({
  page,
  totalPages,
  onPageChange,
  labels,
  summary,
  busy = false,
  density = 'comfortable',
  className,
  ...attributes
}: PaginationProps) {
  const total = wholePage(totalPages)
  // The upper bound is the cleaned total, so page 99 of 5 marks page 5.
  const current = Math.min(wholePage(page), total)
  const goTo = (wanted: number) => {
    // The page that is already current stays an enabled button, and this check is what keeps a
    // press on it from asking the owner for the same page again.
    if (!busy && wanted >= 1 && wanted <= total && wanted !== current) onPageChange(wanted)
  }
  const step = (direction: 'previous' | 'next', isDisabled: boolean) => {
    // Compact steps show the chevron alone. Comfortable ones show it beside the text, on the outer
    // side: before it for the previous page, after it for the next.
    const icon = direction === 'previous' ? 'chevronLeft' : 'chevronRight'
    return (
      <Button
        variant="ghost"
        size="sm"
        label={labels[direction]}
        isIconOnly={density === 'compact'}
        icon={density === 'compact' || direction === 'previous' ? icon : undefined}
        endContent={density === 'comfortable' && direction === 'next' ? <Icon icon={icon} /> : undefined}
        isDisabled={busy || isDisabled}
        onClick={() => goTo(direction === 'previous' ? current - 1 : current + 1)}
      />
    )
  }
  // On the only page there is nothing to choose.
  if (total === 1) {
    // A summary is still worth showing. Only `className` reaches this paragraph; the remaining
    // attributes belong to the `nav`, which isn't drawn here.
    return summary === undefined ? null : (
      <p className={cn('flex text-(--color-text-secondary) tabular-nums', className)}>{summary}</p>
    )
  }
  return (
    <nav
      {...attributes}
      aria-label={labels.navigation}
      aria-busy={busy || undefined}
      className={cn('flex flex-wrap items-center gap-1 tabular-nums', className)}
    >
      {summary !== undefined && <span className="me-3 text-(--color-text-secondary)">{summary}</span>}
      {step('previous', current === 1)}
      {pageItems(current, total).map((item, index) =>
        item === 'gap' ? (
          <span key={index < 3 ? 'gap-before' : 'gap-after'} aria-hidden="true" className="w-7 text-center">
            …
          </span>
        ) : (
          <Button
            key={item}
            variant="ghost"
            size="sm"
            label={labels.page(item)}
            aria-label={labels.page(item)}
            aria-current={item === current ? 'page' : undefined}
            isDisabled={busy}
            onClick={() => goTo(item)}
            className={cn(
              'min-w-7 px-1',
              item === current && 'bg-(--color-neutral) text-(--color-text-primary)',
            )}
          >
            {item}
          </Button>
        ),
      )}
      {step('next', current === total)}
    </nav>
  )
}

/** The pager under a list that fills a workspace. */
export function WorkspacePagination({ className, ...props }: Omit<PaginationProps, 'labels' | 'density'>) {
  const { t } = useTranslation()
  return (
    <Pagination
      {...props}
      density="compact"
      labels={{
        navigation: t('common.pagination'),
        previous: t('assets.batch.previousPage'),
        next: t('assets.batch.nextPage'),
        page: (page) => t('common.pageNumber', { page }),
      }}
      className={cn('mt-4 justify-end border-t border-(--color-border) pt-3', className)}
    />
  )
}
