/*
 * Holds the controls above a collection of assets: search, sorting, view, creation, tabs by kind
 * and a menu of further filters. None of them keeps state or filters anything itself. Each shows
 * the value it is given and reports the whole new value, so the owner decides what is then shown.
 * The values that the tabs, the view switch and the scope menu hand back are checked against the
 * known ones before they are passed on.
 */
import {
  ArrowDownNarrowWide,
  ArrowDownWideNarrow,
  List,
  ListFilter,
  Plus,
  Shapes,
  Table2,
} from 'lucide-react'
import type { Ref } from 'react'
import type { AssetType } from '../../../../shared/story/index.ts'
import {
  Button,
  DropdownMenu,
  DropdownMenuDivider,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  SegmentedControl,
  SegmentedControlItem,
} from '../../../kit/index.ts'
import { SearchInput, Selector, TOUR_TARGETS, useTranslation } from '../../../shell/index.ts'
import {
  ASSET_TYPE_ORDER,
  assetGroupLabelKeys,
  assetTypeIcons,
  assetTypeLabelKeys,
} from '../../../story/index.ts'
import {
  type AssetFilter,
  type AssetSort,
  type ScopeFilter,
  SORT_KEYS,
  type SortKey,
} from './asset-filter.ts'

export type ViewMode = 'list' | 'table'

interface AssetToolbarProps {
  query: string
  onQueryChange: (query: string) => void
  searchRef: Ref<HTMLInputElement>
  /** Absent where the order is the story's own. */
  sort: AssetSort | undefined
  onSortChange: (sort: AssetSort) => void
  viewMode: ViewMode
  onViewModeChange: (viewMode: ViewMode) => void
  /** Absent, the author says it for each new asset. */
  kind: AssetType | undefined
  /** Another button is what the page is about now. */
  isCreateSecondary: boolean
  /**
   * Always gets a definite kind: the one the toolbar was given, or else the one picked from the
   * menu.
   */
  onCreate: (kind: AssetType) => void
  /** Absent where no novel is open that others could join. */
  onAddFromLibrary: (() => void) | undefined
  /** Where there is little room, the way to the library is only a sign. */
  isNarrow: boolean
}

export function AssetToolbar({
  query,
  onQueryChange,
  searchRef,
  sort,
  onSortChange,
  viewMode,
  onViewModeChange,
  kind,
  isCreateSecondary,
  onCreate,
  onAddFromLibrary,
  isNarrow,
}: AssetToolbarProps) {
  const { t } = useTranslation()
  // Shared by the plain button and the menu's trigger, so that the look, the label and the tour's
  // anchor are the same whichever of the two is drawn.
  const create = {
    variant: isCreateSecondary ? 'secondary' : 'primary',
    icon: Plus,
    label: t(kind ? `assets.workbench.create.${kind}` : 'assets.toolbar.create'),
    'data-tour': TOUR_TARGETS.assetNew,
  } as const
  return (
    <div className="flex flex-wrap items-center gap-2">
      <SearchInput
        inputRef={searchRef}
        label={t('assets.toolbar.search')}
        placeholder={t('assets.toolbar.search')}
        value={query}
        onChange={onQueryChange}
        onClear={() => onQueryChange('')}
        wrapClassName="min-w-40 flex-1"
      />
      {sort && <SortChoice sort={sort} onChange={onSortChange} />}
      <SegmentedControl
        label={`${t('assets.toolbar.listView')} / ${t('assets.toolbar.tableView')}`}
        value={viewMode}
        onChange={(mode) => onViewModeChange(mode === 'list' ? 'list' : 'table')}
      >
        <SegmentedControlItem value="list" icon={List} isLabelHidden label={t('assets.toolbar.listView')} />
        <SegmentedControlItem
          value="table"
          icon={Table2}
          isLabelHidden
          label={t('assets.toolbar.tableView')}
        />
      </SegmentedControl>
      {onAddFromLibrary && (
        <Button
          icon={Shapes}
          isIconOnly={isNarrow}
          label={t('assets.fromLibrary.open')}
          onClick={onAddFromLibrary}
        />
      )}
      {kind ? (
        <Button {...create} onClick={() => onCreate(kind)} />
      ) : (
        <DropdownMenu
          alignment="end"
          hasChevron={false}
          button={create}
          items={ASSET_TYPE_ORDER.map((type) => ({
            label: t(assetTypeLabelKeys[type]),
            icon: assetTypeIcons[type],
            // The menu is built from ASSET_TYPE_ORDER, so its items follow that order, and each
            // one creates its own kind directly.
            onClick: () => onCreate(type),
          }))}
        />
      )}
    </div>
  )
}

/**
 * Picking another key also resets the direction to the one SORT_KEYS gives it: going from
 * importance to name turns "desc" into "asc". The button beside it keeps the key and only flips
 * the direction.
 */
function SortChoice({ sort, onChange }: { sort: AssetSort; onChange: (sort: AssetSort) => void }) {
  const { t } = useTranslation()
  // The icon shows the present direction, while the label names the one a press would switch to.
  const isAscending = sort.order === 'asc'
  return (
    <>
      <Selector
        label={t('assets.toolbar.sort')}
        isLabelHidden
        width={148}
        value={sort.by}
        options={Object.entries(SORT_KEYS).map(([value, { labelKey }]) => ({ value, label: t(labelKey) }))}
        onChange={(by) => onChange({ by: by as SortKey, order: SORT_KEYS[by as SortKey].order })}
      />
      <Button
        variant="ghost"
        isIconOnly
        icon={isAscending ? ArrowDownNarrowWide : ArrowDownWideNarrow}
        label={t(isAscending ? 'assets.toolbar.switchDesc' : 'assets.toolbar.switchAsc')}
        onClick={() => onChange({ ...sort, order: isAscending ? 'desc' : 'asc' })}
      />
    </>
  )
}

interface AssetTypeTabsProps {
  /**
   * A kind without assets may be missing; it then adds nothing to the total and its tab shows no
   * number.
   */
  counts: Partial<Record<AssetType, number>>
  selectedType: AssetFilter['kind']
  onTypeChange: (kind: AssetFilter['kind']) => void
}

/**
 * The control hands back a plain value, which is looked up in ASSET_TYPE_ORDER; whatever is not
 * found there, "all" included, is reported as "all".
 */
export function AssetTypeTabs({ counts, selectedType, onTypeChange }: AssetTypeTabsProps) {
  const { t } = useTranslation()
  // Summed from the counts by kind, so counts of 3 and 2 make the first tab show 5.
  const total = Object.values(counts).reduce((sum, count) => sum + count, 0)
  return (
    <div className="min-w-0 overflow-x-auto [scrollbar-width:none]">
      <SegmentedControl
        size="sm"
        label={t('assets.workbench.typeLabel')}
        value={selectedType}
        data-tour={TOUR_TARGETS.assetFilters}
        onChange={(kind) => onTypeChange(ASSET_TYPE_ORDER.find((known) => known === kind) ?? 'all')}
        className="[&>*]:shrink-0 @max-[860px]:[&_svg]:hidden @max-[640px]:[&_button]:px-1.5"
      >
        <SegmentedControlItem value="all" label={withCount(t('assets.filter.allKinds'), total)} />
        {ASSET_TYPE_ORDER.map((type) => (
          <SegmentedControlItem
            key={type}
            value={type}
            icon={assetTypeIcons[type]}
            label={withCount(t(assetGroupLabelKeys[type]), counts[type])}
          />
        ))}
      </SegmentedControl>
    </div>
  )
}

/**
 * A count of 3 turns "Events" into "Events · 3". Zero and undefined both give the bare label, the
 * latter through the default value.
 */
const withCount = (label: string, count = 0) => (count > 0 ? `${label} · ${count}` : label)

/**
 * Gives the menu its order and also serves as the list against which a picked value is checked. A
 * new scope has to be entered here to be offered, and needs a message under assets.filter with the
 * same name.
 */
const SCOPES: readonly ScopeFilter[] = ['all', 'project', 'global']

interface AssetFilterMenuProps {
  filter: AssetFilter
  onChange: (filter: AssetFilter) => void
}

/** Which assets of a kind are shown. The button is filled while some are left out. */
export function AssetFilterMenu({ filter, onChange }: AssetFilterMenuProps) {
  const { t } = useTranslation()
  const { scope, isMentioned } = filter
  const mentioned = t('assets.filter.hasChapterMention')
  // The names of the filters now in force; those that are off yield false and drop out. With a
  // scope of "project" and mentions required it has two entries, which fill the button and are
  // joined after its title. The kind is left aside, as it does not belong to this menu.
  const left = [scope !== 'all' && t(`assets.filter.${scope}`), isMentioned && mentioned].filter(Boolean)
  return (
    <DropdownMenu
      alignment="end"
      hasChevron={false}
      button={{
        size: 'sm',
        variant: left.length > 0 ? 'secondary' : 'ghost',
        icon: ListFilter,
        isIconOnly: true,
        label: [t('assets.filter.title'), left.join(' · ')].filter(Boolean).join(': '),
      }}
    >
      <DropdownMenuRadioGroup
        label={t('assets.filter.scope')}
        value={scope}
        onChange={(value) => onChange({ ...filter, scope: SCOPES.find((known) => known === value) ?? 'all' })}
      >
        {SCOPES.map((value) => (
          <DropdownMenuRadioItem key={value} value={value} label={t(`assets.filter.${value}`)} />
        ))}
      </DropdownMenuRadioGroup>
      <DropdownMenuDivider />
      <DropdownMenuItem
        role="menuitemcheckbox"
        isChecked={isMentioned}
        label={mentioned}
        onClick={() => onChange({ ...filter, isMentioned: !isMentioned })}
      />
    </DropdownMenu>
  )
}
