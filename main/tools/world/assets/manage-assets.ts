/*
 * Lets the model create, update or delete a batch of assets of one type in two steps. The schema
 * refuses fields that do not fit the action; resolve then turns refs into owned assets, checks
 * names and seen texts, and builds the change that the author is shown. write runs later on that
 * same intent, so it repeats the checks whose outcome may have shifted meanwhile before it touches
 * an asset. Items, basis and change.things are matched by index throughout, so their order must
 * stay the same from resolve to write.
 */
import { z } from 'zod'
import type { ChangedField } from '../../../../shared/assistant/index.ts'
import {
  ASSET_IMPORTANCES,
  ASSET_OWN_TEXTS,
  ASSET_TYPES,
  type AssetType,
  type AssetTypedDetailPatch,
  ownTextOf,
} from '../../../../shared/story/index.ts'
import { DocumentError, resolveAgentProjectId } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import type { ToolInstance } from '../../../assistant/record/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { createAsset, deleteAsset, getAsset, updateAsset } from '../../../story/index.ts'
import { assertEntityWriteTarget } from '../../catalogue/chosen.ts'
import { shownField } from '../fields.ts'
import { ChangedObjectsError, resolveObjects, type WorldObject } from '../objects.ts'
import { addIssues, isGiven } from '../rules.ts'
import { hasSeenText, noteSeenText } from '../whole-texts.ts'
import { defineWorldTool, type WorldIntent } from '../write.ts'
import { isMoreThan, recordsGoingWith } from './goes-along.ts'
import { assertAssetBatchNames, assertUniqueUpdateNames, MAX_ASSETS_PER_TOOL_CALL } from './names.ts'
import { wholeTextsOf } from './profile.ts'

/**
 * Nullish, because a model may send null for a field as well as leave it out.
 */
const text = (max: number) => z.string().max(max).nullish()

const itemInput = z.strictObject({
  ref: z.string().min(1).max(128).nullish(),
  name: z.string().trim().max(200).nullish(),
  aliases: z.array(z.string().trim().min(1).max(100)).max(20).nullish(),
  coreSetting: text(20_000),
  supplementarySettings: text(50_000),
  tags: z.array(z.string().trim().min(1).max(50)).max(30).nullish(),
  importance: z.union(ASSET_IMPORTANCES.map((importance) => z.literal(importance))).nullish(),
  detailText: text(5000),
})
type Item = z.infer<typeof itemInput>

const input = z
  .strictObject({
    action: z.enum(['create', 'update', 'delete']),
    type: z.enum(ASSET_TYPES),
    items: z.array(itemInput).min(1).max(MAX_ASSETS_PER_TOOL_CALL),
  })
  .superRefine(({ action, items }, context) => {
    for (const [index, item] of items.entries()) {
      const { ref, name, aliases, coreSetting, supplementarySettings, tags, importance, detailText } = item
      // Leaves out ref, which names the asset and changes nothing, and coreSetting, which has a
      // rule of its own below.
      const changes = [name, aliases, supplementarySettings, tags, importance, detailText].some(isGiven)
      // Each row holds a condition that is true when the rule is broken, the field to blame and
      // the message. Trimming has already happened, so a name of blanks arrives as '' and fails in
      // create as missing and in update as empty.
      const rules =
        action === 'create'
          ? ([
              [!!ref, 'ref', 'Omit ref when creating; use the returned one later.'],
              [!name, 'name', 'Create needs a name.'],
              [!coreSetting?.trim(), 'coreSetting', 'Create needs the complete durable profile.'],
              [isGiven(supplementarySettings), 'supplementarySettings', 'Use coreSetting for a new asset.'],
            ] as const)
          : ([
              [!ref, 'ref', 'Use a ref from list_assets.'],
              [isGiven(coreSetting), 'coreSetting', 'The author owns coreSetting; AI cannot revise it.'],
              [action === 'delete' && changes, 'ref', 'Delete takes only ref.'],
              [action === 'update' && !changes, 'ref', 'Update needs at least one changed field.'],
              [name === '', 'name', 'A name cannot be empty.'],
            ] as const)
      addIssues(context, rules, ['items', index])
    }
  })
type Input = z.infer<typeof input>

/**
 * What resolve hands to write. An item has no id in a create and has one in an update or delete,
 * which is what the id! assertions in write rest on.
 */
interface AssetIntent extends WorldIntent {
  projectId: string
  action: Input['action']
  type: AssetType
  items: (Item & { id?: string })[]
}

export const manageAssets = (scope: ToolScope) =>
  defineWorldTool<Input, AssetIntent>(scope, {
    description:
      'Create, update or delete up to 6 assets of one type, all or none. create needs a name and the complete coreSetting; update and delete take a ref from list_assets. An existing coreSetting is the author\'s: put additions into supplementarySettings, which is replaced as a whole, so read the asset first and send old and new text. aliases: what else the chapters call it, also replaced as a whole. detailText: what a character would never do, without the words "would never"; travel (location), limits (item), exceptions (rule), story time (event).',
    input,
    resolve(connection, { action, type, items }) {
      const projectId = resolveAgentProjectId(connection, scope)
      // The schema cannot tell this by itself, as it depends on the type. detailOf relies on it
      // when it asserts that the type has a field for this text.
      if (items.some(({ detailText }) => isGiven(detailText)) && !ASSET_OWN_TEXTS[type])
        throw new DocumentError('VALIDATION_FAILED', `${type} has no detailText field.`)
      const intent = { projectId, action, type }
      if (action === 'create') {
        // Runs before fieldsOf, so that a clash of names is refused without asking the author.
        assertAssetBatchNames(connection, projectId, items, scope.language)
        const things = items.map((item) => ({ kind: type, name: item.name!, fields: fieldsOf(item, type) }))
        return { ...intent, basis: [], items, change: { action, things } }
      }
      const refs = items.map(({ ref }) => ref!)
      // basis[index] is taken to belong to items[index] from here on, so the refs go in unsorted
      // and unfiltered.
      const basis = resolveObjects(connection, scope, projectId, 'asset', refs)
      // Compares ids and not refs, so two refs that lead to one asset are caught too. Two items
      // for one asset would otherwise overwrite or delete it twice.
      if (new Set(basis.map(({ id }) => id)).size < basis.length)
        throw new DocumentError('VALIDATION_FAILED', 'Each asset may appear only once per batch.')
      const known = basis.map(({ id }) => requireOwnedAsset(connection, projectId, type, id))
      // The write target is checked just for a batch of one; larger batches skip this step.
      if (basis.length === 1)
        assertEntityWriteTarget(connection, scope, projectId, { kind: 'asset', id: basis[0]!.id })
      const resolved = items.map((item, index) => ({ ...item, id: basis[index]!.id }))
      if (action === 'delete') {
        const things = known.map(({ name }) => ({ kind: type, name, fields: [] }))
        const notes = recordsGoingWith(connection, projectId, basis)
        // The noWayBack note goes with each deletion, even one that takes no records along.
        // isMoreThan passes over it, since it counts goesAlong notes alone.
        const change = { action, things, notes: [...notes, { note: 'noWayBack' } as const] }
        return { ...intent, basis, items: resolved, change }
      }
      assertUniqueUpdateNames(connection, projectId, resolved)
      // The text looked up is the stored one that would be lost, not the new one. Fields that an
      // item leaves out are not looked up, so a change of tags needs no prior reading.
      for (const [index, item] of resolved.entries())
        for (const [field, text] of textsIn(item, known[index]!))
          if (!hasSeenText(connection, scope, text))
            throw new DocumentError(
              'READ_REQUIRED',
              `${field} is replaced as a whole, and you have not seen all of it. Read this asset alone, then send old and new text.`,
            )
      // The name is the present one even in a renaming; the new name shows up among the fields.
      const things = resolved.map((item, index) => ({
        kind: type,
        name: known[index]!.name,
        fields: fieldsOf(item, type, known[index]),
      }))
      return { ...intent, basis, items: resolved, change: { action, things } }
    },
    write(connection, { projectId, action, type, items, change }, call) {
      // Names may have been given away since the author was asked, also by another call of the same answer.
      if (action === 'create') assertAssetBatchNames(connection, projectId, items, scope.language)
      if (action === 'update')
        assertUniqueUpdateNames(connection, projectId, items as { id: string; name?: string }[])
      // Counted afresh, because records may have been added while the author was deciding. For
      // create and update the list is empty, and so isMoreThan gives false.
      const goesNow =
        action === 'delete' ? recordsGoingWith(connection, projectId, items as { id: string }[]) : []
      // Has to come before the loop below, so that the batch is refused before its first asset is
      // deleted. If the author was told of 2 knowledge records and there are now 3, it throws;
      // with 1 left, it goes on.
      if (isMoreThan(change.notes ?? [], goesNow))
        throw new ChangedObjectsError(
          projectId,
          items.map(({ id }) => ({ kind: 'asset', id: id! })),
        )
      // id is split off, so that item holds just the fields the model sent.
      return items.map(({ id, ...item }, index) => {
        const { name } = change.things[index]!
        if (action === 'delete') {
          deleteAsset(connection, id!)
          return { kind: 'asset', id: id!, name, deleted: true }
        }
        // Null turns into undefined, so that both ways to leave a field out look alike to
        // createAsset and updateAsset. An empty list is passed on as it is, since ?? replaces null
        // and undefined alone.
        const values = {
          aliases: item.aliases ?? undefined,
          tags: item.tags ?? undefined,
          importance: item.importance ?? undefined,
          typedDetail: detailOf(type, item.detailText),
        }
        // Created with the novel as owner, which is what requireOwnedAsset asks for when a later
        // call wants to change the asset.
        if (action === 'create') {
          const made = createAsset(connection, {
            projectId,
            scope: 'project',
            linkType: 'owned',
            type,
            name,
            coreSetting: item.coreSetting!,
            ...values,
          })
          // Without this the model would have to read its own new asset before it could replace a
          // text in it.
          noteWritten(connection, call, item, made)
          return { kind: 'asset', id: made.id, name, assetType: type }
        }
        const saved = updateAsset(connection, {
          id: id!,
          name: item.name ?? undefined,
          supplementarySettings: item.supplementarySettings ?? undefined,
          ...values,
        })
        // Notes the texts as they were saved, and just those the item replaced. If it sent aliases
        // alone, an unread supplementarySettings stays unread.
        noteWritten(connection, call, item, saved)
        return { kind: 'asset', id: id!, name: saved.name, assetType: type }
      })
    },
  })

type StoredAsset = NonNullable<ReturnType<typeof getAsset>>

/** Those of an asset's texts that an item replaces. */
const textsIn = (item: Item, asset: StoredAsset) =>
  Object.entries(wholeTextsOf(asset)).filter(([field]) => isGiven(item[field as keyof Item]))

/** The model knows what it has written itself. */
function noteWritten(connection: Connection, call: ToolInstance, item: Item, asset: StoredAsset): void {
  for (const [, text] of textsIn(item, asset)) noteSeenText(connection, call, text)
}

/**
 * Gives the asset back only if this novel owns it, its type is that of the batch and it is no
 * event taken from a chapter.
 */
function requireOwnedAsset(
  connection: Connection,
  projectId: string,
  type: AssetType,
  id: WorldObject['id'],
): StoredAsset {
  const asset = getAsset(connection, id, projectId)
  // Covers a missing asset too, as undefined never equals the novel's id. A linked asset that
  // belongs elsewhere can be read, but not changed here.
  if (asset?.projectId !== projectId)
    throw new DocumentError('ASSET_UNAVAILABLE', 'Asset is not owned by this novel.')
  if (asset.type !== type)
    throw new DocumentError('ASSET_TYPE_MISMATCH', 'This batch must use the asset’s stored type.')
  const { typedDetail } = asset
  if (typedDetail.type === 'event' && typedDetail.detail.sourceChapterId)
    throw new DocumentError(
      'AUTHOR_OWNED_EVENT',
      'A settled Story Ledger event cannot be edited as a world asset.',
    )
  return asset
}

/**
 * Puts the text under the field name that its type uses. Null and undefined give no patch at all,
 * so the detail is not mentioned in the update.
 */
const detailOf = (
  type: AssetType,
  detailText: string | null | undefined,
): AssetTypedDetailPatch | undefined =>
  isGiven(detailText)
    ? ({ type, detail: { [ASSET_OWN_TEXTS[type]!]: detailText } } as AssetTypedDetailPatch)
    : undefined

/** What the card shows of an asset: all that is new, and beside it what it takes the place of. */
function fieldsOf(item: Item, type: AssetType, known?: StoredAsset): ChangedField[] {
  // A new asset shows no name field, as its thing carries the name already. The setting has no
  // former value beside it, because the schema refuses coreSetting in an update.
  return [
    ...(known && item.name ? shownField('name', item.name, { before: known.name }) : []),
    ...shownField('aliases', item.aliases, known && { before: known.aliases }),
    ...shownField('setting', item.coreSetting),
    ...shownField('notes', item.supplementarySettings, known && { before: known.supplementarySettings }),
    ...shownField('detail', item.detailText, known && { before: ownTextOf(known.typedDetail) }),
    ...shownField('tags', item.tags, known && { before: known.tags }),
    ...shownField('importance', item.importance, known && { before: known.importance }),
  ]
}
