import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadAssistantTexts, loadLanguage } from '../../shell/index.ts'
import { AgentRunRegistryContext, type AgentRunRegistry, NO_SESSION_SNAPSHOT } from '../runs/index.ts'
import { Composer } from './composer.tsx'
import { HandoverStrip } from './handover/handover-strip.tsx'
import { useHandover } from './handover/use-handover.ts'

const notes = { id: '1', name: 'notes.txt', path: 'notes.txt', size: 40, isNew: true }
vi.mock('../../shell/quill-vane.ts', () => ({
  quillVane: {
    attachments: {
      list: async () => [notes],
      delete: async () => {
        throw new Error('The file is locked')
      },
    },
    onAiAssistantRunSummariesChanged: () => () => {},
    listAiAssistantRunSummaries: async () => [],
    onModelProvidersChanged: () => () => {},
    listWorkloadModelProfiles: async () => [],
  },
}))

beforeEach(async () => {
  localStorage.setItem('quillVane_language', 'en-US')
  await loadLanguage('en-US')
  await loadAssistantTexts()
})
afterEach(cleanup)

function Strip() {
  return <HandoverStrip sessionId="s" handover={useHandover('s', async () => {})} />
}

test('a file that cannot be removed is still there, and its author hears of it', async () => {
  render(<Strip />)
  await screen.findByText('notes.txt')
  fireEvent.click(screen.getByRole('button', { name: /notes\.txt/ }))
  expect((await screen.findByRole('alert')).textContent).toBe('Unable to do this. Please try again.')
  expect(screen.getByText('notes.txt')).toBeTruthy()
})

test('an answer that cannot be stopped goes on, and its author hears of it', async () => {
  const answering = { ...NO_SESSION_SNAPSHOT, isLoading: true }
  const registry = {
    subscribe: () => () => {},
    ensureSession: async () => {},
    getSnapshot: () => answering,
    stop: async () => {
      throw new Error('The run is gone')
    },
  }
  render(
    <AgentRunRegistryContext value={registry as unknown as AgentRunRegistry}>
      <Composer sessionId="s" scope={{ scopeType: 'global' }} centered persistDraft={async () => {}} />
    </AgentRunRegistryContext>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Stop' }))
  expect((await screen.findByRole('alert')).textContent).toBe('Unable to do this. Please try again.')
})
