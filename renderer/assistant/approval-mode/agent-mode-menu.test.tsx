/*
 * Opens the menu of a stored conversation in which one capability is allowed for good, and checks
 * the request that taking it back sends.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { loadAssistantTexts } from '../../shell/index.ts'
import { AgentModeMenu } from './index.ts'

/**
 * Vitest moves `vi.mock` above the imports, so what its factory uses must be hoisted as well.
 */
const api = vi.hoisted(() => ({
  getAgentSettings: vi.fn(async () => ({ approvalMode: 'manual', alwaysAllowTools: ['outline.write'] })),
  setAgentSettings: vi.fn(async () => ({})),
}))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: api }))

test('what was allowed for good stands below the modes, and can be taken back', async () => {
  await loadAssistantTexts()
  // The async `act` lets the mocked settings arrive; before that the button is disabled and
  // doesn't yet read "Ask first".
  await act(async () => void render(<AgentModeMenu sessionId="s" isDraft={false} />))
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Ask first' })))
  const item = screen.getByRole('menuitem', { name: /Ask again/, hidden: true })
  expect(item.textContent).toContain('Change the outline')
  await act(async () => void fireEvent.click(item))
  expect(api.setAgentSettings).toHaveBeenCalledWith({ sessionId: 's', askAgain: 'outline.write' })
})
