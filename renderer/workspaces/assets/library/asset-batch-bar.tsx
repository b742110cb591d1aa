/*
 * Draws the footer under a set of assets: on one side the total or, once something is chosen, the
 * actions for the choice, on the other the pages. It holds no state and carries nothing out
 * itself; each press is passed to the owner through a callback.
 */
import { Trash2, Unlink } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import { useTranslation, WorkspacePagination } from '../../../shell/index.ts'

interface AssetBatchBarProps {
  /**
   * Zero switches the left side to the total and hides both actions, so neither can be pressed
   * without a choice.
   */
  selectedCount: number
  totalCount: number
  currentPage: number
  totalPages: number
  onPageChange: (page: number) => void
  /** Absent where no novel is open that they could leave. */
  onUnlinkSelected: (() => void) | undefined
  /**
   * Takes no ids, as the bar knows only how many are chosen; the owner has to work from its own
   * selection.
   */
  onDeleteSelected: () => void
}

/** What can be done with all chosen assets, and the way to the other pages. */
export function AssetBatchBar({
  selectedCount,
  totalCount,
  currentPage,
  totalPages,
  onPageChange,
  onUnlinkSelected,
  onDeleteSelected,
}: AssetBatchBarProps) {
  const { t } = useTranslation()
  return (
    <footer className="flex min-h-14 flex-wrap items-center justify-between gap-2 border-t border-(--color-border) py-2">
      <div className="flex flex-wrap items-center gap-2">
        {selectedCount === 0 ? (
          <span className="text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
            {t('assets.batch.total', { count: totalCount })}
          </span>
        ) : (
          <>
            <span className="me-2 tabular-nums">{t('assets.batch.selected', { count: selectedCount })}</span>
            {onUnlinkSelected && (
              <Button
                size="sm"
                icon={Unlink}
                label={t('assets.batch.removeFromProject')}
                onClick={onUnlinkSelected}
              />
            )}
            <Button
              variant="ghost"
              size="sm"
              icon={Trash2}
              label={t('assets.batch.deleteSelected')}
              onClick={onDeleteSelected}
              className="text-(--color-text-error)"
            />
          </>
        )}
      </div>
      <WorkspacePagination
        page={currentPage}
        totalPages={totalPages}
        onPageChange={onPageChange}
        className="mt-0 border-0 pt-0"
      />
    </footer>
  )
}
