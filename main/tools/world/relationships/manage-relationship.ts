/*
 * Creates, updates and deletes relationships between assets, and corrects or retracts their
 * chapter histories, in batches. For a new relationship resolve looks up both ends; for an
 * existing one it reads the stored aggregate and keeps the old values for the card. The resulting
 * targets are what write carries out, so it needs no handles any more. Pairs to be created are
 * checked in both phases, and relationships that chapter sync owns are refused before anyone is
 * asked.
 */
import { z } from 'zod'
import type { WorldChange } from '../../../../shared/assistant/index.ts'
import { EVENT_INVOLVED_RELATION_TYPE } from '../../../../shared/story/index.ts'
import {
  DocumentError,
  resolveAgentProjectId,
  resolveHandle,
  resolveMention,
} from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import {
  comparableName,
  findProjectAsset,
  type ProjectAsset,
  recordRelationChange,
  retractRelationRef,
  reviseRelationByRef,
  reviseRelationChange,
} from '../../../story/index.ts'
import { readRelationshipAggregate, type RelationshipAggregate } from '../../story/relationship-aggregate.ts'
import { shownField } from '../fields.ts'
import { assertCurrent, type NamedObject, resolveObjects, type WorldObject } from '../objects.ts'
import { addIssues, isGiven } from '../rules.ts'
import { defineWorldTool, type WorldIntent } from '../write.ts'

const MAX_ITEMS = 6
const handle = z.string().min(1).max(128).nullish()

/**
 * One shape serves all five actions, so each field is optional here and the refinement below
 * decides which are needed.
 */
const itemInput = z.strictObject({
  ref: handle,
  sourceAssetId: handle,
  targetAssetId: handle,
  relationType: z.string().trim().max(100).nullish(),
  description: z.string().max(5000).nullish(),
})
type Item = z.infer<typeof itemInput>

const input = z
  .strictObject({
    action: z.enum(['create', 'update', 'correct_history', 'delete', 'retract_history']),
    items: z.array(itemInput).min(1).max(MAX_ITEMS),
  })
  .superRefine(({ action, items }, context) => {
    // Both ways of taking back accept nothing but ref.
    const takesBack = action === 'delete' || action === 'retract_history'
    // Issues are reported under the item's index, so a missing ref in the second item points to
    // items, 1, ref. An empty description counts as given and is enough for an update; an empty
    // relationType is not.
    for (const [index, { ref, sourceAssetId, targetAssetId, relationType, description }] of items.entries())
      addIssues(
        context,
        action === 'create'
          ? [
              [!!ref, 'ref', 'Omit ref when creating.'],
              [!sourceAssetId, 'sourceAssetId', 'Use a ref from list_assets.'],
              [!targetAssetId, 'targetAssetId', 'Use a ref from list_assets.'],
              [!relationType, 'relationType', 'Relationship type is required.'],
            ]
          : [
              [!ref, 'ref', 'Use a ref from read_assets relations.'],
              [
                !!sourceAssetId || !!targetAssetId,
                'sourceAssetId',
                'Endpoints cannot change; create a new relationship.',
              ],
              [
                !takesBack && !relationType && !isGiven(description),
                'relationType',
                'Update needs a type or description.',
              ],
              [
                takesBack && (!!relationType || isGiven(description)),
                'relationType',
                'Retraction takes only ref.',
              ],
            ],
        ['items', index],
      )
  })
type Input = z.infer<typeof input>

/**
 * A null relationRef marks a relationship still to be made. changeId is set only when a single
 * change of a history is corrected.
 */
interface Target extends Pick<Item, 'relationType' | 'description'> {
  relationRef: string | null
  changeId?: string
  source: ProjectAsset
  target: ProjectAsset
}

interface RelationshipIntent extends WorldIntent {
  projectId: string
  action: Input['action']
  targets: Target[]
}

export const manageAssetRelationship = (scope: ToolScope) =>
  defineWorldTool<Input, RelationshipIntent>(scope, {
    description:
      'Create, update or delete relationships. create: sourceAssetId and targetAssetId take refs from list_assets. Else ref comes from read_assets; for correct_history and retract_history read with includeRelationshipHistory. What you set holds from chapter 1 on. If it begins later, tell the author to record it in the asset library instead.',
    input,
    resolve(connection, { action, items }) {
      const projectId = resolveAgentProjectId(connection, scope)
      if (action === 'create') {
        // Relationships that don't exist yet have no revision to compare, so the basis stays
        // empty. The names of both ends go along instead, and a renamed asset then makes the
        // approval outdated.
        const targets = items.map((item) => newTarget(connection, scope, projectId, item))
        assertNewPairs(connection, projectId, targets)
        const notes: WorldChange['notes'] = [{ note: 'holdsFromTheBeginning' }]
        return {
          projectId,
          action,
          basis: [],
          named: endsNamedIn(targets),
          targets,
          change: { action, things: targets.map((target) => thingOf(target)), notes },
        }
      }
      // The two history actions take handles from a shown history; update and delete take the ref
      // of the relationship itself.
      const found = action.endsWith('_history')
        ? items.map((item) => historyTarget(connection, scope, projectId, action, item))
        : baselineTargets(connection, scope, projectId, items)
      const basis = found.map(({ object }) => object)
      // A history target is identified by its relation, not by the change. Two changes of relation
      // r give the ids [r, r], one distinct id for two entries, so the batch is refused.
      if (new Set(basis.map(({ id }) => id)).size < basis.length)
        throw new DocumentError('VALIDATION_FAILED', 'Each relationship may appear only once per batch.')
      assertCurrent(connection, scope, projectId, basis)
      const takesBack = action === 'delete' || action === 'retract_history'
      const things = found.map(({ target, before }) => thingOf(target, before))
      // Correcting a history gets no note, because it neither deletes anything nor sets a value
      // that holds from the start.
      const notes: WorldChange['notes'] = takesBack
        ? [{ note: 'noWayBack' }]
        : action === 'update'
          ? [{ note: 'holdsFromTheBeginning' }]
          : []
      const targets = found.map(({ target }) => target)
      // The card knows only delete and update, while the intent keeps the exact action for write.
      return {
        projectId,
        action,
        basis,
        named: endsNamedIn(targets),
        targets,
        change: { action: takesBack ? 'delete' : 'update', things, notes },
      }
    },
    write(connection, { projectId, action, targets }) {
      // Checks the whole batch before the first relationship is recorded.
      if (action === 'create') assertNewPairs(connection, projectId, targets)
      return targets.map(({ relationRef, changeId, source, target, relationType, description }) => {
        const name = nameOf({ source, target })
        // Only targets from newTarget have no relationRef, so this branch is the create case.
        if (relationRef === null) {
          const ends = { sourceAssetId: source.id, targetAssetId: target.id }
          const change = { action: 'set', ...ends, relationType: relationType!, description } as const
          const made = recordRelationChange(connection, projectId, change)
          return { kind: 'relationship', id: made.relationRef, name }
        }
        // Both actions retract the whole relation by its ref, even when the model came to it
        // through its history.
        if (action === 'delete' || action === 'retract_history') {
          retractRelationRef(connection, projectId, relationRef)
          return { kind: 'relationship', id: relationRef, name, deleted: true }
        }
        // An empty type or a null description means unchanged. An empty description is kept and
        // passed on as the new text.
        const patch = { relationType: relationType || undefined, description: description ?? undefined }
        // With a changeId only that one change is revised; otherwise the relationship is revised
        // by its ref.
        if (changeId) reviseRelationChange(connection, projectId, changeId, patch)
        else reviseRelationByRef(connection, projectId, relationRef, patch)
        // A correction is reported under the relation's ref with the kind relationship-history,
        // the same pair that historyTarget puts into the basis.
        return { kind: changeId ? 'relationship-history' : 'relationship', id: relationRef, name }
      })
    },
  })

const nameOf = ({ source, target }: Pick<Target, 'source' | 'target'>): string =>
  `${source.name} → ${target.name}`

/**
 * Gives the names of both ends as the card shows them, so that they can be compared again before
 * writing.
 */
const endsNamedIn = (targets: readonly Target[]): NamedObject[] =>
  targets.flatMap(({ source, target }) =>
    [source, target].map(({ id, name }) => ({ kind: 'asset', id, name }) as const),
  )

interface Stored {
  relationType: string
  description: string | null
}

/**
 * An empty type is shown as not given, in line with write, which leaves the stored type alone in
 * that case.
 */
function thingOf(target: Target, known?: Stored): WorldChange['things'][number] {
  const { relationType, description } = target
  return {
    kind: 'relationship',
    name: nameOf(target),
    fields: [
      ...shownField('relation', relationType || undefined, known && { before: known.relationType }),
      ...shownField('description', description, known && { before: known.description }),
    ],
  }
}

/**
 * Resolves each ref to an asset of this project; an asset that is not found there stops the whole
 * batch.
 */
function newTarget(connection: Connection, scope: ToolScope, projectId: string, item: Item): Target {
  const { sourceAssetId, targetAssetId, relationType, description } = item
  const endOf = (ref: string) => {
    const asset = findProjectAsset(connection, projectId, resolveMention(connection, scope, ref, 'asset'))
    if (!asset) throw unavailableEnd()
    return asset
  }
  const ends = { source: endOf(sourceAssetId!), target: endOf(targetAssetId!) }
  return { relationRef: null, ...ends, relationType, description: description ?? undefined }
}

const unavailableEnd = () =>
  new DocumentError('ASSET_UNAVAILABLE', 'Relationship endpoint is outside this novel.')

/** Asked again in the moment of writing: another call of the same answer may have made the same relationship. */
function assertNewPairs(connection: Connection, projectId: string, targets: readonly Target[]): void {
  // The lookup follows the direction, so a relationship from A to B does not stand in the way of
  // one from B to A.
  const held = connection.prepare(
    `SELECT relation_type FROM asset_relation_current
     WHERE project_id = ? AND source_asset_id = ? AND target_asset_id = ?`,
  )
  // Pairs of this batch are not stored yet, so the query can't see them. The set catches the same
  // pair and type given twice in one call.
  const named = new Set<string>()
  for (const { source, target, relationType } of targets) {
    // Compares resolved ids, since two different refs may lead to the same asset.
    if (source.id === target.id)
      throw new DocumentError('INVALID_RELATION', 'A relationship needs two different assets.')
    // The targets may have been resolved long before the write, so both ends are looked up again.
    if ([source, target].some(({ id }) => !findProjectAsset(connection, projectId, id)))
      throw unavailableEnd()
    assertNoParticipation(source, relationType)
    const type = comparableName(relationType!)
    const types = held.pluck().all(projectId, source.id, target.id) as string[]
    const key = JSON.stringify([source.id, target.id, type])
    if (named.has(key) || types.some((known) => comparableName(known) === type))
      throw new DocumentError('DUPLICATE_RELATION', 'This relationship already exists.')
    named.add(key)
  }
}

/**
 * Refuses only the participation type on an event as source. Other types on events pass, and so
 * does an update that leaves the type out.
 */
function assertNoParticipation(source: ProjectAsset, relationType: string | null | undefined): void {
  if (source.type === 'event' && relationType === EVENT_INVOLVED_RELATION_TYPE) throw ownedByChapters()
}

const ownedByChapters = () =>
  new DocumentError('DOMAIN_OWNER_REQUIRED', 'Event participants belong to chapter sync.')

/**
 * Splits what was found by its use: object goes into the basis, target to write, and before to the
 * card.
 */
interface Found {
  object: WorldObject
  target: Target
  before: Stored
}

function baselineTargets(
  connection: Connection,
  scope: ToolScope,
  projectId: string,
  items: readonly Item[],
): Found[] {
  const refs = items.map(({ ref }) => ref!)
  // Items are matched by index, which relies on the resolved objects coming back in the order of
  // the refs.
  return resolveObjects(connection, scope, projectId, 'relationship', refs).map((object, index) => {
    const { relationType, description } = items[index]!
    const aggregate = readRelationshipAggregate(connection, scope, projectId, object.id)
    if (aggregate.protectedOwner) throw ownedByChapters()
    const ends = endsOf(connection, projectId, aggregate)
    // Tests the new type as well, so an ordinary relationship of an event can't be turned into
    // participation by an update.
    assertNoParticipation(ends.source, relationType)
    const target = { relationRef: object.id, ...ends, relationType, description }
    return { object, target, before: aggregate.visible[0]! }
  })
}

/**
 * A correction comes with the handle of one change, a retraction with the handle of the whole
 * history. Both end up as a target for the relation.
 */
function historyTarget(
  connection: Connection,
  scope: ToolScope,
  projectId: string,
  action: Input['action'],
  { ref, relationType, description }: Item,
): Found {
  const isCorrection = action === 'correct_history'
  const kind = isCorrection ? 'relationship-change' : 'relationship-history'
  const { id, version: revision } = resolveHandle(connection, scope, ref, kind)
  // A change handle holds the id of the change, so the relation it belongs to has to be looked up
  // first.
  const relationRef = isCorrection
    ? (connection
        .prepare('SELECT relation_ref FROM asset_relation_changes WHERE id = ?')
        .pluck()
        .get(id) as string)
    : id
  const aggregate = readRelationshipAggregate(connection, scope, projectId, relationRef)
  if (aggregate.protectedOwner) throw ownedByChapters()
  // A history that goes on past the reached chapters can't be altered, as part of it would be out
  // of sight.
  if (!aggregate.complete)
    throw new DocumentError('SCOPE_DENIED', 'Relationship history extends beyond the reached chapters.')
  // A correction needs exactly the chosen change, and it must be one that sets a value. A
  // retraction takes the latest such change for the card: after 'ally' and then 'rival', it shows
  // 'rival'.
  const changed = isCorrection
    ? aggregate.visible.find((change) => change.id === id && change.action === 'set')
    : aggregate.visible.findLast((change) => change.action === 'set')
  if (!changed)
    throw new DocumentError('INVALID_REFERENCE', 'The selected relationship change is unavailable.')
  const ends = endsOf(connection, projectId, aggregate)
  assertNoParticipation(ends.source, relationType)
  // The revision comes from the handle and not from the aggregate just read, so the basis stands
  // for the history as the model was shown it.
  return {
    object: { kind: 'relationship-history', id: relationRef, revision },
    target: { relationRef, ...(isCorrection && { changeId: id }), ...ends, relationType, description },
    before: changed,
  }
}

/**
 * Takes the ends from the first visible change, which must exist. One change is enough, because
 * updates here can't move a relationship to other assets.
 */
function endsOf(connection: Connection, projectId: string, { visible }: RelationshipAggregate) {
  const { sourceAssetId, targetAssetId } = visible[0]!
  return {
    source: findProjectAsset(connection, projectId, sourceAssetId)!,
    target: findProjectAsset(connection, projectId, targetAssetId)!,
  }
}
