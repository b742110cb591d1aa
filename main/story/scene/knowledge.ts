import type { ClaimStance, EventAwareness } from '../../../shared/story/index.ts'
import { comparableText } from '../../../shared/text/index.ts'
import { type ChapterPlace } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  countEventAwareness,
  type FoldedClaimStance,
  foldCharacterClaims,
  readEventAwarenessAtOrder,
} from '../ledger/index.ts'
import { comparableName, holdsName } from '../names.ts'
import type { SceneAsset } from './continuity.ts'

export interface CharacterKnowledge {
  assetId: string
  name: string
  /** First what speaks of others in the scene, then the latest. */
  claims: {
    claimRef: string
    claimText: string
    stance: ClaimStance
    sourceChapterOrderIndex: number | null
  }[]
  /** How many claims more the character has an opinion on. */
  moreClaims: number
  /** Of the events that the scene state names. */
  eventAwareness: {
    eventRef: string
    eventName: string
    awareness: EventAwareness
    sourceChapterOrderIndex: number
  }[]
  /** How many events more there are of which the character knows, or is known not to. */
  moreEvents: number
}

const MAX_SHOWN_CLAIMS = 10

/** What the characters among these think and know before a chapter. Main characters know too much to be shown whole. */
export function readSceneKnowledge(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  assets: readonly SceneAsset[],
  eventAssetIds: readonly string[],
): CharacterKnowledge[] {
  const characters = assets.filter(({ type }) => type === 'character')
  const characterAssetIds = characters.map(({ assetId }) => assetId)
  const stances = foldCharacterClaims(connection, projectId, before, { characterAssetIds })
  const known = readEventAwarenessAtOrder(connection, projectId, before, {
    characterAssetIds,
    eventAssetIds,
  })
  const counts = countEventAwareness(connection, projectId, before, characterAssetIds)
  const namedIn = readerOfNames(assets)
  return characters
    .map(({ assetId, name }) => {
      const own = stances.filter(({ characterAssetId }) => characterAssetId === assetId).sort(latestFirst)
      const isAboutOthers = ({ claimId, claimText }: FoldedClaimStance) =>
        namedIn(claimId, claimText).some((id) => id !== assetId)
      const aboutOthers = firstOf(own, isAboutOthers)
      const shown = [...new Set([...aboutOthers, ...own])].slice(0, MAX_SHOWN_CLAIMS)
      const ofEvents = known.filter(({ characterAssetId }) => characterAssetId === assetId)
      return {
        assetId,
        name,
        claims: shown.map(({ claimId, claimText, stance, sourceChapterOrderIndex }) => ({
          claimRef: claimId,
          claimText,
          stance,
          sourceChapterOrderIndex,
        })),
        moreClaims: own.length - shown.length,
        eventAwareness: ofEvents
          .map(({ eventAssetId, eventName, awareness, sourceChapterOrderIndex }) => ({
            eventRef: eventAssetId,
            eventName,
            awareness,
            sourceChapterOrderIndex,
          }))
          .sort(
            (one, other) =>
              one.sourceChapterOrderIndex - other.sourceChapterOrderIndex ||
              (one.eventRef < other.eventRef ? -1 : 1),
          ),
        moreEvents: (counts.get(assetId) ?? 0) - ofEvents.length,
      }
    })
    .filter(
      ({ claims, eventAwareness, moreEvents }) => claims.length + eventAwareness.length + moreEvents > 0,
    )
}

const latestFirst = (one: FoldedClaimStance, other: FoldedClaimStance): number =>
  (other.sourceChapterOrderIndex ?? 0) - (one.sourceChapterOrderIndex ?? 0) ||
  (one.claimId < other.claimId ? -1 : 1)

/** As many of them as can be shown. */
function firstOf<Item>(items: readonly Item[], isWanted: (item: Item) => boolean): Item[] {
  const found: Item[] = []
  for (const item of items) {
    if (found.length === MAX_SHOWN_CLAIMS) break
    if (isWanted(item)) found.push(item)
  }
  return found
}

/** Answers who of the scene a claim speaks of. Many hold the same one. */
function readerOfNames(assets: readonly SceneAsset[]): (claimId: string, claimText: string) => string[] {
  const names = assets.map(({ assetId, name, aliases }) => ({
    assetId,
    names: [name, ...aliases].map(comparableName),
  }))
  const known = new Map<string, string[]>()
  return (claimId, claimText) => {
    let found = known.get(claimId)
    if (found) return found
    const text = comparableText(claimText)
    found = names
      .filter(({ names: own }) => own.some((name) => text.includes(name) && holdsName(text, name)))
      .map(({ assetId }) => assetId)
    known.set(claimId, found)
    return found
  }
}
