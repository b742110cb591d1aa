/*
 * Turns a stored asset draft into the change it would have made: one new asset, an update of an
 * existing one, or a package of assets with the relationships between them. All three ways build
 * their fields through the same function, which adds the present values only when an asset was
 * found to compare with.
 */
import type { ChangedThing, WorldChange } from '../../../../../shared/assistant/index.ts'
import {
  ASSET_OWN_TEXTS,
  ASSET_TYPES,
  type AssetDetail,
  type AssetType,
} from '../../../../../shared/story/index.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { getAsset } from '../../../../story/index.ts'
import { draftField, type Fields, fieldsIn, idIn, recordsIn, type StoredDraft, textIn } from './draft.ts'

export function describeAssetDraft(connection: Connection, draft: StoredDraft): WorldChange {
  const given = fieldsIn(draft)
  if (draft.kind === 'asset-package') return describePackage(given)
  const type = typeOf(draft.kind.slice('asset-'.length))
  if (draft.operation === 'create') return { action: 'create', things: [newAsset(type, given)] }
  const now = getAsset(connection, idIn(draft, 'assets'))
  // The present name labels the change even if the draft renames the asset; the new name then
  // shows among the fields.
  const name = now?.name ?? textIn(given.name)
  return { action: 'update', things: [{ kind: type, name, fields: changedFields(type, given, now) }] }
}

/**
 * An unknown or missing type counts as 'custom'.
 */
const typeOf = (type: unknown): AssetType => ASSET_TYPES.find((known) => known === type) ?? 'custom'

function newAsset(type: AssetType, { name, eventDetail, ...given }: Fields): ChangedThing {
  // Details nested under eventDetail are lifted to the top level, where a field of the same name
  // given directly wins.
  const detail = recordsIn([eventDetail])[0] ?? {}
  return { kind: type, name: textIn(name), fields: changedFields(type, { ...detail, ...given }) }
}

function changedFields(type: AssetType, given: Fields, now?: AssetDetail | null) {
  const own = ASSET_OWN_TEXTS[type]
  const known = (now?.typedDetail.detail ?? {}) as Fields
  // Without a present asset there is no "before" at all, which differs from an empty one.
  const replaces = <T>(before: T) => (now ? { before } : undefined)
  return [
    ...draftField('name', given.name, replaces(now?.name)),
    ...draftField('tags', given.tags, replaces(now?.tags)),
    ...draftField('importance', given.importance, replaces(now?.importance)),
    ...draftField('setting', given.coreSetting, replaces(now?.coreSetting)),
    ...draftField('notes', given.supplementarySettings, replaces(now?.supplementarySettings)),
    ...(own ? draftField('detail', given[own], replaces(textIn(known[own]))) : []),
  ]
}

function describePackage({ assets, relations }: Fields): WorldChange {
  const made = recordsIn(assets)
  const nameOf = (ref: unknown) => textIn(made.find(({ alias }) => alias === ref)?.name)
  const bonds = recordsIn(relations).flatMap(({ sourceRef, targetRef, relationType, label }) => {
    const ends = [nameOf(sourceRef), nameOf(targetRef)]
    // A relationship is left out if either alias leads to no named asset. With a as Hobb and b as
    // Quay it is called 'Hobb → Quay'.
    return ends.every(Boolean)
      ? [
          {
            kind: 'relationship' as const,
            name: ends.join(' → '),
            fields: draftField('relation', label ?? relationType),
          },
        ]
      : []
  })
  return { action: 'create', things: [...made.map((asset) => newAsset(typeOf(asset.type), asset)), ...bonds] }
}
