/*
 * Lays out one page of assets as a table with checkboxes, and defines the row type that the
 * grouped list shares. The table holds no state of its own: selection, active row and edits go out
 * through callbacks and come back as props. Each row gets its own flags and a `select` bound to
 * its id. Narrow containers drop columns step by step, so a header cell and the body cell below it
 * must carry the same hiding class.
 */
import { Pencil } from 'lucide-react'
import type { AssetSummary } from '../../../../shared/story/index.ts'
import {
  Badge,
  Button,
  CheckboxInput,
  Table,
  TableBody,
  TableCell,
  TableHeader,
  TableHeaderCell,
  TableRow,
  VisuallyHidden,
} from '../../../kit/index.ts'
import { formatFriendlyDate, useClock, useTranslation } from '../../../shell/index.ts'
import {
  AssetAvatar,
  assetImportanceKeys,
  assetTypeIcons,
  assetTypeLabelKeys,
  assetTypeTint,
  DetailTags,
} from '../../../story/index.ts'
import { AssetNameButton } from './asset-name-button.tsx'

/** A row of the library. In the library of all novels it names the one that it belongs to. */
export interface AssetRow extends AssetSummary {
  /**
   * Shown as a second line below the name; without it the row has the name alone.
   */
  sourceLabel?: string
  /** Of the novel that it belongs to. */
  language?: string
}

interface AssetTableProps {
  assets: readonly AssetRow[]
  /** Then no row says which. */
  isOfOneKind: boolean
  /**
   * May hold ids from other pages too, so its size says nothing about this page.
   */
  selectedIds: ReadonlySet<string>
  /**
   * Gets the complete new selection, not a change to the old one.
   */
  onSelectionChange: (ids: ReadonlySet<string>) => void
  activeAssetId: string | undefined
  onRowClick: (assetId: string) => void
  /**
   * Without it the last cell stays in place but empty, which keeps the columns in line with the
   * header.
   */
  onEdit?: (assetId: string) => void
}

/**
 * The remainder becomes a number: an asset with five tags shows the first two and then +3.
 */
const SHOWN_TAGS = 2

/** One page of assets, in the order in which they are given. */
export function AssetTable({
  assets,
  isOfOneKind,
  selectedIds,
  onSelectionChange,
  activeAssetId,
  onRowClick,
  onEdit,
}: AssetTableProps) {
  const { t } = useTranslation()
  // Read once here and passed down, so that the dates of all rows are told from the same moment.
  const now = useClock()
  // Counts by the rows given rather than by the size of the set, because ids selected on another
  // page must not make this page look chosen.
  const selectedHere = assets.filter(({ id }) => selectedIds.has(id)).length
  // The first test is for an empty page, where 0 === 0 would otherwise tick the box. With 50 rows,
  // 50 selected here give a tick, 3 give the indeterminate state and 0 give an empty box.
  const isWhole = selectedHere > 0 && selectedHere === assets.length
  // Adds or removes one id and keeps those of other pages. The checkbox in the header works
  // differently: it replaces the whole selection with the ids of this page, or with an empty set.
  const select = (id: string, isSelected: boolean) => {
    // A copy, because the set belongs to the caller's state: changed in place it would be the same
    // object, and React would see no new value.
    const next = new Set(selectedIds)
    if (isSelected) next.add(id)
    else next.delete(id)
    onSelectionChange(next)
  }
  return (
    <Table density="compact" hasHover aria-label={t('assets.workspace')} className="table-fixed">
      <TableHeader>
        <TableRow isHeaderRow>
          <TableHeaderCell className="w-9">
            <CheckboxInput
              isLabelHidden
              label={t('assets.table.selectAll')}
              value={isWhole || (selectedHere > 0 && 'indeterminate')}
              onChange={(isSelected) =>
                onSelectionChange(new Set(isSelected ? assets.map(({ id }) => id) : []))
              }
            />
          </TableHeaderCell>
          <TableHeaderCell className="w-[22%] @max-[860px]:w-[36%] @max-[560px]:w-auto">
            {t('assets.table.name')}
          </TableHeaderCell>
          {!isOfOneKind && (
            <TableHeaderCell className="w-26">{t('assets.workbench.typeLabel')}</TableHeaderCell>
          )}
          <TableHeaderCell className="w-24 @max-[860px]:hidden">
            {t('assets.table.importance')}
          </TableHeaderCell>
          <TableHeaderCell className="@max-[560px]:hidden">{t('assets.detail.coreSetting')}</TableHeaderCell>
          <TableHeaderCell className="w-40 @max-[960px]:hidden">
            {t('assets.workbench.tagsLabel')}
          </TableHeaderCell>
          <TableHeaderCell className="w-26 @max-[560px]:hidden">
            {t('assets.detail.updatedLabel')}
          </TableHeaderCell>
          <TableHeaderCell className="w-10">
            <VisuallyHidden>{t('common.edit')}</VisuallyHidden>
          </TableHeaderCell>
        </TableRow>
      </TableHeader>
      <TableBody>
        {assets.map((asset) => (
          <AssetTableRow
            key={asset.id}
            asset={asset}
            isOfOneKind={isOfOneKind}
            now={now}
            isSelected={selectedIds.has(asset.id)}
            isActive={asset.id === activeAssetId}
            onSelect={(isSelected) => select(asset.id, isSelected)}
            onRowClick={onRowClick}
            onEdit={onEdit}
          />
        ))}
      </TableBody>
    </Table>
  )
}

/**
 * The picked props are handed through unchanged. `isOfOneKind` must be the same for header and
 * rows, since both leave out the type column by it.
 */
interface AssetTableRowProps extends Pick<AssetTableProps, 'isOfOneKind' | 'onRowClick' | 'onEdit'> {
  asset: AssetRow
  now: number
  isSelected: boolean
  isActive: boolean
  onSelect: (isSelected: boolean) => void
}

/**
 * One asset as a row. The name button stretches over the entire row, which is why the row is
 * `relative` and why checkbox and edit button are lifted by `z-1`: below that layer their clicks
 * would open the asset instead. An inactive row has to pass `undefined` for `aria-current`, as
 * React would write `false` out as an attribute, and selectors that only ask whether it is present
 * would match. Selected and active rows look alike through `data-state`, but only the active one
 * is current.
 */
function AssetTableRow({
  now,
  asset,
  isOfOneKind,
  isSelected,
  isActive,
  onSelect,
  onRowClick,
  onEdit,
}: AssetTableRowProps) {
  const { t } = useTranslation()
  const { id, name, type, tags, coreSetting, importance, updatedAt, sourceLabel, language } = asset
  return (
    <TableRow
      aria-current={isActive || undefined}
      data-state={isActive || isSelected ? 'selected' : undefined}
      className="group relative h-11 [&>td]:py-px"
    >
      <TableCell>
        <CheckboxInput
          isLabelHidden
          label={t('assets.table.selectAsset', { name })}
          value={isSelected}
          onChange={onSelect}
          className="relative z-1"
        />
      </TableCell>
      <TableCell>
        <span className="flex min-w-0 items-center gap-2">
          <AssetAvatar asset={asset} />
          <span className="min-w-0">
            <AssetNameButton name={name} language={language} onOpen={() => onRowClick(id)} />
            {sourceLabel && (
              <span
                lang={language}
                className="block truncate text-(length:--text-supporting-size)/(--text-supporting-leading) text-(--color-text-secondary)"
              >
                {sourceLabel}
              </span>
            )}
          </span>
        </span>
      </TableCell>
      {!isOfOneKind && (
        <TableCell>
          <Badge
            variant={assetTypeTint[type]}
            icon={assetTypeIcons[type]}
            label={t(assetTypeLabelKeys[type])}
          />
        </TableCell>
      )}
      <TableCell className="whitespace-nowrap text-(--color-text-secondary) @max-[860px]:hidden">
        {t(assetImportanceKeys[importance])}
      </TableCell>
      <TableCell className="@max-[560px]:hidden">
        <span lang={language} className="block truncate text-(--color-text-secondary)">
          {coreSetting || '-'}
        </span>
      </TableCell>
      <TableCell className="@max-[960px]:hidden">
        {tags.length > 0 ? (
          <span lang={language} className="flex items-center gap-1">
            <DetailTags isOneLine tags={tags.slice(0, SHOWN_TAGS)} />
            {tags.length > SHOWN_TAGS && <span className="shrink-0">+{tags.length - SHOWN_TAGS}</span>}
          </span>
        ) : (
          '-'
        )}
      </TableCell>
      <TableCell className="@max-[560px]:hidden whitespace-nowrap text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {formatFriendlyDate(updatedAt, t, now)}
      </TableCell>
      <TableCell>
        {onEdit && (
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon={Pencil}
            label={`${t('common.edit')} ${name}`}
            onClick={() => onEdit(id)}
            className="relative z-1 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 group-aria-[current]:opacity-100"
          />
        )}
      </TableCell>
    </TableRow>
  )
}
