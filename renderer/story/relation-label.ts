import { EVENT_INVOLVED_RELATION_TYPE, type RelationSummary } from '../../shared/story/index.ts'
import type { MessageKey, Translate } from '../shell/index.ts'

/** The relations that every part of the program knows by their type. All others carry the author's words. */
export const assetRelationTypeLabelKeys = {
  knows: 'assets.relations.knows',
  family_of: 'assets.relations.family_of',
  enemy_of: 'assets.relations.enemy_of',
  ally_of: 'assets.relations.ally_of',
  belongs_to: 'assets.relations.belongs_to',
  owns: 'assets.relations.owns',
  located_in: 'assets.relations.located_in',
  appears_in: 'assets.relations.appears_in',
  caused_by: 'assets.relations.caused_by',
  foreshadows: 'assets.relations.foreshadows',
  custom: 'assets.types.custom',
} satisfies Record<string, MessageKey>

export type StandardRelationType = keyof typeof assetRelationTypeLabelKeys

/** What a relation is called on the page, whichever language it was stored in. */
export function relationLabel(
  { relationType, label }: Pick<RelationSummary, 'relationType' | 'label'>,
  t: Translate,
): string {
  if (relationType === EVENT_INVOLVED_RELATION_TYPE) return t('assets.relations.appears_in')
  if (Object.hasOwn(assetRelationTypeLabelKeys, relationType)) {
    return t(assetRelationTypeLabelKeys[relationType as StandardRelationType])
  }
  return label || relationType
}

/** Whom the label speaks of, and then of whom it says something: an event doesn't take part in its people. */
export const relationEnds = <End>(relationType: string, source: End, target: End): [End, End] =>
  relationType === EVENT_INVOLVED_RELATION_TYPE ? [target, source] : [source, target]
