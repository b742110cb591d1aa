/*
 * Turns a changeset into a settlement of one chapter, in two steps. `resolveChapterStorySync`
 * judges the whole changeset against the chapter's snapshot and yields a change for each record,
 * or throws; `applyChapterStorySync` writes those changes, the mentions, the author's corrections
 * and the time of settlement in one transaction. Both must be given the same snapshot, and nothing
 * may be written between them, as applying does not judge again. The order of the writes matters:
 * new and changed events go first, retracted ones last.
 */
import { markChapterSynced } from '../../novel/index.ts'
import {
  type Connection,
  type Env,
  type NarrativeLanguage,
  runInTransaction,
  systemEnv,
} from '../../runtime/index.ts'
import { reconcileChapterAssetMentions, resolveMentionableAssets } from '../mentions/index.ts'
import { readPlotlinePromise } from '../plotlines/index.ts'
import type { ChangesetSection, ChapterStoryChangeset } from './changeset.ts'
import type { ChapterEvent } from './chapter-events.ts'
import { type Correction, recordKey, writeCorrections } from './corrections.ts'
import { listDanglingRecordReferences, listEventDependentsByChapter } from './dangling.ts'
import { awarenessGroup } from './groups/awareness.ts'
import { eventGroup, type EventItem } from './groups/events.ts'
import {
  type RecordChange,
  type RecordGroup,
  resolveGroup,
  type Settling,
  writeGroup,
} from './groups/group.ts'
import { knowledgeGroup } from './groups/knowledge.ts'
import { droppedPromises, plotlineGroup } from './groups/plotlines.ts'
import { stateGroup } from './groups/states.ts'
import type {
  ChapterAwareness,
  ChapterKnowledge,
  ChapterPlotlineEffect,
  ChapterState,
  ChapterStory,
} from './preparation.ts'
import { type NameOf, refuseItem, syncRefusal, tell } from './refusals.ts'

/** What a settlement does to each record of its chapter. */
export interface ChapterSettlement {
  events: RecordChange<ChapterEvent>[]
  states: RecordChange<ChapterState>[]
  knowledge: RecordChange<ChapterKnowledge>[]
  awareness: RecordChange<ChapterAwareness>[]
  plotlines: RecordChange<ChapterPlotlineEffect>[]
  /** All that appear in the chapter; undefined leaves them as they are. */
  appearing: { id: string; name: string }[] | undefined
  /**
   * Refs that could not be resolved to an asset. They don't stop the settlement, but end up in the
   * receipt and in a warning.
   */
  unknownAppearing: string[]
  /** Claims that the novel had already, in other words. */
  reusedClaims: { requestedText: string; claimText: string }[]
  /** It takes back something, or touches what the author has set right: nobody but the author decides on that. */
  needsAuthor: boolean
}

/**
 * Handed to both steps. The changes are worked out from this snapshot, and applying reads it again
 * for corrections and for promises paid until now.
 */
interface Settled {
  projectId: string
  chapter: ChapterStory
  /** Of refusals; Chinese when nobody says. */
  language?: NarrativeLanguage
}

/**
 * What becomes of the chapter when a changeset is carried out, or why it can't be. Writes nothing. Everything is judged
 * here, so that nobody is asked for a settlement that would then fail.
 */
export function resolveChapterStorySync(
  connection: Connection,
  { projectId, chapter, language = 'zh-CN' }: Settled,
  changeset: ChapterStoryChangeset,
  nameOf: NameOf,
  env: Env = systemEnv,
): ChapterSettlement {
  // Both 0 and null lead here: a blank text, and one that has not arrived yet.
  if (!chapter.bodyChars) requireRetractions({ language, chapter }, changeset)
  // Ids are given before any group is resolved, so that other items of the changeset can refer to
  // an event that does not exist yet by its `tempRef`.
  const { events, newEvents } = withIds(language, changeset.events, env)
  // Gathered before the groups are resolved, since each of them may need to know which events are
  // about to go. `flatMap` with an empty list drops the events that stay.
  const retractedEvents = new Set(
    events.flatMap(({ disposition, eventRef }) => (disposition === 'retract' ? eventRef : [])),
  )
  const settling: Settling = {
    connection,
    projectId,
    chapter,
    language,
    nameOf,
    newEvents,
    retractedEvents,
    env,
  }
  const { appearingAssetRefs: appearing } = changeset
  // A missing list is looked up as an empty one, but the two mean different things below.
  // `appearing && known` keeps undefined, which leaves the mentions alone, while an empty list is
  // truthy and is reconciled as "nobody appears".
  const { known, unknownIds } = resolveMentionableAssets(connection, projectId, appearing ?? [])
  const changes = {
    events: resolveGroup(settling, eventGroup, chapter.events, events),
    states: resolveGroup(settling, stateGroup, chapter.states, changeset.states),
    knowledge: resolveGroup(settling, knowledgeGroup, chapter.knowledge, changeset.knowledge),
    awareness: resolveGroup(settling, awarenessGroup, chapter.awareness, changeset.awareness),
    plotlines: resolveGroup(settling, plotlineGroup, chapter.plotlines, changeset.plotlines).map((change) =>
      withoutEvents(change, retractedEvents),
    ),
  }
  return {
    ...changes,
    appearing: appearing && known,
    unknownAppearing: unknownIds,
    reusedClaims: changes.knowledge.flatMap((change, index) => {
      // Item and change are paired by index, so `resolveGroup` has to return one change per item
      // in the order given. If a new claim "She is ill" is resolved to an existing "She has fallen
      // ill", the pair is reported; with equal texts nothing is.
      const item = changeset.knowledge[index]
      const requestedText = item?.disposition === 'create' ? item.newClaim : undefined
      const claimText = change.disposition === 'create' ? change.after.claimText : undefined
      return requestedText && claimText && claimText !== requestedText ? [{ requestedText, claimText }] : []
    }),
    needsAuthor: needsAuthor(chapter, changes),
  }
}

/** An effect that is kept lets go of the events that are retracted beside it. */
function withoutEvents(
  change: RecordChange<ChapterPlotlineEffect>,
  retracted: ReadonlySet<string>,
): RecordChange<ChapterPlotlineEffect> {
  // Only a kept effect is adjusted here. The other dispositions pass through as the plotline group
  // resolved them.
  if (change.disposition !== 'keep') return change
  const { before } = change
  // With events e1 and e2 on the effect and e2 retracted, the change becomes a revision that cites
  // e1 alone. All else is copied from `before`, the author's mark included.
  const eventRefs = before.eventRefs.filter((eventRef) => !retracted.has(eventRef))
  // Nothing was let go, so it stays a keep; otherwise it would be counted as a revision and could
  // call for the author.
  if (eventRefs.length === before.eventRefs.length) return change
  return { disposition: 'revise', before, after: { ...before, eventRefs } }
}

/** Of a chapter without text nothing can be told any longer. */
function requireRetractions(
  { language, chapter: { orderIndex } }: Pick<Settling, 'language' | 'chapter'>,
  { appearingAssetRefs = [], ...lists }: ChapterStoryChangeset,
): void {
  // `appearingAssetRefs` was split off in the parameters because it holds plain refs. What remains
  // are lists of items that each have a disposition.
  const items = Object.values(lists).flat()
  if (appearingAssetRefs.length || items.some(({ disposition }) => disposition !== 'retract'))
    throw syncRefusal(
      'chapter_body_required',
      tell(
        { language },
        `第 ${orderIndex} 章没有正文：只能撤回（retract）它的旧记录，不能保留、修正或新增。`,
        `Chapter ${orderIndex} has no text: its old records can only be retracted, not kept, revised or added to.`,
      ),
    )
}

/**
 * Gives every created event its final id and maps each `tempRef` to it. Items that keep, revise or
 * retract already name an event and pass unchanged.
 */
function withIds(language: NarrativeLanguage, items: ChapterStoryChangeset['events'], env: Env) {
  const newEvents = new Map<string, string>()
  const events = items.map((item, index): EventItem => {
    if (item.disposition !== 'create') return item
    const eventRef = env.uuid()
    const { tempRef } = item
    // Checked before the map is written, since a second entry would silently take over references
    // meant for the first. Events without a `tempRef` can't collide, and get an id all the same.
    if (tempRef && newEvents.has(tempRef))
      throw refuseItem(
        { language },
        'duplicate_event_temp_ref',
        `events[${index}]`,
        `tempRef=${tempRef} 在本次 changeset 里被声明了两次。一个 tempRef 只能指一个新建事件；给第二个换一个名字。`,
        `This changeset has two new events with the tempRef ${tempRef}. Give the second one another name.`,
      )
    if (tempRef) newEvents.set(tempRef, eventRef)
    return { ...item, eventRef }
  })
  return { events, newEvents }
}

type Changes = Pick<ChapterSettlement, ChangesetSection>

/**
 * Making a key needs only the section and `keyOf`, so the group's item type is left out as
 * `never`. A plain object with these two will do as well, as for events in `createdKeys`.
 */
type Keyed<Fields> = Pick<RecordGroup<never, Fields>, 'section' | 'keyOf'>

/** What a settlement makes, as `RemovedRecord` knows it. */
function createdKeys({ events, states, knowledge, awareness, plotlines }: Changes): ReadonlySet<string> {
  const keys = <Fields>(group: Keyed<Fields>, changes: readonly RecordChange<Fields>[]) =>
    changes.flatMap((change) =>
      change.disposition === 'create' ? recordKey(group.section, group.keyOf(change.after)) : [],
    )
  // Events go by name here, not by `eventGroup`. A new event has a fresh id that no removed record
  // could match, so only its name can show that it was made again.
  return new Set([
    ...keys({ section: 'events', keyOf: ({ name }) => [name] }, events),
    ...keys(stateGroup, states),
    ...keys(knowledgeGroup, knowledge),
    ...keys(awarenessGroup, awareness),
    ...keys(plotlineGroup, plotlines),
  ])
}

/**
 * True for any retraction, for a revision of a record the author changed, for a revised effect
 * that drops promises, and for creating again what the author removed. Keeping records and
 * creating new ones needs nobody.
 */
function needsAuthor({ removedByAuthor }: ChapterStory, changes: Changes): boolean {
  // The mark is tested by presence, which works because `readChapterStory` leaves the property out
  // of unmarked records.
  const isDelicate = (change: RecordChange<object>) =>
    change.disposition === 'retract' ||
    (change.disposition === 'revise' && 'changedByAuthor' in change.before)
  const created = createdKeys(changes)
  return (
    Object.values(changes).some((list: readonly RecordChange<object>[]) => list.some(isDelicate)) ||
    changes.plotlines.some(
      (change) => change.disposition === 'revise' && droppedPromises(change.before, change.after).length > 0,
    ) ||
    removedByAuthor.some(({ section, key }) => created.has(recordKey(section, key)))
  )
}

/** What the author has set right, and the settlement leaves as it is. */
function untouchedCorrections({ removedByAuthor }: ChapterStory, changes: Changes): Correction[] {
  // Kept and revised records can still carry the author's mark; created and retracted ones give
  // nothing.
  const kept = <Fields>(group: Keyed<Fields>, list: readonly RecordChange<Fields>[]) =>
    list.flatMap((change): Correction[] => {
      const { disposition } = change
      // For a revision the new side decides. An effect that merely let go of a retracted event
      // still carries the mark and stays a correction; a revision whose `after` lacks it ends the
      // correction.
      const left =
        disposition === 'keep' ? change.before : disposition === 'revise' ? change.after : undefined
      return left?.changedByAuthor ? [{ section: group.section, key: group.keyOf(left), removed: null }] : []
    })
  // A removal ends once the settlement creates the same record again. The others are passed on
  // with their wording, so they outlast the renewed settlement time.
  const created = createdKeys(changes)
  return [
    ...kept(eventGroup, changes.events),
    ...kept(stateGroup, changes.states),
    ...kept(knowledgeGroup, changes.knowledge),
    ...kept(awarenessGroup, changes.awareness),
    ...kept(plotlineGroup, changes.plotlines),
    ...removedByAuthor
      .filter(({ section, key }) => !created.has(recordKey(section, key)))
      .map(({ section, key, was }) => ({ section, key, removed: was })),
  ]
}

/** Something that went otherwise than the changeset may have meant. */
export type SettlementWarning =
  | { kind: 'retracted_event_dependents'; name: string; chapters: { orderIndex: number; records: number }[] }
  | { kind: 'reused_claim'; requestedText: string; claimText: string }
  | { kind: 'reopened_promise'; description: string }
  | { kind: 'dangling_reference'; count: number }
  | { kind: 'unknown_appearing_asset'; ids: string[] }

interface SettlementReceipt {
  chapterId: string
  chapterOrderIndex: number
  chapterTitle: string
  syncedAt: number
  changes: Record<ChangesetSection, { created: number; revised: number; kept: number; retracted: number }>
  mentions: { declared: number; unlinked: number; unknownRefs: string[] }
  warnings: SettlementWarning[]
}

/** Carries out what was resolved in the same transaction: all of it, or nothing. */
export function applyChapterStorySync(
  connection: Connection,
  { projectId, chapter, language = 'zh-CN' }: Settled,
  settlement: ChapterSettlement,
  env: Env = systemEnv,
): SettlementReceipt {
  // A throw at any step undoes all the writes before it, the settlement time included.
  return runInTransaction(connection, () => {
    const { chapterId, orderIndex, title } = chapter
    // Temporary refs and retractions were already worked into the changes while resolving, so both
    // collections start empty. Names are given plain, without a handle.
    const settling: Settling = {
      connection,
      projectId,
      chapter,
      language,
      nameOf: (_kind, _id, name) => name,
      newEvents: new Map(),
      retractedEvents: new Set(),
      env,
    }
    const { events, states, knowledge, awareness, plotlines, appearing, unknownAppearing } = settlement
    // Has to run before the writes: retracting an event takes along what is told of it, and there
    // would be no dependents left to report.
    const dependents = warnOfDependents(settling, events)
    const isGone = ({ disposition }: (typeof events)[number]) => disposition === 'retract'
    // Created and revised events are written ahead of the other groups, whose records may refer to
    // them.
    writeGroup(
      settling,
      eventGroup,
      events.filter((event) => !isGone(event)),
    )
    writeGroup(settling, stateGroup, states)
    writeGroup(settling, knowledgeGroup, knowledge)
    writeGroup(settling, awarenessGroup, awareness)
    writeGroup(settling, plotlineGroup, plotlines)
    // Last: an event takes along what is told of it, which the changeset answers for as well.
    writeGroup(settling, eventGroup, events.filter(isGone))
    // An undefined list skips the reconciling altogether and reports zeros; an empty one still
    // goes through it.
    const { declared, unlinked } = appearing
      ? reconcileChapterAssetMentions(
          connection,
          { projectId, chapterId, assetIds: appearing.map(({ id }) => id) },
          env,
        )
      : { declared: 0, unlinked: 0 }
    // Uses the snapshot's marks, not the records just written. Without this step the new
    // settlement time would make the author's earlier changes look like a settlement's own.
    writeCorrections(connection, chapterId, untouchedCorrections(chapter, settlement))
    const { syncedAt } = markChapterSynced(connection, projectId, chapterId, env)
    // Counted after all writes, so references that this settlement has cleared up are no longer
    // included.
    const dangling = listDanglingRecordReferences(connection, projectId, chapterId).length
    // The reopened promises are also found only now: those the snapshot says the chapter paid are
    // read again, and the ones without a paying effect are reported.
    return {
      chapterId,
      chapterOrderIndex: orderIndex,
      chapterTitle: title,
      syncedAt,
      changes: {
        events: count(events),
        states: count(states),
        knowledge: count(knowledge),
        awareness: count(awareness),
        plotlines: count(plotlines),
      },
      mentions: { declared, unlinked, unknownRefs: unknownAppearing },
      warnings: [
        ...dependents,
        ...settlement.reusedClaims.map((claim) => ({ kind: 'reused_claim', ...claim }) as const),
        ...warnOfReopenedPromises(settling),
        ...(dangling ? [{ kind: 'dangling_reference', count: dangling } as const] : []),
        ...(unknownAppearing.length
          ? [{ kind: 'unknown_appearing_asset', ids: unknownAppearing } as const]
          : []),
      ],
    }
  })
}

/** What other chapters tell of events that are taken back. */
const warnOfDependents = (
  { connection, projectId, chapter: { chapterId } }: Settling,
  events: ChapterSettlement['events'],
): SettlementWarning[] =>
  events.flatMap((change) => {
    if (change.disposition !== 'retract') return []
    const { eventRef, name } = change.before
    // The chapter's own id is passed along because its records of the event are answered for by
    // the changeset; the warning is about other chapters.
    const chapters = listEventDependentsByChapter(connection, projectId, eventRef, chapterId)
    return chapters.length ? [{ kind: 'retracted_event_dependents', name, chapters }] : []
  })

/** Promises that the chapter paid off until now. */
const warnOfReopenedPromises = ({ connection, projectId, chapter }: Settling): SettlementWarning[] =>
  chapter.plotlines
    .flatMap(({ paysOffPromiseRefs }) => paysOffPromiseRefs)
    .flatMap((id) => readPlotlinePromise(connection, projectId, id) ?? [])
    .filter(({ paidOffEffectId }) => paidOffEffectId === null)
    .map(({ description }) => ({ kind: 'reopened_promise', description }))

/**
 * Counts the changes as resolved, not as requested: a keep that `withoutEvents` turned into a
 * revision counts as revised. One create and two keeps give created 1, revised 0, kept 2,
 * retracted 0.
 */
function count(changes: readonly RecordChange<unknown>[]) {
  const of = (disposition: string) => changes.filter((change) => change.disposition === disposition).length
  return { created: of('create'), revised: of('revise'), kept: of('keep'), retracted: of('retract') }
}
