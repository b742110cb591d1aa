import type { AssetOwnText, AssetType } from '../story/index.ts'

/**
 * What a call does to a novel and its world, in the author's terms. Its card shows this and nothing else, so whatever the
 * author should know before deciding stands here. It stays with the call, and so do the texts that were replaced.
 */
export interface WorldChange {
  action: 'create' | 'update' | 'delete' | 'propose'
  things: ChangedThing[]
  notes?: ChangeNote[]
}

type ThingKind =
  | AssetType
  | 'novel'
  | 'relationship'
  | 'plotline'
  | 'volume'
  | 'chapter'
  | 'memory'
  | 'skill'
  | 'skill-reference'
  /** Also for each of its parts. */
  | 'template'

export interface ChangedThing {
  kind: ThingKind
  name: string
  fields: ChangedField[]
}

/** What a change goes by: a skill speaks for its references. */
export const namedThings = ({ things }: WorldChange): ChangedThing[] =>
  things.filter(({ kind }) => kind !== 'skill-reference')

export type ChangedFieldName =
  | 'name'
  | 'aliases'
  | 'genre'
  | 'language'
  | 'description'
  | 'words'
  | 'setting'
  | 'notes'
  | 'tags'
  | 'importance'
  /** What only its kind has. Earlier calls named it, and could name several. */
  | 'detail'
  | AssetOwnText
  | 'relation'
  | 'intent'
  | 'priority'
  | 'source'
  | 'meaning'
  | 'outline'
  | 'story'
  | 'viewpoint'
  | 'volume'
  | 'content'
  | 'body'
  | 'skills'
  | 'command'
  /** Of a skill: the assistants that it serves, joined by commas. */
  | 'agents'
  | 'holdsFrom'

/** With neither text there is nothing left of it, and nobody knows any more what it was. */
export interface ChangedField {
  field: ChangedFieldName
  before?: string
  after?: string
}

/** Records of a story that belong to something, and go when it is deleted. */
const OWNED_RECORDS = ['states', 'relationships', 'knowledge', 'plotlines', 'effects', 'promises'] as const
export type OwnedRecords = Partial<Record<(typeof OWNED_RECORDS)[number], number>>

export type ChangeNote =
  /** In which novel; absent: in this one. */
  | { note: 'goesAlong'; records: OwnedRecords; novel?: string }
  | { note: 'chaptersGo'; titles: string[] }
  | { note: 'stillPlanned'; conversations: string[] }
  | { note: 'proposalsRest'; names: string[] }
  | { note: 'within'; volume: string }
  | {
      note:
        | 'noWayBack'
        | 'comesBack'
        | 'holdsFromTheBeginning'
        | 'pitchIsKept'
        | 'everyNovel'
        | 'styleOfNovel'
    }
  | { note: 'secondNovel'; first: string }
