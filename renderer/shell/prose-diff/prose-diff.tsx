import { Fragment, type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { Button } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { excerptOf, isWrittenAnew, proseContextRows, type ProseRow } from './compute-prose-diff.ts'
import { ProseParagraph } from './prose-paragraph.tsx'
import { useProseRows } from './use-prose-rows.ts'

export interface ProseDiffPlace {
  /** The whole text is shown, not only the changes. */
  isWhole?: boolean
  /** The first paragraph in sight. Pixels would not lead back to it: nothing above it has its height before it was seen. */
  reading?: RowInSight
}

interface RowInSight {
  row: string
  /** How far below the upper edge it begins. */
  offset: number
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

/** By then all that a scroll has brought into sight has its height. */
const RESTING_MS = 100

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
  const anchor = useRef(place?.reading)

  const isFirstWrite = before.trim() === ''
  const isAnew = useMemo(() => rows !== undefined && isWrittenAnew(rows), [rows])
  const hasFolds = rows !== undefined && nearby.size < rows.length
  const isFoldable = contextOnly && !isFirstWrite && !isAnew && (hasFolds || (rows?.some(isLong) ?? false))
  const isWhole = !isFoldable || isExpanded

  const switchView = () => {
    anchor.current = region.current ? findRowInSight(region.current, (row) => nearby.has(row)) : undefined
    setExpanded(!isExpanded)
    onPlaceChange?.({ isWhole: !isExpanded })
  }
  const isReady = rows !== undefined
  useLayoutEffect(() => {
    const { current: scroller } = region
    const { current: kept } = anchor
    if (!isReady || !scroller || !kept) return undefined
    anchor.current = undefined
    const bringBack = () => {
      const row = scroller.querySelector(`[data-row="${kept.row}"]`)
      if (row) scroller.scrollTop += distance(row, scroller) - kept.offset
    }
    bringBack()
    // What comes into sight with it gets its height now, and the observer speaks before anybody sees that.
    const observer = new ResizeObserver(() => {
      bringBack()
      observer.disconnect()
    })
    observer.observe(scroller)
    return () => observer.disconnect()
  }, [isReady, isWhole])

  const resting = useRef<ReturnType<typeof setTimeout>>(undefined)
  const keepPlace = (scroller: Element) => {
    // Whoever is at the beginning has no place to keep.
    if (scroller.isConnected)
      onPlaceChange?.({ reading: scroller.scrollTop > 0 ? findRowInSight(scroller) : undefined })
  }

  return (
    <div
      role="group"
      aria-label={t('editor.proseDiff.title')}
      className={cn('flex min-h-0 flex-col', className)}
    >
      {isFoldable && isWhole && (
        <Button
          variant="ghost"
          size="sm"
          label={t('editor.proseDiff.nearby')}
          onClick={switchView}
          className="self-end"
        />
      )}
      <div
        ref={region}
        role="group"
        aria-label={t('editor.proseDiff.prose')}
        aria-busy={rows === undefined || undefined}
        onScroll={({ currentTarget }) => {
          clearTimeout(resting.current)
          resting.current = setTimeout(() => keepPlace(currentTarget), RESTING_MS)
        }}
        tabIndex={0}
        lang={lang}
        className="manuscript min-h-0 overflow-y-auto pb-1"
      >
        {isAnew && <WrittenAnew before={before} after={after} />}
        {(isAnew ? undefined : rows)?.map((row, _, all) => {
          const isHidden = !isWhole && !nearby.has(row.id)
          const endsRun = isHidden && (row.id === all.length - 1 || nearby.has(row.id + 1))
          return (
            <Fragment key={row.id}>
              <ProseParagraph
                row={row}
                isFirstWrite={isFirstWrite}
                isHidden={isHidden}
                isExcerpt={!isWhole}
                className={DRAWN_IN_SIGHT}
              />
              {endsRun && (
                <FoldLine onOpen={switchView}>
                  {t('editor.proseDiff.hidden', { count: lengthOfRun(row.id, nearby) })}
                </FoldLine>
              )}
            </Fragment>
          )
        })}
        {!isWhole && !hasFolds && <FoldLine onOpen={switchView}>{t('editor.proseDiff.full')}</FoldLine>}
      </div>
    </div>
  )
}

/** The line under new words hangs below the last one, too. */
const DRAWN_IN_SIGHT =
  '[contain-intrinsic-height:auto_5lh] [content-visibility:auto] [overflow-clip-margin:4px] not-first:mt-1'

/** Where hardly a word stays, the new text is read first, and the old one by itself. */
function WrittenAnew({ before, after }: Pick<ProseDiffProps, 'before' | 'after'>) {
  const { t } = useTranslation()
  const [hasEarlier, setHasEarlier] = useState(false)
  return (
    <>
      <Unmarked text={after} />
      <FoldLine isOpen={hasEarlier} onOpen={() => setHasEarlier(!hasEarlier)}>
        {t('editor.proseDiff.earlier')}
      </FoldLine>
      {hasEarlier && <Unmarked text={before} />}
    </>
  )
}

const Unmarked = ({ text }: { text: string }) =>
  text
    .split('\n')
    .map((value, id) => (
      <ProseParagraph
        key={id}
        row={{ id, changed: false, segments: [{ value: value || '\u00a0' }] }}
        isFirstWrite
        className={DRAWN_IN_SIGHT}
      />
    ))

interface FoldLineProps {
  isOpen?: boolean
  onOpen: () => void
  children: ReactNode
}

/** In the place of what is not shown. */
function FoldLine({ isOpen, onOpen, children }: FoldLineProps) {
  const { lang } = useTranslation()
  return (
    <button
      type="button"
      lang={lang}
      aria-expanded={isOpen}
      onClick={onOpen}
      className="flex w-full items-center gap-2 font-(family-name:--font-family-body) text-(length:--text-supporting-size) leading-6 text-(--color-text-secondary) after:grow after:border-t after:border-(--color-border) hover:text-(--color-text-primary)"
    >
      {children}
    </button>
  )
}

/** About as much as a line holds beside the chapter. */
const LINE_LENGTH = 50

/** Whether a paragraph takes more room than its change needs. */
const isLong = ({ changed, segments }: ProseRow): boolean =>
  changed ? excerptOf(segments) !== segments : segments[0]!.value.length > LINE_LENGTH

/** How many rows up to this one are hidden in a row. */
function lengthOfRun(end: number, nearby: ReadonlySet<number>): number {
  let start = end
  while (start > 0 && !nearby.has(start - 1)) start--
  return end - start + 1
}

const distance = (row: Element, scroller: Element) =>
  row.getBoundingClientRect().top - scroller.getBoundingClientRect().top

/** The first paragraph in sight, of those that are wanted. */
function findRowInSight(scroller: Element, isWanted = (_row: number) => true): RowInSight | undefined {
  const { top } = scroller.getBoundingClientRect()
  for (const row of scroller.querySelectorAll<HTMLElement>('[data-row]:not([hidden])')) {
    const id = row.dataset.row ?? ''
    if (!isWanted(Number(id)) || row.getBoundingClientRect().bottom <= top) continue
    return { row: id, offset: distance(row, scroller) }
  }
  return undefined
}
