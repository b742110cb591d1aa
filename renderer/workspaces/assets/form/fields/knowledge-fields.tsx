/*
 * Edits the list of things a character knows, with a fact, a stance and the chapter where it was
 * learned for each. The list may be long, so rows outside the drawn ranges are replaced by empty
 * items of the same height, and a row is memoized. For that to help, the callback given to the
 * rows must stay the same function while still seeing the newest list, which is what latest
 * provides. Edits run from a row through replace to onChange, as a whole new list.
 */
import { Undo2 } from 'lucide-react'
import { memo, useCallback } from 'react'
import type { ChapterSummary } from '../../../../../shared/novel/index.ts'
import { CLAIM_STANCES, type ClaimStance, MAX_CLAIM_TEXT_CHARS } from '../../../../../shared/story/index.ts'
import { Button, TextInput, useLatest, useWindowedRows } from '../../../../kit/index.ts'
import { cn, Selector, useTranslation } from '../../../../shell/index.ts'
import { stanceLabelKeys } from '../../detail/ledger-sections.tsx'
import { type KnowledgeRow, newKnowledgeRow } from '../asset-form.ts'
import { useChapterOptions } from '../chapter-options.ts'
import { AddRowButton } from './add-row-button.tsx'

interface AssetKnowledgeFieldsProps {
  chapters: readonly ChapterSummary[]
  rows: readonly KnowledgeRow[]
  isDisabled: boolean
  onChange: (rows: KnowledgeRow[]) => void
}

/**
 * Given to the windowing as the height of a row. A change to the fields, gaps or bottom padding of
 * a row calls for another look at it.
 */
const ROW_HEIGHT = 78

/** What the character knows, believes or has heard, one thing a line. */
export function AssetKnowledgeFields({ chapters, rows, isDisabled, onChange }: AssetKnowledgeFieldsProps) {
  const chapterOptions = useChapterOptions(chapters)
  // Each part is a run of rows, drawn or not. A drawn run is sliced out of rows, so rowProps needs
  // the index in the whole list: in a run starting at 20, the second row has offset 1 and index
  // 21.
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLUListElement>({
    count: rows.length,
    rowHeight: ROW_HEIGHT,
  })
  // Lets replace stay unchanged between renders without holding on to an old list or an old
  // onChange.
  const latest = useLatest({ rows, onChange })
  /** Always the same function, so that a key draws no row but its own. */
  const replace = useCallback(
    (row: KnowledgeRow, part: Partial<KnowledgeRow> | undefined) => {
      // Read when called, not when the callback is made; otherwise an edit would start from the
      // rows of the first render and drop later ones.
      const { rows: current, onChange: change } = latest.current
      // Finds the row by identity, not by key. From [a, b, c], a part for b gives [a, new b, c],
      // and undefined gives [a, c]. The others keep their identity, so their memoized fields are
      // not drawn again. A row object that is no longer in the list changes nothing.
      change(current.flatMap((other) => (other !== row ? [other] : part ? [{ ...row, ...part }] : [])))
    },
    [latest],
  )
  return (
    <>
      <ul ref={listRef}>
        {parts.flatMap(({ from, to, isDrawn }) =>
          isDrawn ? (
            rows.slice(from, to).map((row, offset) => (
              <li key={row.key} {...rowProps(from + offset)} className="not-last:pb-3">
                <KnowledgeFields
                  row={row}
                  chapterOptions={chapterOptions}
                  isDisabled={isDisabled}
                  onReplace={replace}
                />
              </li>
            ))
          ) : (
            <li key={`room ${from}`} aria-hidden="true" style={{ height: heightOf({ from, to }) }} />
          ),
        )}
      </ul>
      <AddRowButton isDisabled={isDisabled} onClick={() => onChange([...rows, newKnowledgeRow()])} />
    </>
  )
}

interface KnowledgeFieldsProps {
  row: KnowledgeRow
  /**
   * Compared by reference like the other props: a new array here draws all visible rows again.
   */
  chapterOptions: ReturnType<typeof useChapterOptions>
  isDisabled: boolean
  /** Takes the row away when it gets nothing in its place. */
  onReplace: (row: KnowledgeRow, part: Partial<KnowledgeRow> | undefined) => void
}

const KnowledgeFields = memo(function KnowledgeFields({
  row,
  chapterOptions,
  isDisabled,
  onReplace,
}: KnowledgeFieldsProps) {
  const { t } = useTranslation()
  // Removal depends on row.stored. A saved row stays in the list with removed flipped, struck
  // through, its fact locked and its selectors replaced by a notice, and the same button brings it
  // back. A row that was never saved has nothing to undo and disappears at once. For the chapter,
  // '' in the selector stands for null in the row.
  return (
    <div className={cn('flex flex-col gap-1.5', row.removed && 'line-through opacity-60')}>
      <div className="flex items-start gap-1.5">
        <TextInput
          label={t('assets.workbench.knowledgeFactPlaceholder')}
          placeholder={t('assets.workbench.knowledgeFactPlaceholder')}
          isLabelHidden
          width="100%"
          maxLength={MAX_CLAIM_TEXT_CHARS}
          value={row.fact}
          isDisabled={isDisabled || row.removed}
          onChange={(fact) => onReplace(row, { fact })}
          className="min-w-0 grow"
        />
        <Button
          variant="ghost"
          isIconOnly
          icon={row.removed ? Undo2 : 'close'}
          isDisabled={isDisabled}
          label={t(row.removed ? 'assets.workbench.knowledgeUndoRemove' : 'assets.workbench.stateRemoveRow')}
          onClick={() => onReplace(row, row.stored ? { removed: !row.removed } : undefined)}
        />
      </div>
      {row.removed ? (
        <p className="text-(length:--text-supporting-size)">{t('assets.workbench.knowledgePendingDelete')}</p>
      ) : (
        <div className="flex gap-1.5">
          <Selector
            size="sm"
            label={t('assets.workbench.knowledgeStance')}
            isLabelHidden
            width={150}
            value={row.stance}
            isDisabled={isDisabled}
            options={CLAIM_STANCES.map((value) => ({ value, label: t(stanceLabelKeys[value]) }))}
            onChange={(stance) => onReplace(row, { stance: stance as ClaimStance })}
          />
          <Selector
            size="sm"
            label={t('assets.workbench.knowledgeChapter')}
            isLabelHidden
            width={150}
            hasSearch
            value={row.learnedChapterId ?? ''}
            isDisabled={isDisabled}
            options={chapterOptions}
            onChange={(chapterId) => onReplace(row, { learnedChapterId: chapterId || null })}
          />
        </div>
      )}
    </div>
  )
})
