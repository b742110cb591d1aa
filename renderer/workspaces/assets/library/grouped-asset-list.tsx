/*
 * Shows one page of assets as sections, one for each kind that occurs on it, with a heading that
 * tells how much of the kind is on this page. The outer component splits the page and counts; the
 * remaining props pass through it untouched to the rows, which call back with an asset's id.
 * Nothing is kept here between renders, so the sections follow from the page and the totals alone.
 */
import { FileText, Pencil, Trash2 } from 'lucide-react'
import type { AssetType } from '../../../../shared/story/index.ts'
import { Button, Icon } from '../../../kit/index.ts'
import { TextAroundName, useTranslation } from '../../../shell/index.ts'
import {
  ASSET_TYPE_ORDER,
  AssetAvatar,
  assetGroupLabelKeys,
  assetTypeCatColors,
} from '../../../story/index.ts'
import { AssetNameButton } from './asset-name-button.tsx'
import type { AssetRow } from './asset-table.tsx'

interface GroupedAssetListProps {
  /**
   * The current page only, so a kind may go on over several pages and have a section on each.
   */
  assets: readonly AssetRow[]
  /** How many there are of each kind on all pages. */
  totalCounts: Partial<Record<AssetType, number>>
  activeAssetId: string | undefined
  onActivate: (assetId: string) => void
  /**
   * Optional, unlike `onDelete`: a row without it offers only deletion beside its name.
   */
  onEdit?: (assetId: string) => void
  onDelete: (assetId: string) => void
}

/** One page of assets, kind by kind, each with what is known of it first. */
export function GroupedAssetList({ assets, totalCounts, ...row }: GroupedAssetListProps) {
  const { t } = useTranslation()
  // The order of the sections comes from `ASSET_TYPE_ORDER`, not from the assets, and a kind with
  // nothing on this page gets no empty section. A type that the constant lacks would not be drawn
  // at all, so a new kind has to be entered there.
  const kinds = ASSET_TYPE_ORDER.filter((type) => assets.some((asset) => asset.type === type))
  return kinds.map((type) => {
    // Filtering keeps the order given, so the chosen sorting still holds within each kind.
    const ofKind = assets.filter((asset) => asset.type === type)
    const count = ofKind.length
    // A kind without a total counts as complete. With 12 here and 30 in all, the heading names
    // both numbers; with 30 and 30, or no total, it gives a single number.
    const total = totalCounts[type] ?? count
    return (
      <section key={type} aria-labelledby={`assets-${type}`} className="mb-6">
        <h2
          id={`assets-${type}`}
          className="flex h-9 items-center gap-2 text-(length:--text-supporting-size) font-medium text-(--color-text-secondary) tabular-nums"
        >
          <span
            aria-hidden="true"
            className="size-2 rounded-full"
            style={{ backgroundColor: assetTypeCatColors[type] }}
          />
          {`${t(assetGroupLabelKeys[type])} · ${count < total ? t('assets.list.pageCount', { count, total }) : total}`}
        </h2>
        <ul>
          {ofKind.map((asset) => (
            <GroupedAssetRow key={asset.id} asset={asset} {...row} />
          ))}
        </ul>
      </section>
    )
  })
}

/**
 * One asset with its avatar, name and whatever lines it has something for. The buttons lie in a
 * span with `z-1`, above the click area that the name button spreads over the row; as a flex item
 * the span needs no positioning for that. They are transparent rather than absent until hover,
 * focus or `aria-current`, so the keyboard can reach them, and focus within the row makes them
 * visible.
 */
function GroupedAssetRow({
  asset,
  activeAssetId,
  onActivate,
  onEdit,
  onDelete,
}: Omit<GroupedAssetListProps, 'assets' | 'totalCounts'> & { asset: AssetRow }) {
  const { t } = useTranslation()
  // A chapter title of nothing but spaces counts as none: it is trimmed before each test, so no
  // icon stands there without a text.
  const { id, name, coreSetting, sourceLabel, language, recentChapterTitle } = asset
  return (
    <li
      aria-current={id === activeAssetId || undefined}
      className="group relative flex items-center gap-3 border-t border-(--color-border) px-2 py-2 focus-within:bg-(--color-overlay-hover) hover:bg-(--color-overlay-hover) aria-[current]:bg-(--color-accent-muted)"
    >
      <AssetAvatar
        asset={asset}
        className="h-14 w-10 text-[20px] @max-[560px]:size-7 @max-[560px]:text-[14px]"
      />
      <div className="min-w-0 grow">
        <AssetNameButton name={name} language={language} onOpen={() => onActivate(id)} />
        {coreSetting && (
          <p lang={language} className="truncate text-(--color-text-secondary) @max-[560px]:hidden">
            {coreSetting}
          </p>
        )}
        {(sourceLabel || recentChapterTitle.trim()) && (
          <p className="flex items-center gap-3 text-(length:--text-supporting-size)/(--text-supporting-leading) text-(--color-text-secondary)">
            {sourceLabel && (
              <span lang={language} className="truncate">
                {sourceLabel}
              </span>
            )}
            {recentChapterTitle.trim() && (
              <span className="flex min-w-0 items-center gap-1">
                <Icon icon={FileText} size="xsm" />
                <span className="truncate">
                  <TextAroundName text={t('assets.list.recentMention')} lang={language}>
                    {recentChapterTitle.trim()}
                  </TextAroundName>
                </span>
              </span>
            )}
          </p>
        )}
      </div>
      <span className="z-1 flex opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 group-aria-[current]:opacity-100">
        {onEdit && (
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon={Pencil}
            label={`${t('common.edit')} ${name}`}
            onClick={() => onEdit(id)}
          />
        )}
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={Trash2}
          label={`${t('common.delete')} ${name}`}
          onClick={() => onDelete(id)}
        />
      </span>
    </li>
  )
}
