import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import type { AssetDetail, AssetMention } from '../../../shared/story/index.ts'
import { Button } from '../../kit/index.ts'
import {
  cn,
  ErrorState,
  lateView,
  LoadingState,
  requireSignedInAccount,
  StatusMessage,
  useAction,
  useAppStore,
  useMainContentWidth,
  useTranslation,
} from '../../shell/index.ts'
import { AssetDetailSidebar } from './detail/asset-detail-sidebar.tsx'
import { readAssetRecord, useAssetRecord } from './detail/use-asset-record.ts'
import { CreateAssetWorkbenchDialog, type WorkbenchSubject } from './form/asset-workbench-dialog.tsx'
import { AssetDeletion } from './library/asset-deletion.tsx'
import { AssetBatchBar } from './library/asset-batch-bar.tsx'
import {
  AssetFilterChips,
  AssetToolbar,
  AssetTypeTabs,
  type ViewMode,
} from './library/asset-browser-controls.tsx'
import {
  type AssetFilter,
  type AssetSort,
  countByKind,
  filterAssets,
  type ScopeFilter,
  sortAssets,
} from './library/asset-filter.ts'
import { AssetTable } from './library/asset-table.tsx'
import { GroupedAssetList } from './library/grouped-asset-list.tsx'
import { useAssetLibrary } from './library/use-asset-library.ts'
import { useLeavingNovel } from './library/use-leaving-novel.tsx'
import type { Novels } from './library/use-novels.ts'
import { useRelationEditing } from './relations/use-relation-editing.tsx'

const AssetRelationshipGraphView = lateView(
  async () => (await import('./graph/asset-relationship-graph-view.tsx')).AssetRelationshipGraphView,
)

const AssetEventTimelineList = lateView(
  async () => (await import('./timeline/asset-event-timeline-list.tsx')).AssetEventTimelineList,
)

interface AssetManagementWorkspaceProps {
  /** Absent in the library of all novels. */
  project?: ProjectRecord
  /** What stands above the list. */
  header?: ReactNode
  defaultScopeFilter?: ScopeFilter
  defaultViewMode: ViewMode
  /** An asset to be brought forward, also when it is the same as before. */
  highlighted?: { assetId: string }
  /** Names the novel of each row where that is not plain from the page. */
  novels?: Novels
  onOpenMention: (mention: AssetMention) => void
}

const PAGE_SIZE = 50
/** From this width on the details stand beside the list. */
const ASSET_DETAIL_SIDE_BY_SIDE_WIDTH = 1080

const NO_FILTER: AssetFilter = { kind: 'all', scope: 'all', isMentioned: false }

/** The people, places, things, groups, rules and events of a novel or of all, and what is known of each. */
export function AssetManagementWorkspace({
  project,
  header,
  defaultScopeFilter = 'all',
  defaultViewMode,
  highlighted,
  novels,
  onOpenMention,
}: AssetManagementWorkspaceProps) {
  const { t, lang } = useTranslation()
  const library = useAssetLibrary(project?.id)
  const { assets, found, query, setQuery } = library
  const [filter, setFilter] = useState<AssetFilter>({ ...NO_FILTER, scope: defaultScopeFilter })
  const [sort, setSort] = useState<AssetSort>({ by: 'updatedAt', order: 'desc' })
  const [viewMode, setViewMode] = useState(defaultViewMode)
  const [wantedPage, setPage] = useState(1)
  const [selectedIds, setSelectedIds] = useState<ReadonlySet<string>>(new Set())
  const [activeId, setActiveId] = useState<string>()
  const [deletedIds, setDeletedIds] = useState<readonly string[]>()

  const ofAnyKind = useMemo(
    () => filterAssets(assets ?? [], { ...filter, kind: 'all' }, found),
    [assets, filter, found],
  )
  const shown = useMemo(
    () => sortAssets(filterAssets(ofAnyKind, { ...NO_FILTER, kind: filter.kind }), sort, lang),
    [ofAnyKind, filter.kind, sort, lang],
  )
  const counts = useMemo(() => countByKind(ofAnyKind), [ofAnyKind])
  const totalPages = Math.max(1, Math.ceil(shown.length / PAGE_SIZE))
  const page = Math.min(wantedPage, totalPages)
  const rows = shown
    .slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE)
    .map((asset) => (novels ? { ...asset, sourceLabel: novels.labelOf(asset.projectId) } : asset))

  // Whatever led here may name an asset that a filter hides, or one on another page.
  const [awaited, setAwaited] = useState<string>()
  const [followed, setFollowed] = useState<typeof highlighted>()
  if (highlighted !== followed) {
    setFollowed(highlighted)
    if (highlighted) {
      setActiveId(highlighted.assetId)
      setAwaited(highlighted.assetId)
    }
  }
  const show = (assetId: string) => {
    setActiveId(assetId)
    setAwaited(assetId)
  }
  if (awaited && assets) {
    const place = shown.findIndex(({ id }) => id === awaited)
    if (place < 0 && assets.some(({ id }) => id === awaited)) {
      setFilter(NO_FILTER)
      setQuery('')
    } else {
      setAwaited(undefined)
      if (place >= 0) setPage(Math.floor(place / PAGE_SIZE) + 1)
    }
  } else if (assets) {
    // What the author no longer sees is not chosen either.
    const shownIds = new Set(shown.map(({ id }) => id))
    if (activeId && !shownIds.has(activeId) && assets.some(({ id }) => id === activeId))
      setActiveId(undefined)
    const stillSelected = [...selectedIds].filter((id) => shownIds.has(id))
    if (stillSelected.length < selectedIds.size) setSelectedIds(new Set(stillSelected))
  }

  const [isEditorOpen, setEditorOpen] = useState(false)
  const isTimeline = project !== undefined && filter.kind === 'event' && viewMode === 'list'

  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    list.current?.scrollTo(0, 0)
  }, [page])
  useLayoutEffect(() => {
    if (activeId) list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [activeId, page])

  const search = useRef<HTMLInputElement>(null)
  useLibrarySearchRequest(project?.id, () => search.current?.focus())

  const isDocked = useMainContentWidth((width) => width >= ASSET_DETAIL_SIDE_BY_SIDE_WIDTH)
  const record = useAssetRecord(activeId, project?.id)
  const asset = record.value?.asset
  const active = assets?.find(({ id }) => id === activeId)
  /** They are no longer in this library, whether they are gone or only left the novel. */
  const drop = (ids: ReadonlySet<string>) => {
    library.drop(ids)
    if (activeId && ids.has(activeId)) setActiveId(undefined)
    // It may have been related to one of them.
    else if (activeId) void record.refresh()
  }
  const leaving = useLeavingNovel(project, drop)

  const graph = record.value?.graph
  const [selectedEdgeId, setSelectedEdgeId] = useState<string>()
  // Only its id is kept: after a save the relation has new words.
  const selectedEdge =
    graph && graph !== 'failed' ? graph.value.edges.find(({ id }) => id === selectedEdgeId) : undefined
  const refreshRelations = async () => {
    await Promise.all([record.refresh(), library.refresh()])
  }
  const relations = useRelationEditing(project, assets ?? [], refreshRelations)

  /** Whose graph is open: when that asset is gone, the next one that is chosen opens none. */
  const [graphAssetId, setGraphAssetId] = useState<string>()

  const [subject, setSubject] = useState<WorkbenchSubject>()
  const formsAskedFor = useRef(0)
  const opening = useAction(async (assetId: string) => {
    const mine = ++formsAskedFor.current
    const read = await readAssetRecord(assetId, project?.id)
    // A late answer would put itself under the form that the author has opened since.
    if (mine !== formsAskedFor.current) return
    if (read.asset) setSubject({ record: { ...read, asset: read.asset } })
    else await library.refresh()
  }, 'assets.detail.loadFailed')
  const edit = (assetId: string) => {
    if (requireSignedInAccount()) void opening.run(assetId)
  }
  const takeSaved = (saved: AssetDetail, isInNovel: boolean) => {
    if (isInNovel) {
      library.put(saved)
      show(saved.id)
    } else {
      drop(new Set([saved.id]))
      leaving.tell(1)
    }
    if (isInNovel && saved.id === activeId) void record.refresh()
  }
  const change =
    <Value,>(set: (value: Value) => void) =>
    (value: Value) => {
      set(value)
      setPage(1)
    }
  const askDeletion = (ids: readonly string[]) => {
    if (requireSignedInAccount()) setDeletedIds(ids)
  }

  return (
    <div
      className={cn(
        'relative flex h-full min-h-0 bg-(--color-background-surface)',
        project ? '[--assets-padding-top:24px]' : '[--assets-padding-top:44px]',
      )}
    >
      <section
        aria-label={t('assets.workspace')}
        className="@container flex min-w-0 grow flex-col px-6 pt-(--assets-padding-top)"
      >
        {header}
        <div className="flex flex-col gap-3 pb-3">
          <AssetToolbar
            query={query}
            onQueryChange={change(setQuery)}
            searchRef={search}
            sort={isTimeline ? undefined : sort}
            onSortChange={change(setSort)}
            viewMode={viewMode}
            onViewModeChange={setViewMode}
            kind={filter.kind === 'all' ? undefined : filter.kind}
            isCreateSecondary={isTimeline && isEditorOpen}
            onCreate={(type) => {
              if (!requireSignedInAccount()) return
              formsAskedFor.current++
              setSubject({ type })
            }}
          />
          <AssetTypeTabs
            counts={counts}
            selectedType={filter.kind}
            onTypeChange={change((kind) => setFilter({ ...filter, kind }))}
          />
          <AssetFilterChips filter={filter} onChange={change(setFilter)} />
        </div>
        {library.error !== undefined && (
          <ErrorState action={<Button size="sm" label={t('common.retry')} clickAction={library.refresh} />}>
            {t('assets.workspace.loadFailed')}
          </ErrorState>
        )}
        {leaving.notice}
        {opening.error && <StatusMessage tone="error">{opening.error}</StatusMessage>}
        <div ref={list} className="slim-scrollbar min-h-0 grow overflow-y-auto">
          {!assets && library.error === undefined && (
            <div className="grid h-40 place-items-center transition-opacity delay-150 duration-0 starting:opacity-0">
              <LoadingState>{t('common.loading')}</LoadingState>
            </div>
          )}
          {assets && shown.length === 0 && !isTimeline && (
            <p className="py-8 text-(--color-text-secondary)">
              {t(assets.length === 0 ? 'assets.table.noAssets' : 'assets.table.noMatches')}
            </p>
          )}
          {isTimeline && assets && (
            <AssetEventTimelineList
              projectId={project.id}
              assets={shown}
              library={assets}
              selectedIds={selectedIds}
              onSelectionChange={setSelectedIds}
              activeAssetId={activeId}
              onRowClick={(id) => setActiveId(id === activeId ? undefined : id)}
              onEdit={edit}
              onArranged={library.refresh}
              onEditorOpenChange={setEditorOpen}
            />
          )}
          {shown.length > 0 &&
            !isTimeline &&
            (viewMode === 'table' ? (
              <AssetTable
                assets={rows}
                selectedIds={selectedIds}
                onSelectionChange={setSelectedIds}
                activeAssetId={activeId}
                onRowClick={(id) => setActiveId(id === activeId ? undefined : id)}
                onEdit={edit}
              />
            ) : (
              <GroupedAssetList
                assets={rows}
                totalCounts={counts}
                activeAssetId={activeId}
                onActivate={(id) => setActiveId(id === activeId ? undefined : id)}
                onEdit={edit}
                onDelete={(id) => askDeletion([id])}
              />
            ))}
        </div>
        {shown.length > 0 && (
          <AssetBatchBar
            selectedCount={selectedIds.size}
            totalCount={shown.length}
            currentPage={isTimeline ? 1 : page}
            totalPages={isTimeline ? 1 : totalPages}
            onPageChange={setPage}
            onUnlinkSelected={project && (() => void leaving.leave(selectedIds))}
            onDeleteSelected={() => askDeletion([...selectedIds])}
          />
        )}
      </section>
      {activeId && (
        <AssetDetailSidebar
          record={record.value}
          hasFailed={!record.value && record.error !== undefined}
          onRetry={() => void record.refresh()}
          name={asset?.name ?? active?.name ?? ''}
          language={project?.language}
          novelTitle={asset ? novels?.labelOf(asset.projectId) : undefined}
          selectedEdge={selectedEdge}
          onSelectNode={show}
          onSelectEdge={setSelectedEdgeId}
          onOpenGraph={() => setGraphAssetId(activeId)}
          onCreateRelation={project && (() => relations.openRelationCreate(activeId))}
          onEditRelation={project && relations.openRelationEdit}
          relationNotice={relations.notice}
          onEdit={() => edit(activeId)}
          onOpenMention={onOpenMention}
          closedMentionReason={({ projectId }) => novels?.closedReasonOf(projectId)}
          onClose={isDocked ? undefined : () => setActiveId(undefined)}
        />
      )}
      {relations.dialog}
      {asset && asset.id === graphAssetId && (
        <AssetRelationshipGraphView
          asset={asset}
          selectedEdgeId={selectedEdgeId}
          project={project}
          assets={assets ?? []}
          onChanged={refreshRelations}
          onClose={(centerId) => {
            setGraphAssetId(undefined)
            if (centerId !== asset.id) show(centerId)
          }}
        />
      )}
      {subject && (
        <CreateAssetWorkbenchDialog
          subject={subject}
          project={project}
          novels={novels}
          assets={assets ?? []}
          onSaved={takeSaved}
          onClose={() => setSubject(undefined)}
        />
      )}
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
  const request = useAppStore(({ librarySearchRequest }) => librarySearchRequest)
  useEffect(() => {
    if (projectId && useAppStore.getState().consumeLibrarySearchRequest(projectId)) focusSearch()
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [request, projectId])
}
