/*
 * Compares each progress report with the one before it and names at most one moment to react to.
 * Crossing a goal needs two reports of the same visit, so the first report of a visit can only be
 * a welcome. What was celebrated outlives the visit, while the starting counts and the previous
 * reports do not.
 */
import type { PetMoment } from './copy.ts'

export interface PetWritingProgress {
  /** One stay in the writing room. */
  visitId: string
  projectId: string
  chapterId: string
  current: number
  /** 0: none. */
  target: number
  countsWords: boolean
  /** Absent while it is not known. */
  today?: { date: string; current: number; target: number } | undefined
}

const MOMENTUM = { words: 200, characters: 500 }

/** Turns counts into moments worth a word. A goal is cheered once, and only when it is reached before the author's eyes. */
export function createPetWritingTracker() {
  const celebrated = new Set<string>()
  const starts = new Map<string, number>()
  let previous: PetWritingProgress | undefined
  let previousDay: PetWritingProgress['today']

  return (progress: PetWritingProgress): PetMoment | undefined => {
    const { visitId, projectId, chapterId, current, target, countsWords, today } = progress
    const isNewVisit = previous?.visitId !== visitId
    if (isNewVisit) {
      previous = undefined
      previousDay = undefined
      starts.clear()
    }
    const chapter = `${projectId}:${chapterId}`
    const chapterKey = `chapter:${chapter}:${target}`
    const isSameChapter = previous?.projectId === projectId && previous.chapterId === chapterId
    const hasCompletedChapter =
      isSameChapter &&
      previous?.target === target &&
      hasReached(previous.current, current, target) &&
      !celebrated.has(chapterKey)

    // The first count seen in this visit stays the start, even if the author cuts below it. From
    // 1000 words, momentum comes at 1200.
    const start = starts.get(chapter) ?? current
    starts.set(chapter, start)
    const momentumKey = `momentum:${visitId}:${chapter}`
    const hasMomentum =
      isSameChapter &&
      current - start >= (countsWords ? MOMENTUM.words : MOMENTUM.characters) &&
      !celebrated.has(momentumKey)
    // Marked even when a completion is returned instead, so that momentum is not made up for
    // later.
    if (hasMomentum) celebrated.add(momentumKey)

    const dayKey = today && `day:${today.date}:${today.target}`
    const hasCompletedDay =
      today !== undefined &&
      previousDay?.date === today.date &&
      previousDay.target === today.target &&
      hasReached(previousDay.current, today.current, today.target) &&
      !celebrated.has(`${dayKey}`)

    // Goals that are already met on arrival are marked too: opened at 1200 of 1000, cut to 900 and
    // written back to 1000, the chapter gets no cheer.
    if (target > 0 && current >= target) celebrated.add(chapterKey)
    if (today && dayKey && today.target > 0 && today.current >= today.target) celebrated.add(dayKey)
    previous = progress
    // The last known day is kept while today is absent, so a goal crossed during the gap is still
    // noticed.
    if (today) previousDay = today

    if (isNewVisit) return 'welcome'
    if (hasCompletedChapter) return hasCompletedDay ? 'bothCompleted' : 'chapterCompleted'
    if (hasCompletedDay) return 'dayCompleted'
    return hasMomentum ? 'momentum' : undefined
  }
}

const hasReached = (before: number, now: number, target: number) =>
  target > 0 && before < target && now >= target
