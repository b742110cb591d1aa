/*
 * Draws the scrolling area of the library, from waiting and empty states to the chosen view.
 * `shape` decides between timeline, table and grouped list; the table and the list get `rows`, a
 * single page, while the timeline gets the whole of `shown` with the full library beside it. A
 * click on a row goes back through `browser.toggle`, and the active id that results drives the
 * scrolling here.
 */
import { useLayoutEffect, useRef } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { Delayed, lateView, LoadingState, useTranslation } from '../../../shell/index.ts'
import type { ViewMode } from './asset-browser-controls.tsx'
import { type AssetRow, AssetTable } from './asset-table.tsx'
import { GroupedAssetList } from './grouped-asset-list.tsx'
import type { useAssetBrowser } from './use-asset-browser.ts'
import type { useAssetLibrary } from './use-asset-library.ts'

/**
 * The import runs inside the function, so loading this module does not by itself load the
 * timeline's.
 */
const AssetEventTimelineList = lateView(
  async () => (await import('../timeline/asset-event-timeline-list.tsx')).AssetEventTimelineList,
)

interface AssetListingProps {
  project: ProjectRecord | undefined
  library: ReturnType<typeof useAssetLibrary>
  browser: ReturnType<typeof useAssetBrowser>
  /** The page of assets that is shown; a timeline shows all. */
  rows: readonly AssetRow[]
  shape: ViewMode | 'timeline'
  onEdit: (assetId: string) => void
  onDelete: (assetId: string) => void
  /** Whether the timeline is being arranged. */
  onEditorOpenChange: (isOpen: boolean) => void
}

/** The assets that the author has asked for, in a list that scrolls by itself. */
export function AssetListing({
  project,
  library: { assets, error },
  browser,
  rows,
  shape,
  onEdit,
  onDelete,
  onEditorOpenChange,
}: AssetListingProps) {
  const { t } = useTranslation()
  const { shown, activeId, page } = browser
  const list = useRef<HTMLDivElement>(null)
  // Another page starts at its top. Layout effects run in the order in which they are written, so
  // this one has to stay first: after the next one, it would undo the scroll to the active row.
  useLayoutEffect(() => {
    list.current?.scrollTo(0, 0)
  }, [page])
  // Table and list put `aria-current` on the active row alone, which is how it is found here.
  // `nearest` leaves a row that is already in view where it is, and with no such row on this page
  // nothing moves.
  useLayoutEffect(() => {
    if (activeId) list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [activeId, page])

  const row = { activeAssetId: activeId, onEdit }
  const selection = { selectedIds: browser.selectedIds, onSelectionChange: browser.setSelectedIds }
  return (
    <div ref={list} className="-me-(--scrollbar) min-h-0 grow overflow-y-auto [scrollbar-gutter:stable]">
      {!assets && error === undefined && (
        <div className="grid h-40 place-items-center">
          <Delayed>
            <LoadingState>{t('common.loading')}</LoadingState>
          </Delayed>
        </div>
      )}
      {assets && shown.length === 0 && shape !== 'timeline' && (
        <p className="py-8 text-(--color-text-secondary)">
          {t(assets.length === 0 ? 'assets.table.noAssets' : 'assets.table.noMatches')}
        </p>
      )}
      {shape === 'timeline' && project && assets && (
        <AssetEventTimelineList
          {...row}
          {...selection}
          project={project}
          assets={shown}
          library={assets}
          onRowClick={browser.toggle}
          onEditorOpenChange={onEditorOpenChange}
        />
      )}
      {shape === 'table' && shown.length > 0 && (
        <AssetTable
          {...row}
          {...selection}
          assets={rows}
          isOfOneKind={browser.filter.kind !== 'all'}
          onRowClick={browser.toggle}
        />
      )}
      {shape === 'list' && shown.length > 0 && (
        <GroupedAssetList
          {...row}
          assets={rows}
          totalCounts={browser.counts}
          onActivate={browser.toggle}
          onDelete={onDelete}
        />
      )}
    </div>
  )
}
