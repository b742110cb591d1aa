/*
 * Checks the composer, its handover strip and its model menu against a mocked quillVane, mostly in
 * the cases where something fails or is left halfway. The components, the storage of unsent words
 * and the assistant store are the real ones, so a test can put words into storage, act on the page
 * and read the storage again. Runs come from small registry objects handed in through context, and
 * speech from the shared voice object, through which a test plays the recogniser.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  keepUnsaved,
  loadAssistantTexts,
  loadLanguage,
  quillVane,
  readUnsaved,
  selectAccountStorage,
} from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { beginMessage } from '../begin-message.ts'
import { keepReason } from '../cards/approval/unsent-reason.ts'
import { serializeComposerParts } from '../message/index.ts'
import { AgentRunRegistryContext, type AgentRunRegistry, NO_SESSION_SNAPSHOT } from '../runs/index.ts'
import { unsentImagesKey } from '../unsent-storage.ts'
import { ComposerModelMenu } from './composer-model-menu.tsx'
import { Composer } from './composer.tsx'
import { HandoverStrip } from './handover/handover-strip.tsx'
import { useHandover } from './handover/use-handover.ts'
import { keepUnsent, readUnsent } from './unsent.ts'

const notes = { id: '1', name: 'notes.txt', path: 'notes.txt', size: 40, isNew: true }
/**
 * Vitest moves vi.mock above the imports, so what its factory uses has to be hoisted as well. Both
 * functions do nothing until a component subscribes and puts its listener in their place.
 */
const voice = vi.hoisted(() => ({
  hear: (_transcript: { text: string; final: boolean }) => {},
  say: (_state: { phase: string }) => {},
}))
vi.mock('../../shell/quill-vane.ts', () => ({
  quillVane: {
    voice: {
      isSupported: async () => ({ supported: true }),
      start: async () => voice.say({ phase: 'listening' }),
      stop: async () => {},
      // Stores the listener and returns an unsubscribe that does nothing, so voice.say reaches
      // whoever subscribed last.
      onState: (listener: typeof voice.say) => ((voice.say = listener), () => {}),
      onTranscript: (listener: typeof voice.hear) => ((voice.hear = listener), () => {}),
      onLevel: () => () => {},
    },
    attachments: {
      list: async () => [notes],
      // Fails at each call, which is what the test of a file that cannot be removed rests on.
      delete: async () => {
        throw new Error('The file is locked')
      },
    },
    keepUnsavedTexts: async () => {},
    listInvocableCommands: async () => [],
    onDataChanged: () => () => {},
    onAiAssistantRunSummariesChanged: () => () => {},
    listAiAssistantRunSummaries: async () => [],
    onModelProvidersChanged: () => () => {},
    // Both need a key and a default model, or the model menu would filter them out.
    listModelProviders: async () =>
      ['Quick', 'Deep'].map((name) => ({
        id: name,
        name,
        defaultModel: name,
        hasApiKey: true,
        parameters: {},
      })),
    listStyleProfileEntries: vi.fn(async () => [
      { id: 'pick', modelPreference: { providerId: 'Deep', modelId: 'Deep' } },
    ]),
    revokeStyleProfileEntry: vi.fn(async () => ({ ok: true })),
    listWorkloadModelProfiles: async () => [],
    onAiAssistantSessionUpdated: () => () => {},
    listAiAssistantSessionGroups: async () => [],
  },
}))

// An account has to be selected, as the composer shows no text field without one, and the language
// is fixed because the tests look for English labels. Nothing empties the storage between tests,
// so words that a test keeps go under a session id of its own.
beforeEach(async () => {
  selectAccountStorage('mei')
  localStorage.setItem('quillVane_language', 'en-US')
  await loadLanguage('en-US')
  await loadAssistantTexts()
})
// Queries through screen search the whole document; an alert left over from one test would break
// the next one's check that there is none.
afterEach(cleanup)

/**
 * useHandover is a hook and can run only inside a component; this one gives it and the strip the
 * same session.
 */
function Strip({ sessionId = 's' }) {
  return <HandoverStrip sessionId={sessionId} handover={useHandover(sessionId, async () => {})} />
}

test('a file that cannot be removed is still there, and its author hears of it', async () => {
  render(<Strip />)
  await screen.findByText('notes.txt')
  fireEvent.click(screen.getByRole('button', { name: /notes\.txt/ }))
  expect((await screen.findByRole('alert')).textContent).toBe('Unable to do this. Please try again.')
  expect(screen.getByText('notes.txt')).toBeTruthy()
})

test('files that cannot be listed are not "none": their author hears of it, and can look again', async () => {
  // Only the first listing fails. Retry reaches the mock's own list again, which returns the
  // notes.
  vi.spyOn(quillVane.attachments, 'list').mockRejectedValueOnce(new Error('Busy'))
  render(<Strip sessionId="busy" />)
  await screen.findByRole('alert')
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await screen.findByText('notes.txt')
  expect(screen.queryByRole('alert')).toBeNull()
})

test('a picture that is kept no longer goes, or the message could not be sent', async () => {
  const size = { width: 9, height: 9, byteLength: 40 }
  const map = { id: 'a'.repeat(64), name: 'map.png', mimeType: 'image/webp', ...size }
  keepUnsaved(unsentImagesKey('t'), [map])
  render(<Strip sessionId="t" />)
  // Fired by hand in place of a picture that fails to load. The list had one entry, and the key
  // must then be gone altogether, not hold an empty list.
  fireEvent.error(await screen.findByRole('img', { name: 'map.png' }))
  expect(screen.queryByRole('img')).toBeNull()
  expect(readUnsaved(unsentImagesKey('t'))).toBeUndefined()
})

/**
 * Has just the members that these tests reach, hence the cast through unknown where it is handed
 * over.
 */
const idleRegistry = {
  subscribe: () => () => {},
  ensureSession: async () => {},
  getSnapshot: () => NO_SESSION_SNAPSHOT,
}

test('what is said lands in the message, also when its author writes elsewhere or leaves in the middle', async () => {
  // Stands outside the rendered tree as the other place where the author writes: dictated words
  // must move neither focus nor selection away from it. Cleanup does not know it, so the test
  // removes it itself.
  const chapter = document.body.appendChild(document.createElement('textarea'))
  const { unmount } = render(
    <AgentRunRegistryContext value={idleRegistry as unknown as AgentRunRegistry}>
      <Composer sessionId="v" scope={{ scopeType: 'global' }} centered persistDraft={async () => {}} />
    </AgentRunRegistryContext>,
  )
  const field = document.querySelector('[data-composer-editor]')!
  fireEvent.click(await screen.findByRole('button', { name: 'Dictation' }))
  await screen.findByRole('button', { pressed: true })
  chapter.focus()
  act(() => voice.hear({ text: 'The tide came.', final: true }))
  expect(field.textContent).toBe('The tide came.')
  expect(document.activeElement).toBe(chapter)
  expect(field.contains(getSelection()?.anchorNode ?? null)).toBe(false)

  // These words are not final when the composer goes. They must still be stored, joined to the
  // earlier sentence with a space.
  act(() => voice.hear({ text: 'It took', final: false }))
  unmount()
  chapter.remove()
  expect(serializeComposerParts(readUnsent('v'))).toBe('The tide came. It took')
})

test('nobody writes a message that signing in would take away', () => {
  selectAccountStorage(null)
  render(
    <AgentRunRegistryContext value={idleRegistry as unknown as AgentRunRegistry}>
      <Composer sessionId="g" scope={{ scopeType: 'global' }} centered persistDraft={async () => {}} />
    </AgentRunRegistryContext>,
  )
  expect(screen.queryByRole('textbox')).toBeNull()
})

test('words stay where they were written until the message field has them', async () => {
  keepUnsent('w', [{ kind: 'text', text: 'And the harbour?' }])
  render(
    <AgentRunRegistryContext value={idleRegistry as unknown as AgentRunRegistry}>
      <Composer sessionId="w" scope={{ scopeType: 'global' }} centered persistDraft={async () => {}} />
    </AgentRunRegistryContext>,
  )
  const { prefillComposer, takePaneRequest } = useAiAssistantStore.getState()
  // Reads the storage at the very moment it is called, so its return value proves that the words
  // were already kept when their source was told to let go.
  const onTaken = vi.fn(() => serializeComposerParts(readUnsent('w')))
  const begin = () =>
    act(() => {
      beginMessage('/create-skill Write like rain', { scopeType: 'global' }, { onTaken })
      takePaneRequest()
    })
  const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))
  // The prefill comes before this offer is answered and takes its place: "Add it" then adds only
  // "Check this chapter". Neither being replaced nor being dropped may call onTaken.
  begin()
  act(() => prefillComposer('Check this chapter'))
  await press('Add it')
  begin()
  await press('Drop it')
  expect(onTaken).not.toHaveBeenCalled()
  // The field now holds "And the harbour?" and, after a blank line, "Check this chapter". Adding
  // moves the command to the very front and puts the rest of the offer at the end.
  begin()
  await press('Add it')
  expect(onTaken).toHaveReturnedWith(
    '/create-skill And the harbour?\n\nCheck this chapter\n\nWrite like rain',
  )
})

test('a conversation can be left in the middle of a command', () => {
  // The start of "/deconstruct", so the composer opens with a command half written.
  keepUnsent('c', [{ kind: 'text', text: '/dec' }])
  const { unmount } = render(
    <AgentRunRegistryContext value={idleRegistry as unknown as AgentRunRegistry}>
      <Composer sessionId="c" scope={{ scopeType: 'global' }} centered persistDraft={async () => {}} />
    </AgentRunRegistryContext>,
  )
  expect(unmount).not.toThrow()
})

test('an answer that cannot be stopped goes on, and its author hears of it until it has ended', async () => {
  let snapshot = { ...NO_SESSION_SNAPSHOT, isLoading: true }
  const listeners = new Set<() => void>()
  const registry = {
    subscribe: (_sessionId: string, listener: () => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    ensureSession: async () => {},
    getSnapshot: () => snapshot,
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
  // First the answer ends, which must clear the alert; then a new one begins, which must not bring
  // it back.
  for (const isLoading of [false, true]) {
    act(() => {
      snapshot = { ...snapshot, isLoading }
      for (const listener of listeners) listener()
    })
    expect(screen.queryByRole('alert')).toBeNull()
  }
})

test('what was said to a proposal is a message again when its answer is stopped', async () => {
  const run = { sessionId: 'stopped', runId: 'r' }
  const asking = { ...NO_SESSION_SNAPSHOT, isLoading: true, waitingInteractionKind: 'approval' }
  // The snapshot stays the same after stop, so the words have to come back because of the stop
  // itself and not because the run is seen to end.
  const registry = { ...idleRegistry, getSnapshot: () => asking, stop: async () => {} }
  render(
    <AgentRunRegistryContext value={registry as unknown as AgentRunRegistry}>
      <Composer
        sessionId={run.sessionId}
        scope={{ scopeType: 'global' }}
        centered
        persistDraft={async () => {}}
      />
    </AgentRunRegistryContext>,
  )
  // Only the second reason is kept with true as its last argument, and only that one may return to
  // the field. It arrives asynchronously, hence the polling.
  keepReason(run, 'typed there', 'Too loud')
  keepReason(run, 'said here', 'Then the storm', true)
  fireEvent.click(screen.getByRole('button', { name: 'Stop' }))
  await expect
    .poll(() => document.querySelector('[data-composer-editor]')!.textContent)
    .toBe('Then the storm')
})

test('a model picked for texts of the novel is marked, and forgotten unless that fails', async () => {
  const { listStyleProfileEntries: list, revokeStyleProfileEntry: revoke } = vi.mocked(quillVane)
  render(
    <ComposerModelMenu
      projectId="tides"
      model={{ providerId: 'Quick', modelId: 'Quick' }}
      isGone={false}
      recommendedId={null}
      choose={() => {}}
    />,
  )
  const toggle = async () => fireEvent.click(await screen.findByRole('button', { name: 'Quick' }))
  // Cuts each item down to its first word. An item that starts otherwise gives undefined and so
  // fails the comparison, which keeps unexpected rows from passing unnoticed.
  const items = () =>
    screen
      .getAllByRole('menuitem', { hidden: true })
      .map(({ textContent }) => /^(Deep|Quick|Forget)/.exec(textContent)?.[0])
  const forgetting = () => screen.findByRole('menuitem', { name: /^Forget this pick/, hidden: true })
  await screen.findByRole('button', { name: 'Quick' })
  // The kept picks are read only once the menu opens.
  expect(list).not.toHaveBeenCalled()

  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  revoke.mockRejectedValueOnce(new Error('The disk is full'))
  await toggle()
  fireEvent.click(await forgetting())
  // Waits until the entries have been read a second time before the menu is used again; the mock
  // still returns the pick, so its mark must still be there.
  await vi.waitFor(() => expect(list).toHaveBeenCalledTimes(2))
  await toggle()
  await forgetting()
  expect(items()).toEqual(['Deep', 'Forget', 'Quick'])

  // From here on the entry is gone for every read. Deep stays in the menu as a provider, but
  // without its "Forget" row.
  list.mockResolvedValue([])
  fireEvent.click(await forgetting())
  expect(revoke.mock.calls).toEqual([['pick'], ['pick']])
  await toggle()
  expect(items()).toEqual(['Deep', 'Quick'])
})
