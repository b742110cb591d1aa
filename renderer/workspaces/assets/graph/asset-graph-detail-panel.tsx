/*
 * Describes one chosen asset of a graph and lists its relations as buttons that lead to the asset
 * at the other end. Name, type and relations come from the graph that is passed in; tags and core
 * setting are read separately by id. It holds no choice of its own: a press goes out through the
 * callbacks, and the new choice comes back as props.
 */
import { ArrowLeft, Crosshair, Network } from 'lucide-react'
import type { AssetRelationshipGraph, RelationSummary } from '../../../../shared/story/index.ts'
import { Badge, Button, Heading, Icon } from '../../../kit/index.ts'
import { ErrorState, LoadingState, quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import {
  assetTypeIcons,
  assetTypeLabelKeys,
  assetTypeTint,
  DetailSection,
  relationEnds,
  relationLabel,
} from '../../../story/index.ts'

interface AssetGraphDetailPanelProps {
  graph: AssetRelationshipGraph
  projectId: string | undefined
  /** Of the novel, for the words of its author. */
  language: string | undefined
  /**
   * An id that is not among the nodes of the graph counts as no choice, and the hint is shown.
   */
  selectedNodeId: string | undefined
  /**
   * Only marks its row in the list; what the panel describes depends on the node alone.
   */
  selectedEdgeId: string | undefined
  /** Follows a relation to its other end. */
  onFollow: (assetId: string, relation: RelationSummary) => void
  onRecenter: (assetId: string) => void
}

/**
 * Further tags are left out without a sign that there are more.
 */
const SHOWN_TAGS = 8

/** Who the chosen asset of the graph is, and all that it has to do with others in it. */
export function AssetGraphDetailPanel({
  graph,
  projectId,
  language,
  selectedNodeId,
  selectedEdgeId,
  onFollow,
  onRecenter,
}: AssetGraphDetailPanelProps) {
  const { t } = useTranslation()
  // Looked up anew on each render, so an asset that drops out of a smaller graph is no longer
  // described.
  const node = graph.nodes.find(({ id }) => id === selectedNodeId)
  // Stands before the early return because hooks must run in the same order on every render.
  // Without a node the read is disabled, which is what makes the node!.id inside it sound. The key
  // names both novel and asset, so another choice is another read.
  const {
    value: asset,
    error,
    refresh,
  } = useRead(
    `asset in graph:${projectId ?? ''}:${node?.id ?? ''}`,
    () => quillVane.getAsset({ id: node!.id, projectId }),
    { isEnabled: node !== undefined, shows: ['assets'] },
  )
  if (!node) {
    return (
      <p className="grid justify-items-center gap-3 py-10 text-center text-(--color-text-secondary)">
        <Icon icon={Network} size="lg" />
        {t('assets.graph.selectNodeHint')}
      </p>
    )
  }
  const tint = assetTypeTint[node.type]
  // Keeps the lines that touch the chosen asset at either end. With a→b, b→c and c→d in the graph
  // and b chosen, the first two remain. Relations that reach beyond the loaded graph are not
  // listed.
  const relations = graph.edges.filter(
    ({ sourceAssetId, targetAssetId }) => sourceAssetId === node.id || targetAssetId === node.id,
  )
  // Header and relations need only the graph, so they are there while the details still load, and
  // they stay usable when that read fails. An error is shown only as long as there is no asset to
  // show.
  return (
    <>
      <header className="flex items-center gap-3">
        <span
          className="grid size-7 shrink-0 place-items-center rounded-(--radius-inner)"
          style={{ backgroundColor: `var(--color-background-${tint})`, color: `var(--color-text-${tint})` }}
        >
          <Icon icon={assetTypeIcons[node.type]} color="inherit" />
        </span>
        <div className="min-w-0 grow">
          <Heading level={3} lang={language} className="manuscript leading-5 wrap-anywhere">
            {node.name}
          </Heading>
          <p className="text-(length:--text-supporting-size)/(--text-supporting-leading) text-(--color-text-secondary)">
            {t(assetTypeLabelKeys[node.type])}
          </p>
        </div>
        <Button
          size="sm"
          icon={Crosshair}
          label={t('assets.graph.recenterHere')}
          isDisabled={node.isCenter}
          onClick={() => onRecenter(node.id)}
        />
      </header>
      {asset && asset.tags.length > 0 && (
        <ul lang={language} className="flex flex-wrap gap-1">
          {asset.tags.slice(0, SHOWN_TAGS).map((tag) => (
            <li key={tag} className="max-w-full">
              <Badge label={tag} />
            </li>
          ))}
        </ul>
      )}
      {asset?.coreSetting && (
        <DetailSection title={t('assets.detail.coreSetting')}>
          <p lang={language} className="leading-6 wrap-anywhere whitespace-pre-line">
            {asset.coreSetting}
          </p>
        </DetailSection>
      )}
      <DetailSection title={t('assets.graph.nodeRelations')}>
        {relations.length === 0 && (
          <p className="text-(--color-text-secondary)">{t('assets.graph.noRelationsForNode')}</p>
        )}
        <ul className="-mx-2">
          {relations.map((relation) => {
            // Tells which end is the other one, for its name as well as for the press. With b
            // chosen, a→b gives false, so the row names a and leads to a.
            const isSource = relation.sourceAssetId === node.id
            // The first of the ends is the one the label speaks of. It can't be taken from
            // isSource, because the type of the relation has a say in it too.
            const [subjectId] = relationEnds(
              relation.relationType,
              relation.sourceAssetId,
              relation.targetAssetId,
            )
            return (
              <li key={relation.id}>
                <button
                  type="button"
                  aria-current={relation.id === selectedEdgeId || undefined}
                  onClick={() =>
                    onFollow(isSource ? relation.targetAssetId : relation.sourceAssetId, relation)
                  }
                  className="flex h-8 w-full items-center gap-2 rounded-(--radius-element) px-2 text-start hover:bg-(--color-overlay-hover) aria-[current]:bg-(--color-accent-muted)"
                >
                  {/* Said of the chosen one; the arrow is for what is said of the other. */}
                  {subjectId !== node.id && <Icon icon={ArrowLeft} size="sm" color="secondary" />}
                  <span className="max-w-3/5 shrink-0 truncate text-(length:--text-supporting-size) text-(--color-text-secondary)">
                    {relationLabel(relation, t)}
                  </span>
                  <span lang={language} className="manuscript min-w-0 grow truncate">
                    {isSource ? relation.targetAssetName : relation.sourceAssetName}
                  </span>
                </button>
              </li>
            )
          })}
        </ul>
      </DetailSection>
      {!asset && error !== undefined && (
        <ErrorState retry={refresh}>{t('assets.detail.loadFailed')}</ErrorState>
      )}
      {asset === undefined && error === undefined && <LoadingState>{t('common.loading')}</LoadingState>}
    </>
  )
}
