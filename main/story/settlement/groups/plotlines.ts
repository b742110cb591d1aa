/*
 * Settles what a chapter does to each plotline: the meaning, the new state, the promises it makes
 * or keeps, and the events through which it works. recordAfter builds the whole effect from the
 * item and the old record, and has resolvePromises, checkPayoff and resolveEvents refuse what
 * can't hold. save writes the effect first, since new promises need its id, then brings the
 * promises in line with the list and sets the payoffs last. The refs of new events come from
 * newEvents, and events that the same changeset retracts are left out or refused.
 */
import { MAX_EFFECT_EVENT_REFS } from '../../../../shared/story/index.ts'
import { type ChapterPlace, comparePlaces, placeColumns } from '../../../novel/index.ts'
import { statement } from '../../../runtime/index.ts'
import { plotlineEffectId } from '../../facts/index.ts'
import { distinctIds } from '../../given-text.ts'
import {
  findPlotline,
  openPlotlinePromise,
  readPlotlinePromise,
  recordPlotlineEffect,
  retractPlotlineEffect,
  retractPlotlinePromise,
  revisePlotlinePromise,
  setEffectPayoffs,
} from '../../plotlines/index.ts'
import type { ChangesetItem } from '../changeset.ts'
import { findEventPlace } from '../chapter-events.ts'
import { type ChapterPlotlineEffect, type ChapterPromise, findPayment, placeOfStory } from '../preparation.ts'
import { refuseItem } from '../refusals.ts'
import { called } from './events.ts'
import { given, type RecordGroup, type Settling } from './group.ts'

/**
 * The items that carry content. Those that keep or retract only name their plotline and don't
 * reach recordAfter.
 */
type EffectItem = Exclude<ChangesetItem<'plotlines'>, { disposition: 'keep' | 'retract' }>

/** What the chapter does to the threads of the story. */
export const plotlineGroup: RecordGroup<ChangesetItem<'plotlines'>, ChapterPlotlineEffect> = {
  section: 'plotlines',
  keyOf: ({ plotlineRef }) => [plotlineRef],
  // The plotline isn't checked yet; recordAfter and `missing` both do that through
  // requirePlotline.
  keyOfItem: (_settling, { plotlineRef }) => [plotlineRef],
  // Each list works as a whole: left out, the old one stays; given, it replaces the old one. An
  // empty opensPromises is therefore a real answer and drops all the promises that the effect
  // made, while an absent one drops none.
  recordAfter(settling, item, before, label) {
    const { id: plotlineRef, name: plotlineName } = requirePlotline(settling, item.plotlineRef, label)
    const opensPromises = item.opensPromises
      ? resolvePromises(settling, item.opensPromises, before?.opensPromises ?? [], label)
      : (before?.opensPromises ?? [])
    // A promise named twice is kept once, so repeats are dropped quietly here, unlike repeated
    // items.
    const paid = distinctIds(item.paysOffPromiseRefs ?? before?.paysOffPromiseRefs ?? [])
    // Only a list that the item gives is checked. Payoffs taken over from the old record are not
    // looked at again.
    if (item.paysOffPromiseRefs) {
      // Holds null for each promise that is new, as it has no ref before it is saved; a given id
      // can't match that.
      const own = opensPromises.map(({ promiseRef }) => promiseRef)
      for (const id of paid) checkPayoff(settling, { id, own, plotlineRef, plotlineName, label })
    }
    return {
      plotlineRef,
      plotlineName,
      meaning: item.meaning ?? before!.meaning,
      newCurrentState: given(item.newCurrentState, before?.newCurrentState),
      lifecycleAction: given(item.lifecycleAction, before?.lifecycleAction),
      opensPromises,
      paysOffPromiseRefs: paid,
      eventRefs: resolveEvents(settling, item, before, label),
      supportingQuote: given(item.supportingQuote, before?.supportingQuote),
    }
  },
  // `before` is needed to see which promises have changed or gone. It is undefined for a creation,
  // where all promises are new.
  save({ connection, projectId, chapter: { chapterId }, env }, effect, before) {
    // plotlineId and the two lists of promises are taken out, as they are written by calls of
    // their own; the rest, with meaning, state and events, goes into the effect.
    const { plotlineRef: plotlineId, opensPromises, paysOffPromiseRefs, ...told } = effect
    const { id } = recordPlotlineEffect(
      connection,
      projectId,
      { plotlineId, sourceChapterId: chapterId, ...told },
      env,
    )
    // A promise without a ref is opened under this effect. One with a ref is revised only if its
    // description or due chapter differs from the old record: a due chapter moved from 12 to 15 is
    // written, an unchanged promise is left alone.
    for (const { promiseRef, description, dueChapterOrder } of opensPromises) {
      const promise = { description, dueChapterOrder }
      if (!promiseRef)
        openPlotlinePromise(connection, projectId, { plotlineId, openedEffectId: id, ...promise }, env)
      else if (!before?.opensPromises.some((other) => isSamePromise(other, { promiseRef, ...promise })))
        revisePlotlinePromise(connection, projectId, promiseRef, promise, env)
    }
    // The dropped promises come from the stored record, where each has its ref; that is what the
    // `!` relies on.
    for (const { promiseRef } of droppedPromises(before, effect))
      retractPlotlinePromise(connection, projectId, promiseRef!, env)
    // Hands over the complete list, also when it is empty, so that payoffs no longer named don't
    // stay by mere omission.
    setEffectPayoffs(connection, projectId, id, paysOffPromiseRefs, env)
  },
  // One effect for each plotline and chapter makes the id computable from the two, so the record
  // needn't carry it.
  retract({ connection, projectId, chapter: { chapterId }, env }, { plotlineRef }) {
    const id = plotlineEffectId(connection, projectId, plotlineRef, chapterId)
    retractPlotlineEffect(connection, projectId, id, env)
  },
  labelOf: ({ nameOf }, { plotlineRef, plotlineName }) => nameOf('plotline', plotlineRef, plotlineName),
  words: {
    noun: ['情节线效果', 'effects on plotlines'],
    code: 'plotline',
    retractHint: ['本章其实对这条线没有意义', 'this chapter means nothing for the plotline'],
    twice({ connection }, [plotlineRef]) {
      const name = findPlotline(connection, plotlineRef!)?.name ?? ''
      return [
        `「${name}」在本次 changeset 里出现了多次。一章对一条线只说一句话——把几条意义合并成一条 meaning。`,
        `"${name}" stands in this changeset more than once. A chapter says one thing of a plotline: join them in one meaning.`,
      ]
    },
    exists: (_settling, { plotlineName }) => [
      `本章已经记过「${plotlineName}」的效果。要改它请用 disposition="revise"，不要 create 第二条。`,
      `The chapter has a record of what it does to "${plotlineName}". Change it with disposition "revise"; don't create a second one.`,
    ],
  },
  // Checks the plotline first, so that a wrong ref is reported as such and not as a missing
  // record.
  missing(settling, [plotlineRef], label) {
    const { connection, projectId, chapter } = settling
    const { name } = requirePlotline(settling, plotlineRef!, label)
    // max() gives one row even when nothing matches, with null in it, so the result is null and
    // not undefined. With effects in chapters 2 and 9 it gives 9, also while chapter 5 is being
    // settled; effects of deleted chapters don't count.
    const latest = statement(
      connection,
      `SELECT max(chapters.order_index) FROM visible_plotline_effects effects
       JOIN chapters ON chapters.id = effects.source_chapter_id AND chapters.deleted_at IS NULL
       WHERE effects.project_id = ? AND effects.plotline_id = ? AND effects.deleted_at IS NULL`,
    )
      .pluck()
      .get(projectId, plotlineRef) as number | null
    // Compares with null instead of testing for truth, so that an order index of 0 would still
    // count as a chapter.
    return latest === null
      ? refuseItem(
          settling,
          'unknown_plotline_record',
          label,
          `本作品还没有任何章节记录过「${name}」的效果。要新增请用 disposition="create"；不要 keep/revise/retract 一条不存在的记录。`,
          `No chapter has a record of "${name}" yet. For a new one use disposition "create"; keep, revise and retract need a record that exists.`,
        )
      : refuseItem(
          settling,
          'cross_chapter_plotline_record',
          label,
          `「${name}」在第 ${chapter.orderIndex} 章没有记录（最近一条在第 ${latest} 章）。一次同步只能改本章自己的记录；要改那条请同步那一章。要为本章新增请用 disposition="create"。`,
          `Chapter ${chapter.orderIndex} has no record of "${name}"; the latest is in chapter ${latest}. A settlement changes only the records of its own chapter: settle that one to change it, or use disposition "create" for this one.`,
        )
  },
}

/** What an effect promised before and promises no longer. */
export const droppedPromises = (
  before: ChapterPlotlineEffect | undefined,
  after: ChapterPlotlineEffect,
): ChapterPromise[] =>
  (before?.opensPromises ?? []).filter(
    ({ promiseRef }) => !after.opensPromises.some((promise) => promise.promiseRef === promiseRef),
  )

/**
 * `paid` is left out of the comparison, and of the type of `other`: it tells what became of the
 * promise, not what the item says of it, and shouldn't cause a revision.
 */
const isSamePromise = (one: ChapterPromise, other: Omit<ChapterPromise, 'paid'>): boolean =>
  one.promiseRef === other.promiseRef &&
  one.description === other.description &&
  one.dueChapterOrder === other.dueChapterOrder

/**
 * Gives back the plotline or throws. findPlotline is asked by id alone, so whether the plotline
 * belongs to this project is checked here.
 */
function requirePlotline(settling: Settling, id: string, label: string) {
  const { connection, projectId, nameOf } = settling
  const plotline = findPlotline(connection, id)
  if (plotline?.projectId === projectId) return plotline
  // No filter on project or deletion: this lookup serves the message alone, which can then name a
  // plotline that is deleted.
  const known = statement(connection, 'SELECT name FROM plotlines WHERE id = ?').pluck().get(id)
  const name = nameOf('plotline', id, (known as string | undefined) ?? '')
  throw refuseItem(
    settling,
    'unknown_plotline_ref',
    label,
    `情节线 ${name} 在本作品中不存在或已删除。先用 list_plotlines 确认 id；情节线由作者定义，不要凭空引用一条没有的线。`,
    `The novel has no plotline ${name}, or no longer. Take the ref from list_plotlines: only the author makes plotlines.`,
  )
}

/** The complete list; a promise that the effect has made already is named by its ref. */
function resolvePromises(
  settling: Settling,
  items: NonNullable<EffectItem['opensPromises']>,
  before: readonly ChapterPromise[],
  effectLabel: string,
): ChapterPromise[] {
  const { nameOf } = settling
  const seen = new Set<string>()
  // A due chapter left out becomes null, even for a promise that has one stored; it doesn't fall
  // back as other fields do. If a promise due in chapter 12 is listed again without
  // dueChapterOrder, save sees a difference and clears it. Whoever lists a promise again has to
  // repeat what should stay.
  return items.map(({ promiseRef = null, tempRef, description, dueChapterOrder = null }, index) => {
    const label = `${effectLabel}.opensPromises[${index}]`
    // Looks only among the promises of this effect in this chapter. A ref to a promise made
    // elsewhere is refused, so an effect can't rewrite the promises of another.
    const stored = before.find((promise) => promise.promiseRef === promiseRef)
    if (promiseRef && !stored)
      throw refuseItem(
        settling,
        'unknown_promise_ref',
        label,
        `本章的这条效果没有开立过 promiseRef=${nameOf('promise', promiseRef, '')}。要新增承诺请省略 promiseRef（服务端会生成稳定 ref 并在回执里给你）。`,
        `This effect has made no promise ${nameOf('promise', promiseRef, '')}. For a new promise leave promiseRef out.`,
      )
    // Old promises are told apart by their name, new ones by tempRef. A new promise without a
    // tempRef has nothing to compare, so several of them can stand side by side.
    const name = promiseRef ? nameOf('promise', promiseRef, description) : tempRef
    if (name && seen.has(name))
      throw refuseItem(
        settling,
        'duplicate_promise_disposition',
        label,
        `${promiseRef ? 'promiseRef' : 'tempRef'}=${name} 在本次 opensPromises 里出现了多次。`,
        `${promiseRef ? 'promiseRef' : 'tempRef'} ${name} stands in opensPromises more than once.`,
      )
    if (name) seen.add(name)
    // Whether a promise is paid comes from the stored record and can't be set by an item; a new
    // one starts unpaid. tempRef ends here, having served the check for repeats.
    return { promiseRef, description, dueChapterOrder, paid: stored?.paid ?? false }
  })
}

/**
 * What checkPayoff needs for one promise. `own` has the refs of the promises that the effect
 * itself makes, with null for those not saved yet.
 */
interface Payoff {
  id: string
  own: readonly (string | null)[]
  plotlineRef: string
  plotlineName: string
  label: string
}

/**
 * Returns nothing and throws at the first rule that is broken. The promise must come from another
 * effect, exist, belong to this plotline, not be paid by another chapter, and be made in an
 * earlier chapter.
 */
function checkPayoff(settling: Settling, { id, own, plotlineRef, plotlineName, label }: Payoff): void {
  const { connection, projectId, chapter, nameOf } = settling
  const promise = readPlotlinePromise(connection, projectId, id)
  const name = nameOf('promise', id, promise?.description ?? '')
  // Throws by itself, where the helpers of the same name in the events and knowledge groups hand
  // the refusal back to be thrown.
  const refuse = (code: string, chinese: string, english: string) => {
    throw refuseItem(settling, code, label, chinese, english)
  }
  if (own.includes(id))
    refuse(
      'promise_paid_by_its_own_effect',
      `paysOffPromiseRefs 里的 ${name} 正是本章这条效果自己埋下的承诺。同一章埋下又兑现不是伏笔——把它直接写进 meaning，不要开立承诺。`,
      `The promise ${name} in paysOffPromiseRefs is made by this very effect. What is made and kept in one chapter is no promise: write it into meaning.`,
    )
  // The `return` is for the type checker: it doesn't take a call of this unannotated const as the
  // end of the path, and without `return` promise could still be undefined below.
  if (!promise)
    return refuse(
      'unknown_promise_ref',
      `承诺 ${name} 不存在或已被撤回。只能兑现 prepare 返回的 openPromises 里的 promiseRef，不要自己编造。`,
      `There is no promise ${name}, or no longer. Take promiseRef from the openPromises of the last prepare.`,
    )
  if (promise.plotlineId !== plotlineRef)
    refuse(
      'promise_belongs_to_other_plotline',
      `承诺 ${name} 属于另一条情节线，不属于「${plotlineName}」。兑现记在承诺所属那条线自己的效果里。`,
      `The promise ${name} belongs to another plotline than "${plotlineName}". Keep it in an effect on its own.`,
    )
  // A payment by this same chapter is fine: a revision may list again what the chapter has paid
  // before. Only one by another chapter is refused.
  const payment = findPayment(connection, id)
  if (payment && payment.chapterId !== chapter.chapterId)
    refuse(
      'promise_already_paid',
      `承诺 ${name} 已经由第 ${payment.orderIndex} 章兑现了。一个承诺只兑现一次；本章要写的是它之后的余波，或另开一个承诺。`,
      `Chapter ${payment.orderIndex} has already kept the promise ${name}. It is kept once: write what follows from it, or make another one.`,
    )
  // The place of a promise is the chapter of the effect that opened it. If that effect or its
  // chapter is deleted, no row comes back and the check of the order is passed over.
  const planted = statement(
    connection,
    `SELECT ${placeColumns('chapters')} FROM visible_plotline_effects effects
     JOIN chapters ON chapters.id = effects.source_chapter_id AND chapters.deleted_at IS NULL
     WHERE effects.id = ? AND effects.deleted_at IS NULL`,
  ).get(promise.openedEffectId) as ChapterPlace | undefined
  // Uses >= where events use >: a promise made in chapter 4 can be kept in chapter 5, but not in 4
  // itself, nor in 3.
  if (planted && comparePlaces(planted, placeOfStory(chapter)) >= 0)
    refuse(
      'promise_not_yet_planted',
      `承诺 ${name} 是第 ${planted.orderIndex} 章埋下的，第 ${chapter.orderIndex} 章还兑现不了它。兑现的是更早章节留下的承诺。`,
      `The promise ${name} is made in chapter ${planted.orderIndex}, so chapter ${chapter.orderIndex} can't keep it yet.`,
    )
}

/** The events through which an effect works: those of this and earlier chapters, and those that the changeset makes. */
function resolveEvents(
  settling: Settling,
  { eventRefs, eventTempRefs }: EffectItem,
  before: ChapterPlotlineEffect | undefined,
  label: string,
): string[] {
  // newEvents and retractedEvents tell what this changeset does to events, which a lookup of
  // stored events alone may not show.
  const { connection, projectId, chapter, newEvents, retractedEvents } = settling
  // With neither list given, the old events stay, less those that this changeset retracts;
  // otherwise the effect would go on naming them. As soon as one list is given, the two together
  // replace the old events: an item with only eventTempRefs loses the earlier eventRefs unless it
  // repeats them.
  if (!eventRefs && !eventTempRefs)
    return (before?.eventRefs ?? []).filter((eventRef) => !retractedEvents.has(eventRef))
  const known = distinctIds(eventRefs ?? [])
  for (const eventRef of known) {
    const place = findEventPlace(connection, projectId, eventRef)?.place
    // An event without a place has lost its chapter and can't be put in order, so it is refused
    // like an unknown one. Retracted events are asked for separately, as the lookup may still find
    // them.
    if (!place || retractedEvents.has(eventRef))
      throw refuseItem(
        settling,
        'unknown_plotline_event_ref',
        label,
        `事件 ${called(settling, eventRef)} 在本作品中不存在或已被撤回。用 find_story_events 确认 id；事件对情节线的意义永远经本条效果传递，事件本身不直接连线。`,
        `The novel has no event ${called(settling, eventRef)}, or no longer. Take its ref from find_story_events.`,
      )
    // Only later chapters are refused; an effect may name events of its own chapter.
    if (comparePlaces(place, placeOfStory(chapter)) > 0)
      throw refuseItem(
        settling,
        'plotline_event_not_yet_visible',
        label,
        `事件 ${called(settling, eventRef)} 发生在第 ${place.orderIndex} 章，晚于第 ${chapter.orderIndex} 章，本章不可能引用它。`,
        `The event ${called(settling, eventRef)} happens in chapter ${place.orderIndex}, after chapter ${chapter.orderIndex}, which can't name it.`,
      )
  }
  // Turns temporary names into the ids that the new events got beforehand. A name that no new
  // event carries is refused here, not saved as if it were an id.
  const made = distinctIds(eventTempRefs ?? []).map((tempRef) => {
    const id = newEvents.get(tempRef)
    if (!id)
      throw refuseItem(
        settling,
        'unknown_event_temp_ref',
        label,
        `eventTempRefs 里的 ${tempRef} 在本次 changeset 里没有任何新建事件声明它。要引用本章刚落账的事件，请在 events 的 create 项上写同名 tempRef；要引用早已存在的事件，请把它的事件 id 放进 eventRefs。`,
        `No new event of this changeset has the tempRef ${tempRef}. Give it to the event that you create here, or name an earlier event in eventRefs.`,
      )
    return id
  })
  const events = [...known, ...made]
  // Counts both lists together, after each has lost its repeats. Events taken over from the old
  // record have returned above and aren't counted again.
  if (events.length > MAX_EFFECT_EVENT_REFS)
    throw refuseItem(
      settling,
      'invalid_plotline_fields',
      label,
      `一条情节线效果最多引用 ${MAX_EFFECT_EVENT_REFS} 个事件，收到 ${events.length} 个。`,
      `An effect names up to ${MAX_EFFECT_EVENT_REFS} events; this one has ${events.length}.`,
    )
  return events
}
