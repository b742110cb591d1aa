/*
 * Supplies the suggestions for naming a relation between two kinds of asset. A table keyed by
 * source and target kind pairs a word with the relation type that is stored for it. The lookup
 * adds the custom entry to what it finds and translates the words into the requested language.
 * Callers therefore get a list that is never empty and ends with the custom choice.
 */
import type { AssetType } from '../../../../shared/story/index.ts'
import type { Language } from '../../../shell/index.ts'
import type { StandardRelationType } from '../../../story/index.ts'
import { RELATION_WORDS, type RelationWord } from './relation-words.ts'

/**
 * Several presets of one list may share a relationType, as 'livesIn', 'bornIn' and 'explored' all
 * store 'located_in'. The type alone therefore does not tell which preset was chosen; the label
 * does.
 */
interface RelationPreset {
  label: string
  relationType: StandardRelationType
}

/**
 * The word is a key into RELATION_WORDS for display, the second part is what gets recorded. Where
 * no standard type fits a word, it is paired with 'custom' and the label carries the meaning.
 */
type Offer = readonly [RelationWord, StandardRelationType]

/**
 * Kept out of the table so that each pair gets it exactly once, at the end.
 */
const CUSTOM_RELATION_PRESET: Offer = ['custom', 'custom']

/** From the first kind to the second. Two kinds that are not named together have only the custom relation. */
const DIRECTIONAL_RELATION_PRESETS: Partial<Record<`${AssetType}-${AssetType}`, readonly Offer[]>> = {
  'character-character': [
    ['knows', 'knows'],
    ['family', 'family_of'],
    ['ally', 'ally_of'],
    ['enemy', 'enemy_of'],
    ['masterAndPupil', 'custom'],
    ['partner', 'family_of'],
    ['ranks', 'custom'],
  ],
  'character-location': [
    ['livesIn', 'located_in'],
    ['bornIn', 'located_in'],
    ['explored', 'located_in'],
    ['occupies', 'custom'],
  ],
  'location-character': [
    ['homeOf', 'custom'],
    ['birthplaceOf', 'custom'],
    ['shelters', 'custom'],
  ],
  'character-item': [
    ['owns', 'owns'],
    ['uses', 'owns'],
    ['seeks', 'custom'],
    ['guards', 'custom'],
  ],
  'item-character': [
    ['ownedBy', 'belongs_to'],
    ['usedBy', 'custom'],
    ['awaits', 'custom'],
  ],
  'character-faction': [
    ['belongsTo', 'belongs_to'],
    ['founded', 'custom'],
    ['worksFor', 'belongs_to'],
    ['enemy', 'enemy_of'],
  ],
  'faction-character': [
    ['hasMember', 'custom'],
    ['employs', 'custom'],
    ['hunts', 'enemy_of'],
  ],
  'faction-faction': [
    ['ally', 'ally_of'],
    ['enemy', 'enemy_of'],
    ['subjectTo', 'belongs_to'],
  ],
  'faction-location': [
    ['stationedIn', 'located_in'],
    ['controls', 'custom'],
  ],
  'location-faction': [
    ['controlledBy', 'custom'],
    ['houses', 'custom'],
  ],
  'item-location': [
    ['locatedIn', 'located_in'],
    ['comesFrom', 'custom'],
  ],
  'location-item': [
    ['holds', 'custom'],
    ['yields', 'custom'],
  ],
  'event-character': [
    ['affects', 'custom'],
    ['drivenBy', 'caused_by'],
  ],
  'character-event': [
    ['takesPart', 'appears_in'],
    ['causes', 'custom'],
  ],
  'event-location': [
    ['happensIn', 'located_in'],
    ['affects', 'custom'],
  ],
  'location-event': [['sceneOf', 'custom']],
  'rule-character': [['binds', 'custom']],
  'character-rule': [['boundBy', 'belongs_to']],
  'rule-faction': [['binds', 'custom']],
  'faction-rule': [['follows', 'belongs_to']],
  'rule-location': [['appliesTo', 'custom']],
  'location-rule': [['follows', 'belongs_to']],
}

/** What a relation from one kind to another may be called, and last a name of the author's own. */
export function getAssetRelationPresets(
  sourceKind: AssetType,
  targetKind: AssetType,
  language: Language,
): RelationPreset[] {
  // Order matters: 'character-item' begins with 'owns', 'item-character' with 'ownedBy'. A pair
  // that is absent, such as 'item-item', yields no offers instead of failing.
  const offers = DIRECTIONAL_RELATION_PRESETS[`${sourceKind}-${targetKind}`] ?? []
  // The order of the table is kept, and the first entry serves as the default for a new draft row.
  // For 'location-event' the result has two entries, 'sceneOf' and then 'custom', both with
  // relationType 'custom' and differing in their labels.
  return [...offers, CUSTOM_RELATION_PRESET].map(([word, relationType]) => ({
    label: RELATION_WORDS[language][word],
    relationType,
  }))
}
