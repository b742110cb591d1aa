import { memo, useState } from 'react'
import { Badge, showWholeWhenCutOff } from '../../../../kit/index.ts'
import { chapterInColumns, cn, indexRow, Tooltip, useTranslation } from '../../../../shell/index.ts'
import { RowEnd } from './row-end.tsx'
import { chapterMenu } from './row-menus.ts'

export interface ChapterRowActions {
  onSelectChapter: (chapterId: string) => void
  onEditChapter: (chapterId: string) => void
  onDeleteChapter: (chapterId: string) => void
}

interface ChapterRowProps extends ChapterRowActions {
  id: string
  title: string
  /** Of the novel. */
  language: string
  orderIndex: number
  isSelected: boolean
  /** The Tab key leads here. */
  isTabStop: boolean
  /** Open issues, and how heavy the heaviest is. */
  issueCount: number
  maxSeverity: number
}

/** Takes plain values and lasting functions, so that a row is drawn anew only when it has changed. */
export const ChapterRow = memo(function ChapterRow({
  id,
  title,
  language,
  orderIndex,
  isSelected,
  isTabStop,
  issueCount,
  maxSeverity,
  onSelectChapter,
  onEditChapter,
  onDeleteChapter,
}: ChapterRowProps) {
  const { t } = useTranslation()
  const { number, name } = chapterInColumns({ orderIndex, title })
  // A menu and a tooltip for every row would cost more than the rows themselves.
  const [isNear, setIsNear] = useState(false)
  return (
    <div className="group relative" onPointerEnter={() => setIsNear(true)} onFocus={() => setIsNear(true)}>
      <button
        type="button"
        aria-current={isSelected ? 'page' : undefined}
        tabIndex={isTabStop ? 0 : -1}
        className={cn(
          indexRow,
          // What can be done with the row stands at its end while the author is there.
          'group-focus-within:pe-9 group-hover:pe-9 group-has-[[aria-haspopup][aria-expanded=true]]:pe-9 aria-[current]:pe-9',
          'pe-3',
        )}
        onClick={() => onSelectChapter(id)}
      >
        {number !== undefined && (
          <Tooltip
            content={t('editor.tree.chapterNumber', { index: number })}
            focusTrigger="never"
            isEnabled={isNear}
          >
            <span className="min-w-5 shrink-0 text-end text-(length:--text-supporting-size) font-normal text-(--color-text-secondary) tabular-nums">
              {number}
            </span>
          </Tooltip>
        )}
        <span
          lang={language}
          onPointerEnter={showWholeWhenCutOff}
          className="manuscript truncate [&:lang(ja)]:tracking-[0.02em] [&:lang(zh)]:tracking-[0.02em]"
        >
          {name}
        </span>
        {issueCount > 0 && (
          <Badge
            variant={maxSeverity >= 3 ? 'error' : 'warning'}
            label={issueCount}
            aria-label={t('notifications.findings', { count: issueCount })}
            className="ms-auto shrink-0"
          />
        )}
      </button>
      {(isNear || isSelected) && (
        <RowEnd
          title={title}
          items={chapterMenu(id, { onEditChapter, onDeleteChapter }, t)}
          isShown={isSelected}
        />
      )}
    </div>
  )
})
