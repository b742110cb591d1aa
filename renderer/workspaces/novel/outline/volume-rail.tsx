/*
 * Lists the volumes of a novel and, beneath the shown one, its chapters, as one flat run of rows
 * of which only a part is drawn. The shown volume and the marked chapter come from the parent, and
 * clicks go back to it through callbacks; the only state held here is which volume is folded.
 * Marks for unsaved text are looked up on each render. Wide and narrow layouts are both in the
 * markup, and container width decides which of them is visible.
 */
import { useLayoutEffect, useState } from 'react'
import type { ChapterHeading } from '../../../../shared/novel/index.ts'
import { Selector, showWholeWhenCutOff, useWindowedRows } from '../../../kit/index.ts'
import { chapterInColumns, cn, useTranslation } from '../../../shell/index.ts'
import { idsWithUnsavedText } from './text-keys.ts'

/** A volume as the outline shows it; the first one may stand for the chapters that are in none. */
export interface VolumeGroup {
  id: string
  title: string
  chapters: readonly ChapterHeading[]
}

interface VolumeRailProps {
  language: string
  volumes: readonly VolumeGroup[]
  shownId: string
  /** The chapter that was gone to last. */
  chapterId: string | undefined
  onSelectVolume: (volumeId: string) => void
  onSelectChapter: (chapterId: string) => void
}

/**
 * Each kind of row names the other's field as undefined, so that testing the volume alone tells
 * the two apart after they are taken out of the row.
 */
type RailRow =
  | { id: string; volume: VolumeGroup; chapter?: undefined }
  | { id: string; chapter: ChapterHeading; volume?: undefined }

/**
 * The height of h-8 is 32 pixels at the usual root size, the same as the row height given to the
 * windowed list. Change the two together.
 */
const row =
  'flex h-8 w-full items-center gap-2 rounded-(--radius-element) px-2 text-start -outline-offset-2 hover:bg-(--color-overlay-hover) aria-[current]:bg-(--color-accent-muted)'

/** All volumes, and under the one that is shown its chapters. In a narrow room the volumes alone are offered, as a list to open. */
export function VolumeRail({
  language,
  volumes,
  shownId,
  chapterId,
  onSelectVolume,
  onSelectChapter,
}: VolumeRailProps) {
  const { t } = useTranslation()
  // The next volume may be a thousand chapters further down.
  const [foldedId, setFoldedId] = useState<string>()
  // A single id is enough, as only the shown volume is ever open. A fold remembered for another
  // volume has no effect on this one.
  const isFolded = foldedId === shownId
  // With three volumes and ten chapters in the shown second one there are 13 rows: two volumes,
  // the ten chapters, then the third volume. Folded, there are three.
  const rows = volumes.flatMap((volume): RailRow[] => [
    { id: volume.id, volume },
    ...(volume.id === shownId && !isFolded
      ? volume.chapters.map((chapter) => ({ id: chapter.id, chapter }))
      : []),
  ])
  const unsavedIds = idsWithUnsavedText()
  // Covers the volume's own text and those of its chapters. The size is tested first, so that long
  // chapter lists are not walked when nothing is unsaved.
  const isUnsaved = ({ id, chapters }: VolumeGroup) =>
    unsavedIds.size > 0 && (unsavedIds.has(id) || chapters.some((chapter) => unsavedIds.has(chapter.id)))
  const shownRow = rows.findIndex(({ id }) => id === shownId)
  // Both rows are kept so that the marked one can be found in the list even when it lies far
  // outside the visible part. An index of -1, as for a chapter inside a folded volume, stands for
  // no row.
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLUListElement>({
    count: rows.length,
    rowHeight: 32,
    keep: [shownRow, rows.findIndex(({ id }) => id === chapterId)],
  })
  // Follows a change of volume, not of chapter: a click on a chapter leaves the rail where it is.
  // At most one row carries the mark, the chapter if one was gone to and otherwise the volume, and
  // a row already in full view is not moved.
  useLayoutEffect(() => {
    listRef.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [listRef, shownId])
  return (
    <>
      {volumes.length > 1 && (
        <div className="hidden shrink-0 pe-8 @max-[760px]:block">
          <Selector
            label={t('novel.outline.volumes')}
            isLabelHidden
            width="100%"
            value={shownId}
            options={volumes.map((volume) => ({
              value: volume.id,
              label: [volume.title, isUnsaved(volume) && t('assets.volumeOutline.unsaved')]
                .filter(Boolean)
                .join(' · '),
            }))}
            onChange={onSelectVolume}
          />
        </div>
      )}
      <nav
        aria-label={t('assets.volumeOutline.volumeNav')}
        className="-ms-2 min-h-0 w-58 shrink-0 overflow-y-auto pb-8 @max-[760px]:hidden"
      >
        <ul ref={listRef}>
          {parts.flatMap(({ from, to, isDrawn }) =>
            isDrawn
              ? rows.slice(from, to).map(({ id, volume, chapter }, offset) => (
                  <li key={id} {...rowProps(from + offset)}>
                    {volume ? (
                      <button
                        type="button"
                        aria-current={id === shownId && chapterId === undefined ? 'page' : undefined}
                        aria-expanded={id === shownId && !isFolded}
                        className={row}
                        onClick={() => {
                          // A click on the open volume folds it, and a second click opens it
                          // again. A click on any other volume clears the fold, so that one shows
                          // its chapters at once.
                          setFoldedId(id === shownId && !isFolded ? id : undefined)
                          // Called for a fold as well. The parent then forgets the chapter gone
                          // to, and the mark returns to the volume's row instead of staying on a
                          // hidden chapter.
                          onSelectVolume(id)
                        }}
                      >
                        <span
                          lang={language}
                          onPointerEnter={showWholeWhenCutOff}
                          className="manuscript min-w-0 grow truncate font-semibold"
                        >
                          {volume.title}
                        </span>
                        {id !== shownId && isUnsaved(volume) && <UnsavedDot />}
                        <Figure>{volume.chapters.length || ''}</Figure>
                      </button>
                    ) : (
                      <ChapterButton
                        chapter={chapter}
                        language={language}
                        isCurrent={id === chapterId}
                        isUnsaved={unsavedIds.has(id)}
                        onSelect={onSelectChapter}
                      />
                    )}
                  </li>
                ))
              : [<li key={`room ${from}`} aria-hidden="true" style={{ height: heightOf({ from, to }) }} />],
          )}
        </ul>
      </nav>
    </>
  )
}

interface ChapterButtonProps {
  chapter: ChapterHeading
  language: string
  isCurrent: boolean
  isUnsaved: boolean
  onSelect: (chapterId: string) => void
}

function ChapterButton({ chapter, language, isCurrent, isUnsaved, onSelect }: ChapterButtonProps) {
  // The number is undefined for some chapters; then no figure is drawn and the name takes the
  // whole width.
  const { number, name } = chapterInColumns(chapter)
  return (
    <button
      type="button"
      aria-current={isCurrent ? 'page' : undefined}
      className={row}
      onClick={() => onSelect(chapter.id)}
    >
      {number !== undefined && <Figure className="min-w-5 text-end">{number}</Figure>}
      <span lang={language} onPointerEnter={showWholeWhenCutOff} className="manuscript min-w-0 grow truncate">
        {name}
      </span>
      {isUnsaved && <UnsavedDot />}
    </button>
  )
}

/**
 * The span has no text, so its role and label are what tells a screen reader that something is
 * unsaved.
 */
function UnsavedDot() {
  const { t } = useTranslation()
  return (
    <span
      role="img"
      aria-label={t('assets.volumeOutline.unsaved')}
      className="size-1.5 shrink-0 rounded-full bg-(--color-accent)"
    />
  )
}

/**
 * Digits of equal width keep the numbers aligned from row to row. The rail passes an empty string
 * for a volume without chapters, so no 0 is shown there.
 */
const Figure = ({ className, children }: { className?: string; children: string | number }) => (
  <span
    className={cn(
      'shrink-0 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums',
      className,
    )}
  >
    {children}
  </span>
)
