/*
 * Joins two streams of events into what the pet shows. Progress reports go through the tracker and
 * may become notices, while session calls go through the clock and then through show, which writes
 * session, message and notice together. A completion outranks a break reminder, which waits until
 * the completion is dismissed. Clock, tracker and picker live in the closure, outside the state
 * that subscribers see.
 */
import { create } from 'zustand'
import type { MessageKey } from '../../shell/index.ts'
import { type ClockSnapshot, createPetWritingClock, type PetWritingClock } from './clock.ts'
import { createPetWritingCopyPicker, type PetMoment } from './copy.ts'
import { createPetWritingTracker, type PetWritingProgress } from './tracker.ts'

export interface PetNotice {
  /** Never used again. */
  id: number
  kind: PetMoment
  messageKey: MessageKey
}
export type PetWritingSession = Omit<ClockSnapshot, 'notice'> & { visitId: string }

interface PetWritingState {
  progress: PetWritingProgress | undefined
  /** What the pet says by itself. */
  notice: PetNotice | undefined
  /** What it says when it is asked. */
  messageKey: MessageKey
  session: PetWritingSession | undefined
  publish: (progress: PetWritingProgress) => void
  clear: (visitId: string) => void
  dismiss: (noticeId: number) => void
  greet: () => void
  pet: () => void
  startSession: (visitId: string, now: number, isForeground: boolean) => void
  updateSession: (visitId: string, now: number, isForeground: boolean, isActivity: boolean) => void
  stopSession: (visitId: string) => void
  startBreak: () => void
  snoozeBreak: () => void
  resumeSession: () => void
}

/**
 * A moment for both goals is in both lists, so it stands only as long as both goals do.
 */
const OF_CHAPTER: readonly PetMoment[] = ['chapterCompleted', 'bothCompleted']
const OF_DAY: readonly PetMoment[] = ['dayCompleted', 'bothCompleted']
export const isCompletion = (moment: PetMoment | undefined): boolean =>
  moment !== undefined && [...OF_CHAPTER, ...OF_DAY].includes(moment)

/** How the writing goes, as far as the pet has something to say about it. Every word in a chapter changes it. */
export const usePetWritingStore = create<PetWritingState>()((set, get) => {
  const pick = createPetWritingCopyPicker()
  const track = createPetWritingTracker()
  // The visit whose clock runs. It can differ from the visit in progress, so callers compare the
  // ids before they touch the clock.
  let owner: { visitId: string; clock: PetWritingClock } | undefined
  let lastId = 0
  const noticeOf = (kind: PetMoment): PetNotice => ({ id: ++lastId, kind, messageKey: pick(kind) })

  // Stores a clock snapshot and decides on the notice. By default the news of the clock is told,
  // and a caller can name another moment. A due break does not replace a completion, and a break
  // reminder disappears once the break is no longer due. Any other notice stays.
  function show(
    { notice: news, ...snapshot }: ClockSnapshot,
    visitId: string,
    told: PetMoment | undefined = news,
  ) {
    const { session: before, notice, messageKey } = get()
    const session = { ...snapshot, visitId }
    const { resting, breakDue } = session
    // A new message is picked only when the state or the visit changes. Otherwise the text would
    // change with each tick.
    const isOtherwise =
      before?.resting !== resting || before.breakDue !== breakDue || before.visitId !== visitId
    set({
      session,
      messageKey: isOtherwise
        ? pick(resting ? 'breakStarted' : breakDue ? 'breakDue' : 'progress')
        : messageKey,
      notice:
        told && !(told === 'breakDue' && isCompletion(notice?.kind))
          ? noticeOf(told)
          : notice?.kind === 'breakDue' && !breakDue
            ? undefined
            : notice,
    })
  }

  const breakNotice = () => (get().session?.breakDue ? noticeOf('breakDue') : undefined)
  /** The clock of the room that the author is shown. */
  const shownOwner = () => (get().progress?.visitId === owner?.visitId ? owner : undefined)

  return {
    progress: undefined,
    notice: undefined,
    messageKey: 'pets.writing.progress',
    session: undefined,

    publish(progress) {
      const { progress: before, notice, session } = get()
      const isBreakDue = session?.breakDue === true && session.visitId === progress.visitId
      // Has to run for every report, even if its moment is then dropped, since the tracker
      // compares with the report before.
      const moment = track(progress)
      // While a break is due only completions get through. A welcome or momentum is lost, not
      // postponed.
      if (moment && (isCompletion(moment) || !isBreakDue)) return set({ progress, notice: noticeOf(moment) })
      const isHere = before?.visitId === progress.visitId && before.chapterId === progress.chapterId
      if (isHere && stillHolds(notice?.kind, before, progress)) return set({ progress })
      // Another chapter, or a completion that no longer holds, takes the old notice away. A break
      // that is still due is announced again under a new id.
      set({ progress, notice: isBreakDue ? noticeOf('breakDue') : undefined })
    },
    clear(visitId) {
      if (get().progress?.visitId === visitId) set({ progress: undefined, notice: undefined })
    },
    dismiss(noticeId) {
      const { notice } = get()
      // A dismissal that arrives late carries an old id and leaves the newer notice alone. After a
      // completion, the break reminder that it held back gets its turn.
      if (notice?.id === noticeId) set({ notice: isCompletion(notice.kind) ? breakNotice() : undefined })
    },
    greet() {
      const { session, progress } = get()
      // Below zero, more was cut today than written. Rest and a due break still come first.
      const isCutting = (progress?.today?.current ?? 0) < 0
      const moment = session?.resting ? 'breakStarted' : session?.breakDue ? 'breakDue' : undefined
      set({ messageKey: pick(moment ?? (isCutting ? 'revising' : 'progress')) })
    },
    pet() {
      const { progress, session, notice } = get()
      // Petting must not wipe out a reminder or a completion that the author may not have seen.
      if (!progress || session?.breakDue || notice?.kind === 'breakDue' || isCompletion(notice?.kind)) return
      set({ notice: noticeOf('petting') })
    },

    startSession(visitId, now, isForeground) {
      // Starting again, even for the same visit, replaces the clock and begins at zero. The tick
      // adds no time and only tells the clock whether the window is in the foreground.
      owner = { visitId, clock: createPetWritingClock(now) }
      show(owner.clock.tick(now, isForeground), visitId)
    },
    updateSession(visitId, now, isForeground, isActivity) {
      // Late calls from a room that no longer owns the clock are ignored.
      if (owner?.visitId !== visitId) return
      const { clock } = owner
      show(isActivity ? clock.activity(now, isForeground) : clock.tick(now, isForeground), visitId)
    },
    stopSession(visitId) {
      if (owner?.visitId !== visitId) return
      owner = undefined
      const { notice } = get()
      set({ session: undefined, notice: notice?.kind === 'breakDue' ? undefined : notice })
    },
    startBreak() {
      const resting = shownOwner()
      // The clock gives no notice for a rest, so the moment is named here.
      if (resting) show(resting.clock.rest(Date.now()), resting.visitId, 'breakStarted')
    },
    snoozeBreak() {
      const writing = shownOwner()
      if (!writing) return
      show(writing.clock.snooze(Date.now()), writing.visitId)
      // Takes away whatever notice is left, where show would remove only a break reminder.
      set({ notice: undefined })
    },
    resumeSession() {
      const resting = shownOwner()
      // Resuming is reported as activity in the foreground, which ends the rest and sets the
      // written time back to zero.
      if (resting) show(resting.clock.activity(Date.now(), true), resting.visitId)
    },
  }
})

/** Whoever cuts below a goal, or moves it, is no longer cheered for it. */
function stillHolds(
  moment: PetMoment | undefined,
  before: PetWritingProgress,
  { current, target, today }: PetWritingProgress,
): boolean {
  if (!moment) return true
  // With a target of 1000 reached, cutting to 990 or moving the target to 1200 withdraws the
  // cheer.
  if (OF_CHAPTER.includes(moment) && (before.target !== target || current < target)) return false
  if (!OF_DAY.includes(moment)) return true
  const day = before.today
  // While the day is counted anew nothing is known against it.
  if (!day || !today) return true
  return day.date === today.date && day.target === today.target && today.current >= today.target
}
