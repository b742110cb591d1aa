import { Undo2 } from 'lucide-react'
import type { ChapterSummary } from '../../../../../shared/novel/index.ts'
import { CLAIM_STANCES, type ClaimStance, MAX_CLAIM_TEXT_CHARS } from '../../../../../shared/story/index.ts'
import { Button, TextInput } from '../../../../kit/index.ts'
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

/** What the character knows, believes or has heard, one thing a line. */
export function AssetKnowledgeFields({ chapters, rows, isDisabled, onChange }: AssetKnowledgeFieldsProps) {
  const { t } = useTranslation()
  const chapterOptions = useChapterOptions(chapters)
  const replace = (row: KnowledgeRow, part: Partial<KnowledgeRow>) =>
    onChange(rows.map((other) => (other === row ? { ...row, ...part } : other)))
  return (
    <>
      <ul className="flex flex-col gap-3">
        {rows.map((row) => {
          const isLocked = isDisabled || row.removed
          return (
            <li
              key={row.key}
              className={cn('flex flex-col gap-1.5', row.removed && 'line-through opacity-60')}
            >
              <div className="flex items-start gap-1.5">
                <TextInput
                  label={t('assets.workbench.knowledgeFactPlaceholder')}
                  placeholder={t('assets.workbench.knowledgeFactPlaceholder')}
                  isLabelHidden
                  width="100%"
                  maxLength={MAX_CLAIM_TEXT_CHARS}
                  value={row.fact}
                  isDisabled={isLocked}
                  onChange={(fact) => replace(row, { fact })}
                  className="min-w-0 grow"
                />
                <Button
                  variant="ghost"
                  isIconOnly
                  icon={row.removed ? Undo2 : 'close'}
                  isDisabled={isDisabled}
                  label={t(
                    row.removed ? 'assets.workbench.knowledgeUndoRemove' : 'assets.workbench.stateRemoveRow',
                  )}
                  onClick={() =>
                    row.stored
                      ? replace(row, { removed: !row.removed })
                      : onChange(rows.filter((other) => other !== row))
                  }
                />
              </div>
              {row.removed ? (
                <p className="text-(length:--text-supporting-size)">
                  {t('assets.workbench.knowledgePendingDelete')}
                </p>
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
                    onChange={(stance) => replace(row, { stance: stance as ClaimStance })}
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
                    onChange={(chapterId) => replace(row, { learnedChapterId: chapterId || null })}
                  />
                </div>
              )}
            </li>
          )
        })}
      </ul>
      <AddRowButton isDisabled={isDisabled} onClick={() => onChange([...rows, newKnowledgeRow()])} />
    </>
  )
}
