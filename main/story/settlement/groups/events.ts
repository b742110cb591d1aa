/*
 * Settles the events of a chapter, which are stored as assets of type event together with links to
 * the assets that take part in them or know of them. recordAfter builds the complete event and has
 * resolveLinks check a given list of links before anything is written. save then creates or
 * updates the asset and writes the links; retract undoes both in the opposite order. The id of a
 * new event is fixed before settling starts here, which lets other groups point to it. `called`
 * gives the awareness and plotline groups the same way of naming an event in their messages.
 */
import { ASSET_TYPE_LABELS, type AssetType } from '../../../../shared/story/index.ts'
import { createAsset, deleteAsset, updateAsset } from '../../assets/index.ts'
import { findProjectAsset } from '../../membership.ts'
import type { ChangesetItem } from '../changeset.ts'
import { type ChapterEvent, findEventPlace } from '../chapter-events.ts'
import { type EventLink, writeEventLinks } from '../event-links.ts'
import { refuseItem } from '../refusals.ts'
import { assetName, given, ofOtherChapter, type RecordGroup, type Settling } from './group.ts'

/** An event that is to be made has its id already, so that plotlines can speak of it. */
export type EventItem = ChangesetItem<'events'> & { eventRef: string }

export const eventGroup: RecordGroup<EventItem, ChapterEvent> = {
  section: 'events',
  // The key is the id of the event alone, so a chapter can have many events, but a changeset can
  // speak of each one only once. A new event has its id by now, so no tempRef needs translating.
  keyOf: ({ eventRef }) => [eventRef],
  keyOfItem: (_settling, { eventRef }) => [eventRef],
  // What a revision leaves out comes from `before`; a creation has none and must give name,
  // summary and links. Importance falls back twice: a stored 5 stays 5, a new event without one
  // gets 3. A given list of links replaces the old one as a whole, so a revision that adds a link
  // has to repeat the others.
  recordAfter: (settling, item, before, label) => ({
    eventRef: item.eventRef,
    name: item.name ?? before!.name,
    summary: item.summary ?? before!.summary,
    canonicalDetail: given(item.canonicalDetail, before?.canonicalDetail),
    storyTimeText: given(item.storyTimeText, before?.storyTimeText),
    storyTimeSort: given(item.storyTimeSort, before?.storyTimeSort),
    importance: item.importance ?? before?.importance ?? 3,
    links: item.links ? resolveLinks(settling, item.links, label) : before!.links,
  }),
  // `before` decides between the two ways of writing: it is undefined for a creation and the
  // stored event for a revision.
  save({ connection, projectId, chapter: { chapterId }, env }, event, before) {
    const { eventRef: id, name, importance, links } = event
    const detail = {
      occurredAtText: event.storyTimeText,
      occurredAtSort: event.storyTimeSort,
      summary: event.summary,
      canonicalDetail: event.canonicalDetail,
    }
    // The detail of a revision goes without sourceChapterId; the chapter of an event is handed
    // over only when it is created.
    if (before) updateAsset(connection, { id, name, importance, typedDetail: { type: 'event', detail } }, env)
    else {
      const typedDetail = { type: 'event', detail: { ...detail, sourceChapterId: chapterId } } as const
      // Passes on the id that the event got beforehand. With a fresh one, the links below and the
      // plotline effects that found this event through newEvents would point to nothing.
      createAsset(connection, { projectId, type: 'event', name, importance, typedDetail }, { id }, env)
    }
    // After both branches, so that the asset exists when its links are written. The list is
    // complete each time, not a difference from the old one.
    writeEventLinks(connection, projectId, { eventId: id, chapterId, links }, env)
  },
  retract({ connection, projectId, chapter: { chapterId }, env }, { eventRef }) {
    // An empty list takes the links away while the event is still there; then the asset itself
    // goes.
    writeEventLinks(connection, projectId, { eventId: eventRef, chapterId, links: [] }, env)
    deleteAsset(connection, eventRef, env)
  },
  labelOf: ({ nameOf }, { eventRef, name }) => nameOf('event', eventRef, name),
  words: {
    noun: ['事件', 'events'],
    code: 'event',
    retractHint: ['不再发生', 'it no longer happens'],
    twice(settling, [eventRef]) {
      const event = called(settling, eventRef!)
      return [
        `事件 ${event} 在本次 changeset 里出现了多次。每个旧事件只能有一个 keep/revise/retract。`,
        `The event ${event} stands in this changeset more than once. Each old event has one keep, revise or retract.`,
      ]
    },
    exists(settling, { eventRef }) {
      const event = called(settling, eventRef)
      return [`事件 ${event} 已经存在。`, `The event ${event} exists already.`]
    },
  },
  // Tells three cases apart, in an order that matters: the event is unknown, it is known but has
  // lost its chapter, or it belongs to another chapter. The second must come before the third,
  // which reads the order index of the place.
  missing(settling, [eventRef], label) {
    const { connection, projectId } = settling
    const event = called(settling, eventRef!)
    const known = findEventPlace(connection, projectId, eventRef!)
    if (!known)
      return refuseItem(
        settling,
        'unknown_event_ref',
        label,
        `事件 ${event} 在本作品中不存在（或已被撤回）。请用 find_story_events 确认后再表态；不要凭空引用 id。`,
        `The novel has no event ${event}, or no longer. Find it with find_story_events first; never make up a ref.`,
      )
    if (!known.place)
      return refuseItem(
        settling,
        'orphaned_event_owner_deleted',
        label,
        `事件 ${event} 所属的章节已被删除，它成了孤儿事件，任何章节都无法再修改或撤回它。请从本次表态中移除这条引用；若它在后文仍然重要，请在本章新建一条事件接替它（孤儿事件由作者在资料库清理）。`,
        `The chapter of the event ${event} is deleted, so no chapter can change or retract it. Leave it out. If it still matters, create a new event in this chapter in its place; the author clears away the old one in the asset library.`,
      )
    const [chinese, english] = ofOtherChapter(settling, known.place.orderIndex)
    return refuseItem(
      settling,
      'cross_chapter_event_ref',
      label,
      `事件 ${event} ${chinese}`,
      `The event ${event} ${english}`,
    )
  },
}

/**
 * Hands nameOf the stored name as well as the ref. assetName also finds deleted assets, so a
 * message can still name an event that is gone; for an id that no asset has, the name is empty.
 */
export const called = (settling: Settling, eventRef: string): string =>
  settling.nameOf('event', eventRef, assetName(settling, eventRef))

/**
 * One link as an item gives it. `links` is optional in a revision, hence NonNullable; the links of
 * a creation go through the same function.
 */
type GivenLink = NonNullable<Extract<EventItem, { disposition: 'revise' }>['links']>[number]

/**
 * Checks the links one by one and throws at the first that doesn't fit, so the caller gets either
 * the whole list or a refusal. The result carries the name of each asset, which the given links
 * lack.
 */
function resolveLinks(settling: Settling, links: readonly GivenLink[], label: string): EventLink[] {
  const { connection, projectId, nameOf } = settling
  // An empty list fails here too, since `some` finds nothing in it. To be rid of an event, an item
  // has to retract it, not empty its links.
  if (!links.some(({ role }) => role === 'involved'))
    throw refuseItem(
      settling,
      'event_link_required',
      label,
      'links 里至少要有一条 role="involved"；只有 aware（知情）不构成一次发生。',
      'links need at least one with role "involved": an event that somebody only knows of has not happened to anybody.',
    )
  const refuse = (chinese: string, english: string) =>
    refuseItem(settling, 'invalid_event_link', label, chinese, english)
  // Holds role and asset id together: a character may stand once as "involved" and once as
  // "aware", but not twice as either.
  const seen = new Set<string>()
  return links.map(({ assetId, role, description = null }) => {
    const asset = findProjectAsset(connection, projectId, assetId)
    // Worked out before the checks because each refusal below names the asset. The fallback finds
    // the name of a deleted asset, which findProjectAsset may not return.
    const name = nameOf('asset', assetId, asset?.name ?? assetName(settling, assetId))
    if (seen.has(role + assetId))
      throw refuse(
        `同一个资产不能重复出现在同一 role 的 links 中（${name}，${role}）。`,
        `${name} stands in links twice as "${role}". Once is enough.`,
      )
    seen.add(role + assetId)
    // Must precede the checks of the type, which need an asset.
    if (!asset)
      throw refuse(
        `links 里的资产不在本作品中或已删除（${name}）。先用 manage_assets 建档，再落账。`,
        `The novel has no asset ${name}, or no longer. Create it with manage_assets first.`,
      )
    if (asset.type === 'event')
      throw refuse(
        `links 只能指向人物/地点/道具/势力/规则，不能指向另一个事件（${name}）。事件之间的先后由章节顺序表达。`,
        `links lead to people, places, things, factions and rules, not to another event (${name}). Chapters say which event came first.`,
      )
    // Other assets can be involved in an event, but knowing of it is left to characters, as in the
    // awareness group.
    if (role === 'aware' && asset.type !== 'character')
      throw refuse(
        `role="aware"（知情）只能给人物，${name} 是${ASSET_TYPE_LABELS[asset.type as AssetType]}。`,
        `Only a character can have role "aware"; ${name} is of type ${asset.type}.`,
      )
    // A link without a description gets null, through the default above; the asset name is the
    // stored one.
    return { assetId, assetName: asset.name, role, description }
  })
}
