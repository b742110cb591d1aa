// What only assets of one kind have, beside the texts that all of them have.

import type { AssetType } from './assets.ts'

/**
 * Their texts, in the order in which they are read. What is stored, sent, shown and asked for follows from this table; of
 * each kind the assistant reads and writes the first.
 */
export const ASSET_TEXTS = {
  character: ['taboos'],
  location: ['travelNotes'],
  item: ['limitations'],
  faction: [],
  rule: ['exceptions'],
  event: ['occurredAtText', 'summary', 'canonicalDetail'],
  custom: [],
} as const satisfies Record<AssetType, readonly string[]>
type TextOf<T extends AssetType> = (typeof ASSET_TEXTS)[T][number]
export type AssetText = TextOf<AssetType>

type FirstOf<Texts> = Texts extends readonly [infer First, ...unknown[]] ? First : never
export type AssetOwnText = FirstOf<(typeof ASSET_TEXTS)[AssetType]>

/** The first text of each kind that has one. */
export const ASSET_OWN_TEXTS = Object.fromEntries(
  Object.entries(ASSET_TEXTS).flatMap(([type, [own]]) => (own ? [[type, own]] : [])),
) as Partial<Record<AssetType, AssetOwnText>>

export interface EventDetail extends Record<TextOf<'event'>, string | null> {
  /** As the story says it; empty when it does not. */
  occurredAtText: string
  occurredAtSort: number | null
  eraId: string | null
  summary: string
  /** The chapter whose settlement found the event. */
  sourceChapterId: string | null
}

export const EMPTY_EVENT: EventDetail = {
  occurredAtText: '',
  occurredAtSort: null,
  eraId: null,
  summary: '',
  canonicalDetail: null,
  sourceChapterId: null,
}

type DetailOf<T extends AssetType> = T extends 'event' ? EventDetail : Record<TextOf<T>, string | null>

/** Null where nothing was ever written of it, and for kinds that have no text of their own. */
export type AssetTypedDetail = {
  [T in AssetType]: { type: T; detail: T extends 'event' ? EventDetail : DetailOf<T> | null }
}[AssetType]

/** An absent field keeps what is stored, null clears it. */
export type AssetTypedDetailPatch = {
  [T in AssetType]: { type: T; detail?: { [F in keyof DetailOf<T>]?: DetailOf<T>[F] | null } | null }
}[AssetType]

/** With what an asset of this kind begins. */
export function createEmptyTypedDetail(type: AssetType): AssetTypedDetail {
  if (type === 'event') return { type, detail: EMPTY_EVENT }
  const texts = ASSET_TEXTS[type].map((text) => [text, null])
  return { type, detail: texts.length ? Object.fromEntries(texts) : null } as AssetTypedDetail
}

/** Empty where nothing is written. */
export const textOfDetail = ({ detail }: AssetTypedDetail, field: AssetText | undefined): string =>
  (field && (detail as Partial<Record<AssetText, string | null>> | null)?.[field]) ?? ''

export const ownTextOf = (detail: AssetTypedDetail): string =>
  textOfDetail(detail, ASSET_OWN_TEXTS[detail.type])

/** `travelNotes` is stored in `travel_notes`. */
export const columnOfDetail = (field: string): string =>
  field.replaceAll(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
