/*
 * Settles which characters learn of or forget an event of an earlier chapter in the chapter at
 * hand, with one record for each pair of character and event. resolveGroup asks keyOfItem for the
 * pair and, for a creation or revision, recordAfter for the whole record; both throw a refusal
 * when the item doesn't fit. Writing comes afterwards, when writeGroup calls save or retract,
 * which go through the ledger. Awareness of events of the chapter itself belongs to the links of
 * those events, so such items are turned away: new events by their tempRef in keyOfItem, stored
 * ones by their place in recordAfter.
 */
import { comparePlaces } from '../../../novel/index.ts'
import { statement } from '../../../runtime/index.ts'
import { awarenessChangeId } from '../../facts/index.ts'
import { recordEventAwareness, retractEventAwareness } from '../../ledger/index.ts'
import type { ChangesetItem } from '../changeset.ts'
import { findEventPlace } from '../chapter-events.ts'
import { type ChapterAwareness, placeOfStory } from '../preparation.ts'
import { refuseItem } from '../refusals.ts'
import { called } from './events.ts'
import { assetName, given, ofOtherChapter, type RecordGroup } from './group.ts'
import { requireCharacter } from './knowledge.ts'

/** Who learns or forgets in this chapter what an earlier one tells. */
export const awarenessGroup: RecordGroup<ChangesetItem<'awareness'>, ChapterAwareness> = {
  section: 'awareness',
  // Character first, then event: keyOfItem, twice and missing rely on the same order. Keys are
  // compared as JSON text, so a swapped pair would match no stored record.
  keyOf: ({ characterRef, eventRef }) => [characterRef, eventRef],
  // Runs before anything else for an item of whatever disposition. newEvents is keyed by tempRef,
  // so a hit means that the item names an event by its temporary name, and the refusal can say
  // where the awareness belongs instead of calling the event unknown.
  keyOfItem(settling, { characterRef, eventRef }, label) {
    if (settling.newEvents.has(eventRef))
      throw refuseItem(
        settling,
        'awareness_belongs_to_event_links',
        label,
        `tempRef=${eventRef} 是本次 changeset 新建的事件，它当场的知情人写在该事件的 links 里（role="aware"），不写进 awareness。awareness 只记录别章事件在本章被得知或遗忘。`,
        `tempRef ${eventRef} is an event that this changeset creates. Who knows of it on the spot stands in its links, with role "aware"; awareness is for events of other chapters that somebody learns of or forgets in this one.`,
      )
    return [characterRef, eventRef]
  },
  recordAfter(settling, item, before, label) {
    const { connection, projectId, chapter } = settling
    const { eventRef } = item
    const character = requireCharacter(settling, item.characterRef, 'unknown_knowledge_character_ref', label)
    // An event can be found and still have no place, when its chapter is gone. Both cases are
    // refused alike here, while the events group tells them apart.
    const event = findEventPlace(connection, projectId, eventRef)
    if (!event?.place)
      throw refuseItem(
        settling,
        'unknown_awareness_event_ref',
        label,
        `事件 ${called(settling, eventRef)} 在本作品中不存在或已撤回。用 find_story_events 确认 id。`,
        `The novel has no event ${called(settling, eventRef)}, or no longer. Take its ref from find_story_events.`,
      )
    // Needs its own check: the comparison below refuses only events of later places, so one of
    // this same chapter would get past it.
    if (event.place.id === chapter.chapterId)
      throw refuseItem(
        settling,
        'awareness_belongs_to_event_links',
        label,
        `「${event.name}」就发生在本章，本章的知情人请写在该事件的 links 里（role="aware"），不要在 awareness 里重复一遍。awareness 只用于后续章节才得知或遗忘旧事件。`,
        `"${event.name}" happens in this very chapter. Who knows of it here stands in its links, with role "aware"; awareness is for those who learn of it or forget it in a later chapter.`,
      )
    // With chapter 5 being settled, an event of chapter 7 is refused and one of chapter 3 goes
    // through.
    if (comparePlaces(event.place, placeOfStory(chapter)) > 0)
      throw refuseItem(
        settling,
        'awareness_before_event',
        label,
        `「${event.name}」发生在第 ${event.place.orderIndex} 章，第 ${chapter.orderIndex} 章的人物不可能已经知道它。`,
        `"${event.name}" happens in chapter ${event.place.orderIndex}: nobody in chapter ${chapter.orderIndex} can know of it.`,
      )
    // A creation has no `before`, so it must bring `awareness` itself; a revision may leave it
    // out. The names are part of the record and count when resolveGroup compares it with the old
    // one to see whether a revision changes anything.
    return {
      characterRef: character.id,
      characterName: character.name,
      eventRef,
      eventName: event.name,
      awareness: item.awareness ?? before!.awareness,
      supportingQuote: given(item.supportingQuote, before?.supportingQuote),
    }
  },
  // Creation and revision take the same path, as `before` isn't looked at. Character, event and
  // chapter together say which record is meant; the two names stay behind in `change`.
  save({ connection, projectId, chapter: { chapterId }, env }, { characterRef, eventRef, ...change }) {
    const { awareness, supportingQuote } = change
    const about = { characterAssetId: characterRef, eventAssetId: eventRef, sourceChapterId: chapterId }
    recordEventAwareness(connection, projectId, { ...about, awareness, supportingQuote }, env)
  },
  retract({ connection, projectId, chapter: { chapterId }, env }, { characterRef, eventRef }) {
    // The record carries no id of its own, so it is worked out from the chapter and the pair.
    const id = awarenessChangeId(connection, projectId, chapterId, characterRef, eventRef)
    retractEventAwareness(connection, projectId, id, env)
  },
  labelOf: ({ nameOf }, { characterRef, characterName, eventRef, eventName }) =>
    `${nameOf('asset', characterRef, characterName)}·${nameOf('event', eventRef, eventName)}`,
  words: {
    noun: ['知情记录', 'records of who knows of an event'],
    code: 'awareness',
    retractHint: ['本章其实没有发生这次知情变化', 'nobody learned or forgot it in this chapter'],
    // The names come from the assets table, where events are stored too, because resolveGroup has
    // only the key at this point and no record.
    twice(settling, [characterRef, eventRef]) {
      const [who, event] = [assetName(settling, characterRef!), assetName(settling, eventRef!)]
      return [
        `${who} 对「${event}」的知情在本次 changeset 里出现了多次。一章对同一个 (人物, 事件) 只能有一条表态。`,
        `Whether ${who} knows of "${event}" stands in this changeset more than once. Say it once.`,
      ]
    },
    exists: (_settling, { characterName, eventName }) => [
      `本章已经记过 ${characterName} 对「${eventName}」的知情。要改它请用 disposition="revise"。`,
      `The chapter has a record of whether ${characterName} knows of "${eventName}". Change it with disposition "revise".`,
    ],
  },
  // Reached when a keep, revise or retract finds no record in this chapter. The query takes the
  // latest chapter that has one: with records in chapters 3 and 8, the message names 8. The inner
  // join leaves out records whose chapter is deleted, so a pair with nothing else counts as
  // unknown.
  missing(settling, [characterRef, eventRef], label) {
    const elsewhere = statement(
      settling.connection,
      `SELECT chapters.order_index AS orderIndex FROM visible_event_awareness_changes changes
       JOIN chapters ON chapters.id = changes.source_chapter_id AND chapters.deleted_at IS NULL
       WHERE changes.project_id = ? AND changes.character_asset_id = ? AND changes.event_asset_id = ?
         AND changes.deleted_at IS NULL
       ORDER BY chapters.order_index DESC LIMIT 1`,
    ).get(settling.projectId, characterRef, eventRef) as { orderIndex: number } | undefined
    if (!elsewhere)
      return refuseItem(
        settling,
        'unknown_awareness_record',
        label,
        '本作品没有记录过这个人物对该事件的知情变化。要新增请用 disposition="create"。',
        'The novel has no record of this character learning of this event. For a new one use disposition "create".',
      )
    const [chinese, english] = ofOtherChapter(settling, elsewhere.orderIndex)
    return refuseItem(
      settling,
      'cross_chapter_awareness_record',
      label,
      `这条知情记录${chinese}`,
      `This record ${english}`,
    )
  },
}
