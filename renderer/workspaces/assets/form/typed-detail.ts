/*
 * Tells which kinds of asset carry durable state and supplies the blank detail for each kind. The
 * save code also compares against that blank detail when an asset has changed its kind, so the
 * values here decide what counts as written.
 */
import type { AssetType, AssetTypedDetail } from '../../../../shared/story/index.ts'

/** Kinds whose state the story changes. Rules hold, and events are the change. */
const ASSET_STATE_EDITABLE_TYPES: ReadonlySet<AssetType> = new Set([
  'character',
  'location',
  'item',
  'faction',
  'custom',
])

export const assetTypeHasDurableState = (type: AssetType): boolean => ASSET_STATE_EDITABLE_TYPES.has(type)

/** With what an asset of this kind begins. */
export function createEmptyTypedDetail(type: AssetType): AssetTypedDetail {
  switch (type) {
    case 'character':
      return { type, detail: { taboos: null } }
    case 'location':
      return { type, detail: { travelNotes: null } }
    case 'item':
      return { type, detail: { limitations: null } }
    case 'rule':
      return { type, detail: { exceptions: null } }
    case 'event':
      // The texts start as '' and not null, so that a field left empty equals its blank value and
      // is not sent as a change.
      return {
        type,
        detail: {
          occurredAtText: '',
          occurredAtSort: null,
          eraId: null,
          summary: '',
          canonicalDetail: null,
          sourceChapterId: null,
        },
      }
    case 'faction':
    case 'custom':
      return { type, detail: null }
  }
}
