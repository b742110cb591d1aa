import { Fragment, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { Button } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { proseContextRows } from './compute-prose-diff.ts'
import { ProseParagraph } from './prose-paragraph.tsx'
import { useProseRows } from './use-prose-rows.ts'

export interface ProseDiffPlace {
  /** The whole text is shown, not only the changes. */
  isWhole?: boolean
  /** How far it is scrolled. */
  top?: number
}

interface ProseDiffProps {
  before: string
  after: string
  /** Begins with the changes and what stands beside them; false shows the whole text and nothing to press. */
  contextOnly?: boolean
  /** The language of the manuscript. */
  lang?: string
  className?: string
  /** Where the reader is at first, for a comparison that was shown before. */
  place?: ProseDiffPlace
  onPlaceChange?: (change: ProseDiffPlace) => void
}

/** Where a paragraph stood before the view changed. */
interface Anchor {
  id: string
  offset: number
}

/** A change of prose, paragraph by paragraph. Long stretches that stay as they are fold into one line. */
export function ProseDiff({
  before,
  after,
  contextOnly = true,
  lang,
  className,
  place,
  onPlaceChange,
}: ProseDiffProps) {
  const { t } = useTranslation()
  const rows = useProseRows(before, after)
  const nearby = useMemo(() => proseContextRows(rows ?? []), [rows])
  const [isExpanded, setExpanded] = useState(place?.isWhole ?? false)
  const region = useRef<HTMLDivElement>(null)
  const anchor = useRef<Anchor>(undefined)

  const isFirstWrite = before.trim() === ''
  const isFoldable = contextOnly && !isFirstWrite && rows !== undefined && nearby.size < rows.length
  const isWhole = !isFoldable || isExpanded

  const switchView = () => {
    anchor.current = region.current ? findAnchor(region.current, nearby) : undefined
    setExpanded(!isExpanded)
    onPlaceChange?.({ isWhole: !isExpanded })
  }
  useLayoutEffect(() => {
    const { current: scroller } = region
    const { current: kept } = anchor
    const row = kept && scroller?.querySelector(`[data-row="${kept.id}"]`)
    if (row && scroller) scroller.scrollTop += distance(row, scroller) - kept.offset
    anchor.current = undefined
  }, [isWhole])
  const [startsAt] = useState(place?.top)
  const isReady = rows !== undefined
  useLayoutEffect(() => {
    if (isReady && startsAt && region.current) region.current.scrollTop = startsAt
  }, [isReady, startsAt])

  return (
    <div
      role="group"
      aria-label={t('editor.proseDiff.title')}
      className={cn('flex min-h-0 flex-col', className)}
    >
      {isFoldable && (
        <Button
          variant="ghost"
          size="sm"
          label={t(isWhole ? 'editor.proseDiff.nearby' : 'editor.proseDiff.full')}
          aria-pressed={isWhole}
          onClick={switchView}
          className="self-end"
        />
      )}
      <div
        ref={region}
        role="group"
        aria-label={t('editor.proseDiff.prose')}
        aria-busy={rows === undefined || undefined}
        onScroll={({ currentTarget }) => onPlaceChange?.({ top: currentTarget.scrollTop })}
        tabIndex={0}
        lang={lang}
        className="manuscript min-h-0 overflow-y-auto pb-1"
      >
        {rows?.map((row) => {
          const isHidden = !isWhole && !nearby.has(row.id)
          const endsRun = isHidden && (row.id === rows.length - 1 || nearby.has(row.id + 1))
          return (
            <Fragment key={row.id}>
              <ProseParagraph
                row={row}
                isFirstWrite={isFirstWrite}
                isHidden={isHidden}
                className="not-first:mt-1"
              />
              {endsRun && (
                <button
                  type="button"
                  onClick={switchView}
                  className="flex w-full items-center gap-2 font-(family-name:--font-family-body) text-(length:--text-supporting-size) leading-6 text-(--color-text-secondary) after:grow after:border-t after:border-(--color-border) hover:text-(--color-text-primary)"
                >
                  {t('editor.proseDiff.hidden', { count: lengthOfRun(row.id, nearby) })}
                </button>
              )}
            </Fragment>
          )
        })}
      </div>
    </div>
  )
}

/** How many rows up to this one are hidden in a row. */
function lengthOfRun(end: number, nearby: ReadonlySet<number>): number {
  let start = end
  while (start > 0 && !nearby.has(start - 1)) start--
  return end - start + 1
}

const distance = (row: Element, scroller: Element) =>
  row.getBoundingClientRect().top - scroller.getBoundingClientRect().top

/** The first paragraph in sight that both views show. */
function findAnchor(scroller: Element, nearby: ReadonlySet<number>): Anchor | undefined {
  const { top } = scroller.getBoundingClientRect()
  for (const row of scroller.querySelectorAll<HTMLElement>('[data-row]')) {
    const id = row.dataset.row ?? ''
    if (!nearby.has(Number(id)) || row.getBoundingClientRect().bottom <= top) continue
    return { id, offset: distance(row, scroller) }
  }
  return undefined
}
