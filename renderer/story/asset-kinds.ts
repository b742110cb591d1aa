import { CalendarDays, Flag, type LucideIcon, MapPin, Package, Scale, Shapes, UserRound } from 'lucide-react'
import { ASSET_TYPES, type AssetText, type AssetType } from '../../shared/story/index.ts'
import type { BadgeVariant } from '../kit/index.ts'
import type { MessageKey } from '../shell/index.ts'

// How each kind of asset looks and what it is called, wherever a page shows one.

/** In which groups of kinds follow each other. */
export const ASSET_TYPE_ORDER: readonly AssetType[] = ASSET_TYPES

export const assetTypeIcons: Record<AssetType, LucideIcon> = {
  character: UserRound,
  location: MapPin,
  item: Package,
  faction: Flag,
  rule: Scale,
  event: CalendarDays,
  custom: Shapes,
}

export const assetTypeLabelKeys: Record<AssetType, MessageKey> = {
  character: 'assets.types.character',
  location: 'assets.types.location',
  item: 'assets.types.item',
  faction: 'assets.types.faction',
  rule: 'assets.types.rule',
  event: 'assets.types.event',
  custom: 'assets.types.custom',
}

/** What several of a kind are called, as the heading of a group. */
export const assetGroupLabelKeys: Record<AssetType, MessageKey> = {
  character: 'assets.groups.character',
  location: 'assets.groups.location',
  item: 'assets.groups.item',
  faction: 'assets.groups.faction',
  rule: 'assets.groups.rule',
  event: 'assets.groups.event',
  custom: 'assets.groups.custom',
}

/** What only assets of one kind have. */
export const assetTextLabelKeys: Record<AssetText, MessageKey> = {
  taboos: 'assets.form.taboosLabel',
  travelNotes: 'assets.form.travelNotesLabel',
  limitations: 'assets.form.limitationsLabel',
  exceptions: 'assets.form.exceptionsLabel',
  occurredAtText: 'assets.story.storyTime',
  summary: 'assets.story.eventSummary',
  canonicalDetail: 'assets.story.canonicalDetail',
}

/** For dots, lines and icons on the page's own ground. */
export const assetTypeCatColors: Record<AssetType, string> = {
  character: 'var(--cat-character)',
  location: 'var(--cat-location)',
  item: 'var(--cat-item)',
  faction: 'var(--cat-faction)',
  rule: 'var(--cat-rule)',
  event: 'var(--cat-event)',
  custom: 'var(--cat-custom)',
}

/** The same hue as a pill or a tile. */
export const assetTypeTint: Record<AssetType, BadgeVariant> = {
  character: 'purple',
  location: 'green',
  item: 'cyan',
  faction: 'pink',
  rule: 'teal',
  event: 'blue',
  custom: 'neutral',
}
