/*
 * Plays through a reset that is refused because a window could not save. The dialog must vanish
 * while the reset store says terminal, and return with the reason and the typed phrase intact. The
 * language is fixed to en-US because buttons, phrase and message are found by their English
 * wording.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { ResetAnswer } from '../../../../shared/device/index.ts'
import { loadLanguage, useLocalDataResetStore } from '../../../shell/index.ts'
import { LocalDataResetSection } from './reset-section.tsx'

/**
 * Mocks are moved above the imports, so what their factory refers to has to be hoisted as well.
 */
const main = vi.hoisted(() => ({ resetAllData: (): Promise<unknown> => Promise.resolve() }))
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    getLocalDataResetPreview: () => Promise.resolve({ status: 'unavailable' }),
    // The arrow looks the function up at call time, so a test can replace it after the mock is set
    // up.
    resetAllData: () => main.resetAllData(),
  },
}))

beforeAll(async () => {
  localStorage.setItem('quillVane_language', 'en-US')
  await loadLanguage('en-US')
})
afterEach(cleanup)

test('whoever is refused because a window cannot save learns it, and need not type the words again', async () => {
  // Keeps the promise's resolver, so the test decides when the reset answers and can change the
  // store in between.
  let answer = (_refusal: ResetAnswer) => {}
  main.resetAllData = () => new Promise((resolve) => (answer = resolve))
  render(<LocalDataResetSection />)
  await userEvent.click(screen.getByRole('button', { name: /^Reset the app/ }))
  await userEvent.type(screen.getByRole('textbox'), 'clear this computer')
  await userEvent.click(screen.getByRole('button', { name: 'Reset' }))

  // Every window is held still while it saves, this one too.
  act(() => useLocalDataResetStore.setState({ terminal: true }))
  // Only the dialog's open flag has changed; the component stays mounted, which is why the phrase
  // survives.
  expect(screen.queryByRole('textbox')).toBeNull()
  act(() => useLocalDataResetStore.setState({ terminal: false }))
  answer({ status: 'failed_before_terminal', code: 'SAVE_FAILED' })
  await screen.findByText(/The text in one window could not be saved/)
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('clear this computer')
})
