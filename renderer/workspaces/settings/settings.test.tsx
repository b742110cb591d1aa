/*
 * Renders the settings building blocks against the real preferences store, with its patch and load
 * replaced by mocks. The tests cover the labelling of rows, the feedback on failed loads and
 * writes, and the word field after a failed save. They share the one store, so it is put back
 * after each test.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { useAppPreferencesStore } from '../../shell/index.ts'
import { SettingsRow } from './layout/settings-row.tsx'
import { PreferenceFeedback } from './preference-feedback.tsx'
import { LintLensSettings } from './writing/index.ts'

/**
 * Taken before any test runs, so it still holds the real patch and load.
 */
const initial = useAppPreferencesStore.getState()
afterEach(() => {
  cleanup()
  // The true replaces the whole state instead of merging, which also removes the mocks.
  useAppPreferencesStore.setState(initial, true)
})

test('a row names and describes its control, whatever the control is', () => {
  render(
    <>
      <SettingsRow label="Words a day" description="For all novels" control={<input />} disabled />
      <SettingsRow
        label="Language"
        description="Of the buttons"
        control={
          <div>
            <button type="button">English</button>
          </div>
        }
      />
    </>,
  )
  const input = screen.getByLabelText<HTMLInputElement>('Words a day')
  expect(input.disabled).toBe(true)
  expect(describedBy(input)).toBe('For all novels')
  // A control that is not a single field is named as a group.
  const group = screen.getByRole('group', { name: 'Language' })
  expect(describedBy(group)).toBe('Of the buttons')
})

/**
 * Follows aria-describedby to the element it names and gives its text, or undefined if there is
 * none.
 */
const describedBy = (element: Element) =>
  document.getElementById(element.getAttribute('aria-describedby') ?? '')?.textContent

test('a section tells of its own preferences alone, and tries exactly those again', () => {
  const patch = vi.fn(async () => true)
  const load = vi.fn(async () => {})
  const section = (
    <PreferenceFeedback fields={['aiSessionLimit', 'showContextUsage']}>
      <p>Controls</p>
    </PreferenceFeedback>
  )
  useAppPreferencesStore.setState({ patch, load, loadFailed: true })
  render(section)
  expect(screen.queryByText('Controls')).toBeNull()
  // getByRole throws on more than one match, so this also proves that the retry button stands
  // alone.
  fireEvent.click(screen.getByRole('button'))
  expect(load).toHaveBeenCalled()

  // A failed write of a preference outside this section, which must raise no alert here.
  const others = { dailyWordTarget: { dailyWordTarget: 1 } }
  fireStore({ loaded: true, failedWrites: others })
  expect(screen.getByText('Controls')).toBeTruthy()
  expect(screen.queryByRole('alert')).toBeNull()
  fireStore({ failedWrites: { ...others, aiSessionLimit: { aiSessionLimit: 50 } } })
  fireEvent.click(screen.getByRole('button'))
  // Only the section's own field is sent again; dailyWordTarget stays out although it failed too.
  expect(patch).toHaveBeenCalledWith({ aiSessionLimit: 50 })
})

/**
 * Wrapped in act so that React has applied the change before the next assertion.
 */
const fireStore = (state: Partial<typeof initial>) => act(() => useAppPreferencesStore.setState(state))

test('a word that could not be saved is still in its field when its author adds another one', async () => {
  // Resolving to false stands for a write that was not saved.
  const patch = vi.fn(async () => false)
  useAppPreferencesStore.setState({ patch, loaded: true })
  render(<LintLensSettings />)
  const field = screen.getByRole<HTMLInputElement>('textbox')
  await userEvent.type(field, 'damn{Enter}')
  expect(patch).toHaveBeenCalledWith({ customBannedWords: ['damn'] })
  // Polled, because the field may get its word back only after the patch has resolved.
  await expect.poll(() => field.value).toBe('damn')
})
