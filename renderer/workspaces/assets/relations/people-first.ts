import type { AssetSummary } from '../../../../shared/story/index.ts'
import { ASSET_TYPE_ORDER } from '../../../story/index.ts'

/** Most relations are with people, and a written novel has more events than anything else. */
export const peopleFirst = <Asset extends Pick<AssetSummary, 'type'>>(assets: readonly Asset[]): Asset[] =>
  assets.toSorted((one, other) => placeOf(one) - placeOf(other))

const placeOf = ({ type }: Pick<AssetSummary, 'type'>): number =>
  type === 'event' ? ASSET_TYPE_ORDER.length : ASSET_TYPE_ORDER.indexOf(type)
