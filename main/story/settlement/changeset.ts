/*
 * Checks the shape of a chapter's changeset with Zod and normalizes its values. In each section
 * the disposition picks one variant, and since the objects are strict, a field that belongs to
 * another variant is an error instead of being ignored. The small helpers settle once what blank,
 * null and absent mean, and the sections are built from them. The exported types describe the
 * result after the transforms, not the raw input.
 */
import { z } from 'zod'
import {
  CLAIM_STANCES,
  EVENT_AWARENESS,
  LEDGER_ACTIONS,
  MAX_CLAIM_TEXT_CHARS,
  MAX_EFFECT_EVENT_REFS,
  MAX_EVENT_LINKS,
  MAX_PLOTLINE_MEANING_CHARS,
  MAX_PLOTLINE_PROMISE_CHARS,
  MAX_PLOTLINE_STATE_CHARS,
  MAX_PROMISES_PER_EFFECT,
  MAX_STATE_FACET_CHARS,
  MAX_STATE_VALUE_CHARS,
} from '../../../shared/story/index.ts'

/**
 * What a chapter says of the story, in five lists: each record that the chapter has is kept, revised or retracted, and
 * new ones are created. In a revision an absent field stays as it was.
 */
const create = z.literal('create')
const revise = z.literal('revise')
/**
 * Both need only the record's key, so they share one variant.
 */
const keepOrRetract = z.enum(['keep', 'retract'])

/**
 * Trimming comes before the length checks: a text of spaces fails, and padding does not count
 * towards the maximum.
 */
const text = (max: number) => z.string().trim().min(1).max(max)
/**
 * Checks only the form of a reference, not whether anything with that id exists.
 */
const ref = text(200)
const refs = z.array(ref)
/** Blank clears what is stored. */
const optional = (max: number) =>
  z
    .string()
    .max(max)
    .transform((given) => given.trim() || null)
    .nullish()
/**
 * For fields that are not free text, where an empty string would otherwise fail. It matches the
 * empty string exactly; a single space is still an error.
 */
const blank = z.literal('').transform(() => null)
/** It only locates a passage, so the ledger cuts a long one. */
const supportingQuote = optional(4000)
/** Null is the same as absent: what is stored stays. An empty list clears it. */
const wholeSet = <Item extends z.ZodType>(items: z.ZodArray<Item>) =>
  items.nullish().transform((given) => given ?? undefined)

/**
 * At least one link is required, so a revision can leave the links out or replace them, but cannot
 * clear them with an empty list.
 */
const links = z
  .array(z.strictObject({ assetId: ref, role: z.enum(['involved', 'aware']), description: optional(500) }))
  .min(1)
  .max(MAX_EVENT_LINKS)
/**
 * Shared by create and revise. A storyTimeText of two spaces turns into null and clears, while an
 * absent one stays undefined and changes nothing; importance accepts no null.
 */
const eventDetails = {
  canonicalDetail: optional(4000),
  storyTimeText: optional(200),
  storyTimeSort: z.union([z.number(), blank]).nullish(),
  importance: z.literal([1, 3, 5]).optional(),
}
const eventName = text(200)
const eventSummary = text(1000)

const event = z.discriminatedUnion('disposition', [
  z.strictObject({
    disposition: create,
    tempRef: ref.optional(),
    name: eventName,
    summary: eventSummary,
    ...eventDetails,
    links,
  }),
  z.strictObject({
    disposition: revise,
    eventRef: ref,
    name: eventName.optional(),
    summary: eventSummary.optional(),
    ...eventDetails,
    links: links.optional(),
  }),
  z.strictObject({ disposition: keepOrRetract, eventRef: ref }),
])

/**
 * A state has no id of its own here: asset and facet together name it in each variant.
 */
const stateKey = { assetRef: ref, facet: text(MAX_STATE_FACET_CHARS) }
const stateValue = { value: optional(MAX_STATE_VALUE_CHARS), supportingQuote }
const action = z.enum(LEDGER_ACTIONS)

/**
 * In the last variant the facet must come after the spread of stateKey, because the later property
 * wins and lifts the length limit.
 */
const state = z.discriminatedUnion('disposition', [
  z.strictObject({ disposition: create, ...stateKey, action, ...stateValue }),
  z.strictObject({ disposition: revise, ...stateKey, action: action.optional(), ...stateValue }),
  // A newer version may have given it a longer name.
  z.strictObject({ disposition: keepOrRetract, ...stateKey, facet: z.string().trim().min(1) }),
])

const stance = z.enum(CLAIM_STANCES)

/**
 * Only a new record may bring a claim in its own words; the others need claimRef, which forms the
 * key together with the character.
 */
const knowledge = z.discriminatedUnion('disposition', [
  z.strictObject({
    disposition: create,
    characterRef: ref,
    claimRef: ref.optional(),
    newClaim: text(MAX_CLAIM_TEXT_CHARS).optional(),
    stance,
    supportingQuote,
  }),
  z.strictObject({
    disposition: revise,
    characterRef: ref,
    claimRef: ref,
    stance: stance.optional(),
    supportingQuote,
  }),
  z.strictObject({ disposition: keepOrRetract, characterRef: ref, claimRef: ref }),
])

const awarenessKey = { characterRef: ref, eventRef: ref }
const isAware = z.enum(EVENT_AWARENESS)

/**
 * A revision may leave awareness out and so change the quote alone.
 */
const awareness = z.discriminatedUnion('disposition', [
  z.strictObject({ disposition: create, ...awarenessKey, awareness: isAware, supportingQuote }),
  z.strictObject({ disposition: revise, ...awarenessKey, awareness: isAware.optional(), supportingQuote }),
  z.strictObject({ disposition: keepOrRetract, ...awarenessKey }),
])

/**
 * The minimum is checked before the fraction is cut off: 3.7 becomes 3, but 0.9 fails rather than
 * becoming 0.
 */
const promise = z.strictObject({
  promiseRef: ref.optional(),
  tempRef: ref.optional(),
  description: text(MAX_PLOTLINE_PROMISE_CHARS),
  dueChapterOrder: z
    .number()
    .min(1)
    .transform((order) => Math.trunc(order))
    .nullish(),
})
const meaning = text(MAX_PLOTLINE_MEANING_CHARS)
/**
 * Null means different things here: it clears newCurrentState and lifecycleAction, leaves the two
 * promise lists as stored, and is rejected for eventRefs and eventTempRefs.
 */
const effect = {
  newCurrentState: optional(MAX_PLOTLINE_STATE_CHARS),
  lifecycleAction: z.union([z.enum(['resolve', 'reopen']), blank]).nullish(),
  eventRefs: refs.max(MAX_EFFECT_EVENT_REFS).optional(),
  eventTempRefs: refs.max(MAX_EFFECT_EVENT_REFS).optional(),
  opensPromises: wholeSet(z.array(promise).max(MAX_PROMISES_PER_EFFECT)),
  paysOffPromiseRefs: wholeSet(refs),
  supportingQuote,
}

const plotline = z.discriminatedUnion('disposition', [
  z.strictObject({ disposition: create, plotlineRef: ref, meaning, ...effect }),
  z.strictObject({ disposition: revise, plotlineRef: ref, meaning: meaning.optional(), ...effect }),
  z.strictObject({ disposition: keepOrRetract, plotlineRef: ref }),
])

/**
 * The keys must stay in step with the five lists of chapterStoryChangeset, as the section type is
 * taken from here.
 */
export const CHANGESET_ITEMS = { events: event, states: state, knowledge, awareness, plotlines: plotline }
export type ChangesetSection = keyof typeof CHANGESET_ITEMS
export const CHANGESET_SECTIONS = Object.keys(CHANGESET_ITEMS) as ChangesetSection[]

export type ChangesetItem<Section extends ChangesetSection> = z.output<(typeof CHANGESET_ITEMS)[Section]>

/**
 * The five lists must be present even when they are empty.
 */
export const chapterStoryChangeset = z.strictObject({
  events: z.array(event),
  states: z.array(state),
  knowledge: z.array(knowledge),
  awareness: z.array(awareness),
  plotlines: z.array(plotline),
  /** All assets that appear in the chapter. Absent or null leaves them as they are, an empty list removes them. */
  appearingAssetRefs: wholeSet(refs),
})
export type ChapterStoryChangeset = z.output<typeof chapterStoryChangeset>
