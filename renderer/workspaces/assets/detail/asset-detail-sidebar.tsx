/*
 * Renders the panel for one asset, in one of four states: still reading, failed, gone, or shown.
 * `AssetDetailSidebar` draws the frame and settles the state; `ShownAsset` is mounted only when
 * the record has an asset, and arranges its sections. Relations can fail alone: their section then
 * offers a retry while the rest stays readable. The selected relation and the open asset belong to
 * the parent, so clicks in the graph only call back and the result returns as new props.
 */
import { Maximize2, Pencil, Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import type { AssetDetail, AssetMention, RelationSummary } from '../../../../shared/story/index.ts'
import { Button, useLayerDismissal } from '../../../kit/index.ts'
import { cn, ErrorState, StatusMessage, useTranslation } from '../../../shell/index.ts'
import {
  AssetDetailView,
  DetailSection,
  relationEnds,
  relationLabel,
  renderTypedDetail,
} from '../../../story/index.ts'
import { AssetRelationshipGraphController } from '../graph/asset-relationship-graph-controller.tsx'
import {
  AssetCurrentState,
  AssetStateChanges,
  KnowledgeLedger,
  PlotlineBindings,
} from './ledger-sections.tsx'
import { RelatedChapters } from './related-chapters.tsx'
import type { AssetRecord } from './use-asset-record.ts'

/**
 * Some optional callbacks also decide what is drawn: without `onCreateRelation` or
 * `onEditRelation` their buttons are absent, and `onClose` turns the docked column into a layer
 * with a close button.
 */
interface AssetDetailSidebarProps {
  /** Absent while it is read. */
  record: AssetRecord | undefined
  /**
   * The workspace sets it only while there is no record, so this error does not stand above a
   * shown asset.
   */
  hasFailed: boolean
  /**
   * Serves the whole panel and the relations section alike: the workspace reads the entire record
   * again in both cases.
   */
  onRetry: () => void
  /**
   * Names the panel for screen readers, and comes from the list until the record is there.
   */
  name: string
  /** The language of the manuscript, for the words of its author. */
  language: string | undefined
  novelTitle?: string
  /**
   * Taken from the edges of the present graph, so it is undefined as soon as another asset is
   * shown whose graph lacks it.
   */
  selectedEdge: RelationSummary | undefined
  /**
   * Leads away from this asset: the workspace makes the chosen one active, and its details replace
   * these.
   */
  onSelectNode: (assetId: string) => void
  onSelectEdge: (relationId: string) => void
  /** Shows the relations in a large view, with those of the others. */
  onOpenGraph: () => void
  /** These two only where a novel is open, whose story the relation belongs to. */
  onCreateRelation?: () => void
  onEditRelation?: (edge: RelationSummary) => void
  /** What came of the last change of a relation, where that does not show. */
  relationNotice?: ReactNode
  onEdit?: () => void
  onOpenMention: (mention: AssetMention) => void
  /** Why a mention can't be opened. */
  closedMentionReason: (mention: AssetMention) => string | undefined
  /** Given when it lies over the list. */
  onClose?: () => void
}

/** Everything that the story says of the chosen asset. */
export function AssetDetailSidebar({
  record,
  hasFailed,
  onRetry,
  name,
  language,
  onClose,
  ...shown
}: AssetDetailSidebarProps) {
  // The props not named above are collected in `shown` and go on to `ShownAsset` untouched.
  const { t } = useTranslation()
  // Hooks can't be called conditionally, so it is switched by `isActive`: a docked panel is part
  // of the page and is not dismissed like a layer.
  useLayerDismissal({ isActive: onClose !== undefined, onDismiss: () => onClose?.() })
  // No record means that it is still being read or has failed; a record without an asset means
  // that the asset is gone. The wrapper with `lang` has `display: contents`, so it sets the
  // language without a box of its own, and the column's layout reaches through it.
  return (
    <aside
      aria-label={name}
      aria-busy={!record && !hasFailed}
      className={cn(
        'flex flex-col gap-5 overflow-y-auto border-s border-(--color-border) bg-(--color-background-surface) ps-6 pe-3 pb-8 [scrollbar-gutter:stable]',
        onClose
          ? 'absolute inset-y-0 -end-6 z-5 w-100 max-w-full border-t pt-3 shadow-(--shadow-med)'
          : 'max-w-140 shrink-0 grow basis-100 pt-(--assets-padding-top)',
      )}
    >
      {onClose && (
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon="close"
          label={t('common.close')}
          onClick={onClose}
          className="-me-2 self-end"
        />
      )}
      {hasFailed && <ErrorState retry={onRetry}>{t('assets.detail.loadFailed')}</ErrorState>}
      {record && !record.asset && <p>{t('assets.detail.isGone')}</p>}
      {record?.asset && (
        <div lang={language} className="contents">
          <ShownAsset
            key={record.asset.id}
            asset={record.asset}
            record={record}
            onRetry={onRetry}
            {...shown}
          />
        </div>
      )}
    </aside>
  )
}

/**
 * Leaves out what the frame has dealt with and adds an asset that is surely there, so the sections
 * need not check for it. `onRetry` stays, because the relations need it too.
 */
type ShownAssetProps = Omit<
  AssetDetailSidebarProps,
  'record' | 'hasFailed' | 'name' | 'language' | 'onClose'
> & { asset: AssetDetail; record: AssetRecord }

/**
 * Its key is the asset's id: choosing another asset mounts it anew, and no state inside the
 * sections carries over.
 */
function ShownAsset({
  asset,
  record,
  onRetry,
  novelTitle,
  selectedEdge,
  onSelectNode,
  onSelectEdge,
  onOpenGraph,
  onCreateRelation,
  onEditRelation,
  relationNotice,
  onEdit,
  onOpenMention,
  closedMentionReason,
}: ShownAssetProps) {
  const { t } = useTranslation()
  // Failure becomes undefined here, so `graph` is either usable or absent. Whether it failed is
  // asked of `record.graph` itself, since a graph that is still being read must not show an error.
  const graph = record.graph === 'failed' ? undefined : record.graph?.value
  // The names pass through `relationEnds` with the relation's type, so the sentence need not run
  // from source to target. Without a selected edge both are undefined, and the line that uses them
  // is not rendered.
  const [subject, object] = selectedEdge
    ? relationEnds(selectedEdge.relationType, selectedEdge.sourceAssetName, selectedEdge.targetAssetName)
    : []
  // The large view is offered only for a graph with at least one edge. When a graph is
  // `truncated`, the note gives the number of nodes it does hold: with 40 loaded it says 40,
  // however many there are. The notice about a relation stands outside the selected line, so it
  // shows without a selection too.
  return (
    <>
      <AssetDetailView
        asset={asset}
        novelTitle={novelTitle}
        onEdit={onEdit}
        stateContent={<AssetCurrentState state={record.state} />}
      >
        {renderTypedDetail(asset, t)}
        <KnowledgeLedger knowledge={record.knowledge} />
        <PlotlineBindings plotlines={record.plotlines} />
        <AssetStateChanges changes={asset.stateChanges} />
        <DetailSection
          title={t('assets.detail.relationshipGraph')}
          end={
            <span className="flex items-center">
              {onCreateRelation && (
                <Button
                  variant="ghost"
                  size="sm"
                  icon={Plus}
                  label={t('assets.form.createRelation')}
                  onClick={onCreateRelation}
                />
              )}
              {graph && graph.edges.length > 0 && (
                <Button
                  variant="ghost"
                  size="sm"
                  isIconOnly
                  icon={Maximize2}
                  label={t('assets.graph.open')}
                  onClick={onOpenGraph}
                />
              )}
            </span>
          }
        >
          {record.graph === 'failed' && (
            <ErrorState retry={onRetry}>{t('assets.detail.relationsFailed')}</ErrorState>
          )}
          {graph && (
            <AssetRelationshipGraphController
              graph={graph}
              selectedEdgeId={selectedEdge?.id}
              onSelectNode={onSelectNode}
              onSelectEdge={onSelectEdge}
            />
          )}
          {graph?.truncated && (
            <p className="mt-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
              {t('assets.graph.truncated', { count: graph.nodes.length })}
            </p>
          )}
          {selectedEdge && (
            <p className="mt-2 flex items-center gap-2">
              <span className="min-w-0 grow truncate">
                <span className="manuscript">{subject}</span>
                {` — ${relationLabel(selectedEdge, t)} → `}
                <span className="manuscript">{object}</span>
              </span>
              {onEditRelation && (
                <Button
                  variant="ghost"
                  size="sm"
                  icon={Pencil}
                  label={t('assets.form.editRelation')}
                  onClick={() => onEditRelation(selectedEdge)}
                />
              )}
            </p>
          )}
          {relationNotice && <StatusMessage className="mt-2">{relationNotice}</StatusMessage>}
        </DetailSection>
        <RelatedChapters
          mentions={asset.mentions}
          closedReason={closedMentionReason}
          onOpenMention={onOpenMention}
        />
      </AssetDetailView>
    </>
  )
}
