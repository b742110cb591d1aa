/*
 * Checks that the cheer for a reached goal ends by itself even where the pet shows no words. The
 * goal is reached in the real writing store before the pet is rendered; the component's own timer
 * then has to dismiss the notice.
 */
import { act, cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { usePetStore } from '../pet-store.ts'
import { normalizePetPreferences, type PetPreferences } from '../preferences.ts'
import { derivePetStatus } from '../status.ts'
import { usePetWritingStore } from '../writing/writing-store.ts'
import { WritingPet } from './writing-pet.tsx'

vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: {} }))
// The fake clock goes back after each case, whether it passed or not.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test.each<[string, Partial<PetPreferences>, boolean]>([
  ['it may not speak', { bubbles: false }, false],
  ['its author wants to see nothing but the prose', { hideInFocus: true }, true],
])('a reached goal is cheered for a while, also when %s', (name, preferences, writingFocus) => {
  // Has to come before the render, or the pet would start its timer on the real clock.
  vi.useFakeTimers()
  usePetStore.setState({ preferences: { ...normalizePetPreferences({}), ...preferences }, writingFocus })
  const { publish } = usePetWritingStore.getState()
  // The name of the case stands for visit and chapter, since both cases write to the same store.
  const progress = { visitId: name, projectId: 'tides', chapterId: name, target: 100, countsWords: true }
  publish({ ...progress, current: 99 })
  // The step from 99 to 100 crosses the target, which raises the notice.
  publish({ ...progress, current: 100 })
  render(
    <WritingPet
      status={derivePetStatus([], [])}
      replyPreview=""
      reservedRight={0}
      onOpen={() => {}}
      onSettings={() => {}}
      onDismiss={() => {}}
    />,
  )
  const isCheered = () => usePetWritingStore.getState().notice?.kind === 'chapterCompleted'
  // A completion is shown for 20 seconds: at 19 it must still stand, at 21 it must be gone.
  act(() => void vi.advanceTimersByTime(19_000))
  expect(isCheered()).toBe(true)
  act(() => void vi.advanceTimersByTime(2000))
  expect(isCheered()).toBe(false)
})
