/*
 * Lays out the assets of one novel or of all novels: controls, listing, the details of the active
 * asset, and the dialogs. `useAssetLibrary` supplies the assets, and `useAssetBrowser` makes rows,
 * an active id and a selection of them. The active id decides which record is read, and that
 * record fills both the sidebar and the large graph. Changes come back through `library.put` or
 * `library.drop`, together with opening or closing the details, so that list and sidebar agree.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import type { AssetDetail, AssetMention } from '../../../shared/story/index.ts'
import {
  cn,
  ErrorState,
  lateView,
  requireSignedInAccount,
  StatusMessage,
  useAppStore,
  useMainContentWidth,
  useTranslation,
} from '../../shell/index.ts'
import { AssetDetailSidebar } from './detail/asset-detail-sidebar.tsx'
import { useAssetRecord } from './detail/use-asset-record.ts'
import { useAssetEditing } from './form/use-asset-editing.tsx'
import { useAddingFromLibrary } from './library/add-from-library.tsx'
import { AssetBatchBar } from './library/asset-batch-bar.tsx'
import {
  AssetFilterMenu,
  AssetToolbar,
  AssetTypeTabs,
  type ViewMode,
} from './library/asset-browser-controls.tsx'
import { AssetDeletion } from './library/asset-deletion.tsx'
import { AssetListing } from './library/asset-listing.tsx'
import { useAssetBrowser } from './library/use-asset-browser.ts'
import { useAssetLibrary } from './library/use-asset-library.ts'
import { useLeavingNovel } from './library/use-leaving-novel.tsx'
import type { Novels } from './library/use-novels.ts'
import { useRelationEditing } from './relations/use-relation-editing.tsx'

/**
 * The dynamic import keeps the code of the large graph out of this module until the view is
 * needed.
 */
const AssetRelationshipGraphView = lateView(
  async () => (await import('./graph/asset-relationship-graph-view.tsx')).AssetRelationshipGraphView,
)

/**
 * With `project`, relations can be made and changed, and assets can leave the novel or be added
 * from the library. Without it those handlers are left out, and `novels` supplies titles and
 * languages.
 */
interface AssetManagementWorkspaceProps {
  /** Absent in the library of all novels. */
  project?: ProjectRecord
  /** What stands above the list. */
  header?: ReactNode
  /**
   * Read on the first render only: a later value does not change the view that is open.
   */
  defaultViewMode: ViewMode
  /** An asset to be brought forward, also when it is the same as before. */
  highlighted?: { assetId: string }
  /** Names the novel of each row where that is not plain from the page. */
  novels?: Novels
  onOpenMention: (mention: AssetMention) => void
}

/** From this width on the details stand beside the list. */
const ASSET_DETAIL_SIDE_BY_SIDE_WIDTH = 1080
/**
 * What docked details take from the list. It agrees with `basis-100` in the sidebar: 100 steps of
 * 0.25rem are 400 pixels at a root size of 16.
 */
const DETAIL_WIDTH = 400
/** From this width on all buttons above the list have room for their words. */
const ROOMY_LIST_WIDTH = 960

/** The people, places, things, groups, rules and events of a novel or of all, and what is known of each. */
export function AssetManagementWorkspace({
  project,
  header,
  defaultViewMode,
  highlighted,
  novels,
  onOpenMention,
}: AssetManagementWorkspaceProps) {
  const { t } = useTranslation()
  const library = useAssetLibrary(project?.id)
  const { assets } = library
  const browser = useAssetBrowser(library, highlighted)
  const { filter, shown, activeId, selectedIds } = browser
  // In an open novel its language holds for all rows; in the library of all, each asset has the
  // language of its own novel.
  const languageOf = (projectId = '') => project?.language ?? novels?.languageOf(projectId)
  const rows = browser.rows.map((asset) => ({
    ...asset,
    sourceLabel: novels?.labelOf(asset.projectId),
    language: languageOf(asset.projectId),
  }))
  const [viewMode, setViewMode] = useState(defaultViewMode)
  // Only the events of one novel become a timeline; in the library of all, the same choice gives a
  // plain list. The check that follows sets state while rendering, and its test for a selection
  // that isn't empty is what keeps it from repeating.
  const isTimeline = project !== undefined && filter.kind === 'event' && viewMode === 'list'
  // A list has no boxes: what was ticked elsewhere could be deleted there unseen.
  if (viewMode === 'list' && !isTimeline && selectedIds.size > 0) browser.setSelectedIds(new Set())
  const [isEditorOpen, setEditorOpen] = useState(false)

  const search = useRef<HTMLInputElement>(null)
  // The field is looked up when the focus is asked for, since the ref is still null during the
  // first render.
  useLibrarySearchRequest(project?.id, () => search.current?.focus())

  const isDocked = useMainContentWidth((width) => width >= ASSET_DETAIL_SIDE_BY_SIDE_WIDTH)
  // Details that lie over the list take no width from it, so they count only when docked.
  const detailWidth = activeId && isDocked ? DETAIL_WIDTH : 0
  // At a width of 1300 the list is roomy without details. With them 1300 - 400 = 900 is left,
  // which is below 960, and the buttons become narrow.
  const isNarrow = useMainContentWidth((width) => width - detailWidth < ROOMY_LIST_WIDTH)
  const record = useAssetRecord(activeId, project?.id)
  const asset = record.value?.asset
  // The entry in the list has a name and a novel already, while the full record is still being
  // read.
  const active = assets?.find(({ id }) => id === activeId)
  /** They are no longer in this library, whether they are gone or only left the novel. */
  const drop = (ids: ReadonlySet<string>) => {
    library.drop(ids)
    // Otherwise the sidebar would stay open on an asset that the list no longer has.
    if (activeId && ids.has(activeId)) browser.close()
  }
  const leaving = useLeavingNovel(project, drop)
  // A save can also take the asset out of the open novel, so it ends in one of two ways: listed
  // and opened, or dropped and reported.
  const takeSaved = (saved: AssetDetail, isInNovel: boolean) => {
    if (isInNovel) {
      // It is put into the library along with being shown, so that a newly created asset is in the
      // list when its details open.
      library.put(saved)
      browser.show(saved.id)
    } else {
      drop(new Set([saved.id]))
      // `drop` has closed the details if they were open, so the notice is what tells the author
      // where the asset went. It counts one, as a save concerns a single asset.
      leaving.tell(1)
    }
  }
  const editing = useAssetEditing({ project, novels, assets: assets ?? [], onSaved: takeSaved })
  // Undefined means that no deletion is being asked about, and the dialog is not mounted.
  const [deletedIds, setDeletedIds] = useState<readonly string[]>()
  // The row's own button and the batch bar both come through here, so neither opens the dialog
  // without a signed-in account.
  const askDeletion = (ids: readonly string[]) => {
    if (requireSignedInAccount()) setDeletedIds(ids)
  }

  // Undefined until it is there, 'failed' when only the relations could not be read, otherwise an
  // object with the graph as its `value`.
  const graph = record.value?.graph
  // It is not reset when another asset is chosen: if the new graph has no edge with this id,
  // nothing is found and nothing is selected.
  const [selectedEdgeId, setSelectedEdgeId] = useState<string>()
  // Only its id is kept: after a save the relation has new words.
  const selectedEdge =
    graph && graph !== 'failed' ? graph.value.edges.find(({ id }) => id === selectedEdgeId) : undefined
  const relations = useRelationEditing(project, assets ?? [])
  const adding = useAddingFromLibrary({
    project,
    assets: assets ?? [],
    // Expects at least one asset, as the first one is opened without a check. All are put into the
    // library, but only that one is shown.
    onAdded: (added) => {
      added.forEach(library.put)
      browser.show(added[0]!.id)
    },
  })
  /** Whose graph is open: when that asset is gone, the next one that is chosen opens none. */
  const [graphAssetId, setGraphAssetId] = useState<string>()

  // Built once and placed in one of two spots: beside the section when docked, otherwise inside
  // the list's container. Crossing the width limit moves it to another parent, so React mounts it
  // anew. Without an active asset it renders nothing.
  const details = activeId && (
    <AssetDetailSidebar
      record={record.value}
      hasFailed={!record.value && record.error !== undefined}
      onRetry={() => void record.refresh()}
      name={asset?.name ?? active?.name ?? ''}
      language={languageOf((asset ?? active)?.projectId)}
      novelTitle={asset ? novels?.labelOf(asset.projectId) : undefined}
      selectedEdge={selectedEdge}
      onSelectNode={browser.show}
      onSelectEdge={setSelectedEdgeId}
      onOpenGraph={() => setGraphAssetId(activeId)}
      onCreateRelation={project && (() => relations.openRelationCreate(activeId))}
      onEditRelation={project && relations.openRelationEdit}
      relationNotice={relations.notice}
      onEdit={() => editing.edit(activeId)}
      onOpenMention={onOpenMention}
      closedMentionReason={({ projectId }) => novels?.closedReasonOf(projectId)}
      onClose={isDocked ? undefined : browser.close}
    />
  )
  return (
    <div
      className={cn(
        'flex h-full min-h-0 bg-(--color-background-surface)',
        project ? '[--assets-padding-top:24px]' : '[--assets-padding-top:40px]',
      )}
    >
      <section
        aria-label={t('assets.workspace')}
        className="@container flex min-w-0 grow flex-col px-8 pt-(--assets-padding-top)"
      >
        {header}
        <div className="flex flex-col gap-3 pb-3">
          <AssetToolbar
            query={library.query}
            onQueryChange={browser.setQuery}
            searchRef={search}
            sort={isTimeline ? undefined : browser.sort}
            onSortChange={browser.setSort}
            viewMode={viewMode}
            onViewModeChange={setViewMode}
            kind={filter.kind === 'all' ? undefined : filter.kind}
            isCreateSecondary={isTimeline && isEditorOpen}
            onCreate={editing.create}
            onAddFromLibrary={project && filter.kind !== 'event' ? adding.open : undefined}
            isNarrow={isNarrow}
          />
          <div className="flex items-center justify-between gap-2">
            <AssetTypeTabs
              counts={browser.counts}
              selectedType={filter.kind}
              onTypeChange={(kind) => browser.setFilter({ ...filter, kind })}
            />
            <AssetFilterMenu filter={filter} onChange={browser.setFilter} />
          </div>
        </div>
        {library.error !== undefined && (
          <ErrorState retry={library.refresh}>{t('assets.workspace.loadFailed')}</ErrorState>
        )}
        {leaving.notice}
        {editing.error && <StatusMessage tone="error">{editing.error}</StatusMessage>}
        {/* The details lie over the list where there is no room beside it, never over what stands above. */}
        <div className="relative flex min-h-0 grow flex-col">
          <AssetListing
            project={project}
            library={library}
            browser={browser}
            rows={rows}
            shape={isTimeline ? 'timeline' : viewMode}
            onEdit={editing.edit}
            onDelete={(id) => askDeletion([id])}
            onEditorOpenChange={setEditorOpen}
          />
          {shown.length > 0 && (
            <AssetBatchBar
              selectedCount={selectedIds.size}
              totalCount={shown.length}
              currentPage={isTimeline ? 1 : browser.page}
              totalPages={isTimeline ? 1 : browser.totalPages}
              onPageChange={browser.setPage}
              onUnlinkSelected={project && (() => void leaving.leave(selectedIds))}
              onDeleteSelected={() => askDeletion([...selectedIds])}
            />
          )}
          {!isDocked && details}
        </div>
      </section>
      {isDocked && details}
      {relations.dialog}
      {asset && asset.id === graphAssetId && (
        <AssetRelationshipGraphView
          asset={asset}
          selectedEdgeId={selectedEdgeId}
          project={project}
          assets={assets ?? []}
          onClose={(centerId) => {
            // Clearing the id keeps the graph from opening again when the same asset is chosen
            // later.
            setGraphAssetId(undefined)
            // The graph can be closed while another asset is at its centre; the details then move
            // on to that one.
            if (centerId !== asset.id) browser.show(centerId)
          }}
        />
      )}
      {editing.dialog}
      {adding.dialog}
      {deletedIds && (
        <AssetDeletion
          assets={(assets ?? []).filter(({ id }) => deletedIds.includes(id))}
          onDeleted={drop}
          onClose={() => setDeletedIds(undefined)}
        />
      )}
    </div>
  )
}

/** The palette's way into the search field, also from another place of the novel. */
function useLibrarySearchRequest(projectId: string | undefined, focusSearch: () => void) {
  // The value itself is not used: subscribing to it makes the effect run again when a new request
  // comes.
  const request = useAppStore(({ librarySearchRequest }) => librarySearchRequest)
  // It also runs on mount, so a request made before this page was there is still answered.
  useEffect(() => {
    // The store is asked directly, and the field gets the focus only if it answers yes. Without an
    // open novel the request is left where it is.
    if (projectId && useAppStore.getState().consumeLibrarySearchRequest(projectId)) focusSearch()
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [request, projectId])
}
