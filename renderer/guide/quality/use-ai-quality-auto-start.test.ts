/*
 * Checks when useAiQualityAutoStart opens the guide and what keeps it away. Each case runs
 * `before` while the author can't begin yet and `meanwhile` once loading has started, then reads
 * the active tour from the store.
 */
import { cleanup, fireEvent, renderHook } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { useAppPreferencesStore } from '../../shell/index.ts'
import { useTourStore } from '../tour/tour-store.ts'
import { AiQualityGuide } from '../tours.tsx'
import { useAiQualityAutoStart } from './use-ai-quality-auto-start.ts'

vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: {} }))

beforeAll(async () => {
  const { preferences } = useAppPreferencesStore.getState()
  useAppPreferencesStore.setState({
    loaded: true,
    preferences: { ...preferences, onboardingCompleted: true },
  })
  // Loaded ahead, as the single timer turn that a test waits could otherwise end before the code
  // is there.
  await AiQualityGuide.preload()
})
afterEach(() => {
  cleanup()
  // Set directly: endTour would add the guide to `completedTours`, and the hook would then not
  // open it again.
  useTourStore.setState({ activeTour: null })
})

const press = () => fireEvent.keyDown(document.body, { key: 'a' })
const nothing = () => {}

test.each([
  ['has done nothing yet', nothing, nothing, false, 'ai-quality'],
  ['has typed before it was known which model answers', press, nothing, false, null],
  ['types while the guide is on its way', nothing, press, false, null],
  ['has words in the field', nothing, nothing, true, null],
])('an author who %s', async (_, before, meanwhile, hasBegun, opened) => {
  const { rerender } = renderHook(({ couldBegin }) => useAiQualityAutoStart(couldBegin, hasBegun), {
    initialProps: { couldBegin: false },
  })
  before()
  rerender({ couldBegin: true })
  meanwhile()
  await new Promise((resolve) => setTimeout(resolve))
  expect(useTourStore.getState().activeTour).toBe(opened)
})
