/*
 * Reads what the ledger holds of one chapter and shapes it into a plain snapshot that a settlement
 * is later judged against. The chapter row comes first, because the time of its last settlement
 * decides which records count as changed by the author. One marking function, built from that time
 * and the stored corrections, then passes over events, states, knowledge, awareness and plotline
 * effects alike. Suggestions gathered from outside the chapter's own records are a second,
 * separate step that needs the finished snapshot. The statements here only read.
 */
import type { ClaimStance, EventAwareness, LedgerAction } from '../../../shared/story/index.ts'
import { type ChapterPlace, hashChapterContent, placeColumns } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import {
  listChapterAwarenessRecords,
  listChapterClaimStances,
  listChapterStateDeltaRows,
  readProjectFacetVocabulary,
  readVisibleClaimsAtOrder,
} from '../ledger/index.ts'
import {
  listChapterPlotlineEffects,
  listOpenPromisesAtAnchor,
  listPlotlines,
  listPromisesOpenedBy,
  listPromisesPaidBy,
  readEffectEvents,
} from '../plotlines/index.ts'
import type { ChangesetSection } from './changeset.ts'
import { type ChapterEvent, listChapterEvents } from './chapter-events.ts'
import { readCorrections, recordKey } from './corrections.ts'
import { type DanglingRecordReference, listDanglingRecordReferences } from './dangling.ts'
import { syncRefusal } from './refusals.ts'
import { listRecordsRemovedSince, type RemovedRecord } from './removed-records.ts'

/**
 * Known by asset and facet together, so one asset can have a record for each of several facets.
 */
export interface ChapterState {
  assetRef: string
  assetName: string
  facet: string
  action: LedgerAction
  value: string | null
  supportingQuote: string | null
}

/**
 * Known by character and claim together; the stance is what the record says, not part of what
 * identifies it.
 */
export interface ChapterKnowledge {
  characterRef: string
  characterName: string
  claimRef: string
  claimText: string
  stance: ClaimStance
  supportingQuote: string | null
}

/** Who learned or forgot what another chapter tells. Who saw an event of this one is among its links. */
export interface ChapterAwareness {
  characterRef: string
  characterName: string
  eventRef: string
  eventName: string
  awareness: EventAwareness
  supportingQuote: string | null
}

/**
 * `paid` is worked out by `findPayment` on reading. It turns false again when the paying effect,
 * or the chapter that holds it, is deleted.
 */
export interface ChapterPromise {
  /** Null until it is made. */
  promiseRef: string | null
  description: string
  dueChapterOrder: number | null
  paid: boolean
}

/**
 * Known by its plotline alone. `eventRefs` lists just the events that could still be read, so it
 * may be shorter than what is stored; `citesMissingEvents` tells when it is.
 */
export interface ChapterPlotlineEffect {
  plotlineRef: string
  plotlineName: string
  meaning: string
  newCurrentState: string | null
  lifecycleAction: 'resolve' | 'reopen' | null
  opensPromises: ChapterPromise[]
  paysOffPromiseRefs: string[]
  eventRefs: string[]
  /** It names events that were deleted; any revision lets go of them. */
  citesMissingEvents?: true
  supportingQuote: string | null
}

/** A record that somebody has changed since a settlement wrote it: the author, as a rule. */
export type Told<Fields> = Fields & { changedByAuthor?: true }

/** What the ledger holds of a chapter. A settlement answers every record of the first five lists. */
export interface ChapterStory {
  chapterId: string
  orderIndex: number
  createdAt: number
  title: string
  bodyHash: string
  /** 0 also for a text of blanks; null while the text is on its way from another computer. */
  bodyChars: number | null
  events: Told<ChapterEvent>[]
  states: Told<ChapterState>[]
  knowledge: Told<ChapterKnowledge>[]
  awareness: Told<ChapterAwareness>[]
  plotlines: Told<ChapterPlotlineEffect>[]
  appearingAssets: { assetRef: string; assetName: string }[]
  /** What the author has taken back, and no settlement has made again. */
  removedByAuthor: RemovedRecord[]
}

/**
 * Rebuilds the place from the snapshot, so that queries by chapter order need no second look at
 * the chapter row.
 */
export const placeOfStory = ({ chapterId: id, orderIndex, createdAt }: ChapterStory): ChapterPlace => ({
  id,
  orderIndex,
  createdAt,
})

/** With what a settlement of the chapter may speak of, and should clear up. */
export interface ChapterStoryPreparation extends ChapterStory {
  openPromises: {
    promiseRef: string
    plotlineRef: string
    plotlineName: string
    description: string
    plantedChapterOrder: number
    dueChapterOrder: number | null
    /** A later chapter pays it, so this one can't. */
    paidByChapterOrder?: number
  }[]
  /**
   * Read at the chapter's own place in the order, as the facet vocabulary below is.
   */
  visibleClaims: { claimRef: string; claimText: string }[]
  facetVocabulary: { facet: string; usageCount: number }[]
  danglingReferences: DanglingRecordReference[]
}

/**
 * `settledAt` is null for a chapter without a settlement time. `readChapterStory` then treats
 * every time of change as later than the last settlement, and asks for no removals since.
 */
interface ChapterRow extends ChapterPlace {
  title: string | null
  plainText: string | null
  settledAt: number | null
}

/**
 * The chapter's own story is read first, so a missing chapter is refused before the slower
 * gathering begins. A caller that needs no suggestions can use `readChapterStory` alone.
 */
export const prepareChapterStorySync = (
  connection: Connection,
  projectId: string,
  chapterId: string,
): ChapterStoryPreparation =>
  withSuggestions(connection, projectId, readChapterStory(connection, projectId, chapterId))

/** These are gathered from the whole novel, which takes longer than reading the chapter's own records. */
export const withSuggestions = (
  connection: Connection,
  projectId: string,
  chapter: ChapterStory,
): ChapterStoryPreparation => ({
  ...chapter,
  openPromises: readOpenPromises(connection, projectId, chapter),
  visibleClaims: readVisibleClaimsAtOrder(connection, projectId, placeOfStory(chapter)),
  facetVocabulary: readProjectFacetVocabulary(connection, projectId, undefined, placeOfStory(chapter)),
  danglingReferences: listDanglingRecordReferences(connection, projectId, chapter.chapterId),
})

/**
 * Throws when the chapter is missing; otherwise an absent record simply gives an empty list. Each
 * record goes through `marked` with the key under which corrections know it, so the key parts here
 * must match those of the section's group.
 */
export function readChapterStory(connection: Connection, projectId: string, chapterId: string): ChapterStory {
  // The project is part of the condition, so a chapter id from another project finds nothing, just
  // like a deleted chapter.
  const chapter = statement(
    connection,
    `SELECT ${placeColumns('chapters')}, title, plain_text AS plainText,
       continuity_synced_at AS settledAt
     FROM chapters WHERE id = ? AND project_id = ? AND deleted_at IS NULL`,
  ).get(chapterId, projectId) as ChapterRow | undefined
  if (!chapter) throw syncRefusal('chapter_not_found', `章节不存在或已删除：${chapterId}`)
  const { orderIndex, createdAt, plainText, settledAt } = chapter
  // Times alone can't carry the author's changes past a settlement, since each one renews the time
  // they are compared with. The corrections stored by the last settlement keep that knowledge.
  const corrections = readCorrections(connection, chapterId)
  // Two things mark a record: a change strictly later than the settlement, or a stored correction
  // with its key. With a settlement at 1000, a record updated at 1000 is left unmarked and one at
  // 1001 is marked. An unmarked record lacks the property altogether instead of holding false;
  // settling relies on this, as it tests with `in`.
  const marked: Mark = (updatedAt, section, key, fields) =>
    updatedAt > (settledAt ?? 0) || corrections.changed.has(recordKey(section, key))
      ? { ...fields, changedByAuthor: true }
      : fields
  // Trimming only decides whether the text is blank: three spaces give `bodyChars` 0, " ab " gives
  // 4, and a null text stays null. `removedByAuthor` joins removals remembered from earlier
  // settlements with those made since the last one. Without a settlement time there is no "since",
  // so just the remembered ones are listed.
  return {
    chapterId,
    orderIndex,
    createdAt,
    title: chapter.title ?? '',
    bodyHash: hashChapterContent(plainText),
    bodyChars: plainText?.trim() === '' ? 0 : (plainText?.length ?? null),
    events: listChapterEvents(connection, projectId, chapterId).map(({ updatedAt, ...event }) =>
      marked(updatedAt, 'events', [event.eventRef], event),
    ),
    states: readStates(connection, projectId, chapterId, marked),
    knowledge: listChapterClaimStances(connection, projectId, chapterId).map((row) =>
      marked(row.updatedAt, 'knowledge', [row.characterAssetId, row.claimId], {
        characterRef: row.characterAssetId,
        characterName: row.characterName,
        claimRef: row.claimId,
        claimText: row.claimText,
        stance: row.stance,
        supportingQuote: row.supportingQuote,
      }),
    ),
    awareness: listChapterAwarenessRecords(connection, projectId, chapterId).map((row) =>
      marked(row.updatedAt, 'awareness', [row.characterAssetId, row.eventAssetId], {
        characterRef: row.characterAssetId,
        characterName: row.characterName,
        eventRef: row.eventAssetId,
        eventName: row.eventName,
        awareness: row.awareness,
        supportingQuote: row.supportingQuote,
      }),
    ),
    plotlines: readEffects(connection, projectId, chapterId, marked),
    appearingAssets: statement(
      connection,
      `SELECT DISTINCT assets.id AS assetRef, assets.name AS assetName
       FROM asset_mentions mentions
       JOIN assets ON assets.id = mentions.asset_id AND assets.deleted_at IS NULL
       WHERE mentions.project_id = ? AND mentions.chapter_id = ? AND mentions.deleted_at IS NULL
         AND mentions.source = 'continuity_agent'
       ORDER BY assets.name, assets.id`,
    ).all(projectId, chapterId) as ChapterStory['appearingAssets'],
    removedByAuthor: [
      ...corrections.removed,
      ...(settledAt === null ? [] : listRecordsRemovedSince(connection, projectId, chapterId, settledAt)),
    ],
  }
}

/**
 * Generic over the fields, so that one function serves all five kinds of record and each keeps its
 * own type.
 */
type Mark = <Fields extends object>(
  updatedAt: number,
  section: ChangesetSection,
  key: readonly string[],
  fields: Fields,
) => Told<Fields>

function readStates(connection: Connection, projectId: string, chapterId: string, marked: Mark) {
  // Deleted assets are not filtered out, so a state whose asset is in the trash still shows its
  // name. Only a missing row gives an empty one. `pluck` makes `get` return the name itself
  // instead of a row.
  const nameOf = statement(connection, 'SELECT name FROM assets WHERE id = ?').pluck()
  return listChapterStateDeltaRows(connection, projectId, chapterId).map((row) =>
    marked(row.updatedAt, 'states', [row.assetId, row.facet], {
      assetRef: row.assetId,
      assetName: (nameOf.get(row.assetId) as string | undefined) ?? '',
      facet: row.facet,
      action: row.action,
      value: row.value,
      supportingQuote: row.supportingQuote,
    }),
  )
}

/**
 * Joins each effect with its plotline's name, its events and the promises it opens or pays. The
 * promises are found by the effect's own id, while the author's mark goes by the plotline.
 */
function readEffects(connection: Connection, projectId: string, chapterId: string, marked: Mark) {
  // Read once for all effects. A plotline that is not in this list gets an empty name, and its
  // effect is still returned.
  const names = new Map(listPlotlines(connection, projectId).map(({ id, name }) => [id, name]))
  // The result is sorted by plotline name and then by id, so two plotlines of the same name keep a
  // fixed order between readings.
  return listChapterPlotlineEffects(connection, projectId, chapterId)
    .map((effect): Told<ChapterPlotlineEffect> => {
      // Comparing lengths shows whether events are gone: if an effect cites three and two are
      // found, `eventRefs` holds the two and `citesMissingEvents` is set. When all are found,
      // spreading `false` adds no property.
      const events = readEffectEvents(connection, projectId, effect.eventRefs)
      return marked(effect.updatedAt, 'plotlines', [effect.plotlineId], {
        plotlineRef: effect.plotlineId,
        plotlineName: names.get(effect.plotlineId) ?? '',
        meaning: effect.meaning,
        newCurrentState: effect.newCurrentState,
        lifecycleAction: effect.lifecycleAction,
        opensPromises: listPromisesOpenedBy(connection, projectId, effect.id).map((promise) => ({
          promiseRef: promise.id,
          description: promise.description,
          dueChapterOrder: promise.dueChapterOrder,
          paid: findPayment(connection, promise.id) !== undefined,
        })),
        paysOffPromiseRefs: listPromisesPaidBy(connection, projectId, effect.id).map(({ id }) => id),
        eventRefs: events.map(({ eventRef }) => eventRef),
        ...(events.length < effect.eventRefs.length && { citesMissingEvents: true as const }),
        supportingQuote: effect.supportingQuote,
      })
    })
    .toSorted(
      (one, other) =>
        one.plotlineName.localeCompare(other.plotlineName) || (one.plotlineRef < other.plotlineRef ? -1 : 1),
    )
}

/** Those of earlier chapters, but for what this one pays off itself. */
function readOpenPromises(
  connection: Connection,
  projectId: string,
  chapter: ChapterStory,
): ChapterStoryPreparation['openPromises'] {
  // The chapter's own id goes along so that promises it pays itself are left out; those already
  // stand in its `paysOffPromiseRefs`.
  const options = { excludePaidByChapterId: chapter.chapterId }
  return listOpenPromisesAtAnchor(connection, projectId, placeOfStory(chapter), options).map((promise) => {
    // The promise is listed as open at this chapter, yet may have a payment elsewhere.
    // `findPayment` counts one only while both the paying effect and its chapter are undeleted.
    // Without a payment, `paidByChapterOrder` is absent.
    const payment = findPayment(connection, promise.promiseRef)
    return {
      promiseRef: promise.promiseRef,
      plotlineRef: promise.plotlineId,
      plotlineName: promise.plotlineName,
      description: promise.description,
      plantedChapterOrder: promise.plantedChapterOrder,
      dueChapterOrder: promise.dueChapterOrder,
      ...(payment && { paidByChapterOrder: payment.orderIndex }),
    }
  })
}

/** The chapter that pays a promise off. */
export const findPayment = (
  connection: Connection,
  promiseId: string,
): { chapterId: string; orderIndex: number } | undefined =>
  statement(
    connection,
    `SELECT chapters.id AS chapterId, chapters.order_index AS orderIndex
     FROM visible_plotline_promises promises
     JOIN visible_plotline_effects paying ON paying.id = promises.paid_off_effect_id AND paying.deleted_at IS NULL
     JOIN chapters ON chapters.id = paying.source_chapter_id AND chapters.deleted_at IS NULL
     WHERE promises.id = ?`,
  ).get(promiseId) as { chapterId: string; orderIndex: number } | undefined
