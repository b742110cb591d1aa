/*
 * Checks that lowering the session limit saves nothing when the list of conversations cannot be
 * read. The listing is mocked to reject, and patch is replaced in the preferences store by a spy.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { loadAssistantTexts, useAppPreferencesStore } from '../../../shell/index.ts'
import { AiSessionSettings } from './session-section.tsx'

vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: { listAiAssistantSessionGroups: () => Promise.reject(new Error('busy')) },
}))
beforeAll(loadAssistantTexts)
afterEach(cleanup)

test('the limit stays as long as nobody can say which conversations a lower one would cost', async () => {
  const patch = vi.fn(async () => true)
  useAppPreferencesStore.setState({ patch })
  render(<AiSessionSettings />)
  const field = screen.getByRole('spinbutton')
  fireEvent.change(field, { target: { value: '10' } })
  fireEvent.blur(field)
  // The rejection arrives asynchronously, so the alert has to be awaited before a missing patch
  // call proves anything.
  await screen.findByRole('alert')
  expect(patch).not.toHaveBeenCalled()
})
