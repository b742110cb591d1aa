/*
 * Checks that the delete dialog opened through useSessionActions names the conversation and warns
 * about its pitch.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { AiAssistantSession } from '../../../shared/assistant/index.ts'
import { loadAssistantTexts } from '../../shell/index.ts'
import { useSessionActions } from './session-menu.tsx'

// Holds just what the dialog reads on opening; a test that confirms or renames needs more methods
// here.
vi.mock('../../shell/quill-vane.ts', () => ({
  quillVane: { getPitchBriefSessionDeleteImpact: async () => ({ deletesUnconsumedBrief: true }) },
}))
beforeAll(loadAssistantTexts)
afterEach(cleanup)

function Row() {
  const { onDelete, questions } = useSessionActions()
  return (
    <>
      <button onClick={() => onDelete({ id: 's', title: 'A ferry town' } as AiAssistantSession)}>…</button>
      {questions}
    </>
  )
}

test('whoever is about to delete a conversation reads that its pitch goes with it', async () => {
  render(<Row />)
  fireEvent.click(screen.getByText('…'))
  // The warning comes after the dialog, once the impact is read, so it has to be awaited.
  await screen.findByText(/story pitch/)
  expect(screen.getByRole('alertdialog', { hidden: true }).textContent).toContain('A ferry town')
})
