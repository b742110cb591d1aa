/*
 * Checks what the composer does with a book that is dropped on it or referenced in its message.
 * The composer is the real one, while quillVane is a mock that by default stages any file as the
 * same book of one chapter. show stores the unsent parts and renders, drop builds on it and fires
 * the event, and the results are read from the screen, the mock's calls and readUnsent. Each test
 * has its own session id, so no unsent text reaches another test.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AssistantScope } from '../../../../shared/assistant/index.ts'
import { BOOK_TITLE_MAX_CHARS } from '../../../../shared/research/index.ts'
import { loadAssistantTexts, loadLanguage, quillVane, selectAccountStorage } from '../../../shell/index.ts'
import { useAiAssistantStore } from '../../assistant-store.ts'
import { type ComposerPart, serializeComposerParts } from '../../message/index.ts'
import { AgentRunRegistryContext, type AgentRunRegistry, NO_SESSION_SNAPSHOT } from '../../runs/index.ts'
import { Composer } from '../composer.tsx'
import { keepUnsent, readUnsent } from '../unsent.ts'

const chapters = [{ ordinal: 0, title: 'The Lamp', charCount: 1200, excerpt: 'It went out.' }]
const found = { stagingId: 'st', format: 'epub', structure: 'chapters', charCount: 1200, chapters } as const
const book = { id: 'b', revisionId: 'r', title: 'The Ferry' }

// Vitest hoists this call above the constants, so found and book may be read only inside the
// functions, not while the factory itself runs.
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    attachments: { list: async () => [], save: vi.fn(async () => ({ status: 'research_required' })) },
    stageReferenceSource: vi.fn(async () => ({ status: 'ready', preview: found })),
    commitReferenceSource: vi.fn(async () => book),
    discardReferenceStage: vi.fn(async () => {}),
    areWordsOwn: async () => true,
    // True as soon as there is a revision to compare with, which is the case once the book has
    // been imported in the test of the long message.
    areLongWordsStored: async ({ revisionIds }: { revisionIds: string[] }) => revisionIds.length > 0,
    cancelReferenceStage: vi.fn(async () => {}),
    keepUnsavedTexts: async () => {},
    listInvocableCommands: async () => [],
    // Subscriptions return an empty function because callers expect one with which to unsubscribe.
    onDataChanged: () => () => {},
    onAiAssistantRunSummariesChanged: () => () => {},
    listAiAssistantRunSummaries: async () => [],
    onModelProvidersChanged: () => () => {},
    listWorkloadModelProfiles: async () => [],
    onAiAssistantSessionUpdated: () => () => {},
    listAiAssistantSessionGroups: async () => [],
  },
}))

beforeEach(async () => {
  selectAccountStorage('mei')
  // The tests find buttons and notices by their English words, so the language is set and its
  // texts are loaded before anything renders.
  localStorage.setItem('quillVane_language', 'en-US')
  await loadLanguage('en-US')
  await loadAssistantTexts()
})
afterEach(() => {
  cleanup()
  // Forgets recorded calls but keeps the implementations given above. Without it,
  // not.toHaveBeenCalled would also see the calls of earlier tests.
  vi.clearAllMocks()
})

/**
 * Has just these three methods, and the cast hides the rest from the type check. A further method
 * that the composer comes to call must be added here.
 */
const registry = {
  subscribe: () => () => {},
  ensureSession: async () => {},
  getSnapshot: () => NO_SESSION_SNAPSHOT,
} as unknown as AgentRunRegistry

function show(sessionId: string, parts: ComposerPart[], scope: AssistantScope = { scopeType: 'global' }) {
  // Has to come before rendering, so that the composer finds the parts when it mounts.
  keepUnsent(sessionId, parts)
  return render(
    <AgentRunRegistryContext value={registry}>
      <Composer sessionId={sessionId} scope={scope} centered persistDraft={async () => {}} />
    </AgentRunRegistryContext>,
  )
}

function drop(sessionId: string, text: string, ...names: string[]): void {
  const { container } = show(sessionId, [{ kind: 'text', text }])
  // The content does not matter, since staging is mocked. Only the names and the number of files
  // differ between tests.
  const files = names.map((name) => new File(['It went out.'], name))
  const field = container.querySelector('[data-composer-editor]')!
  fireEvent.drop(field, { dataTransfer: { types: ['Files'], files } })
}

test('a file dropped beside "/deconstruct" is the book: its chapters are shown, and the message points at it', async () => {
  drop('s', '/deconstruct', 'The Ferry.epub')
  await screen.findByText('The Lamp')
  fireEvent.change(screen.getByLabelText('Author'), { target: { value: 'Ann Lee' } })
  fireEvent.click(screen.getByRole('button', { name: 'Import' }))
  await waitFor(() => expect(serializeComposerParts(readUnsent('s'))).toBe('/deconstruct @The Ferry'))
  // The staged preview has no title, so this one comes from the file name without its ending.
  expect(quillVane.commitReferenceSource).toHaveBeenCalledWith({
    stagingId: 'st',
    title: 'The Ferry',
    bookAuthor: 'Ann Lee',
  })
  expect(quillVane.attachments.save).not.toHaveBeenCalled()
})

test('a file may have a longer name than any book', async () => {
  // Ten characters repeated 25 times make a name of 250 before the ending.
  drop('long', '/deconstruct', `${'The Ferry '.repeat(25)}.epub`)
  await screen.findByText('The Lamp')
  fireEvent.click(screen.getByRole('button', { name: 'Import' }))
  await waitFor(() => expect(quillVane.commitReferenceSource).toHaveBeenCalled())
  const [{ title }] = vi.mocked(quillVane.commitReferenceSource).mock.lastCall!
  expect(title.length).toBeLessThanOrEqual(BOOK_TITLE_MAX_CHARS)
})

test('a book that was brought before goes on under its name', async () => {
  const known = { revisionId: 'r', title: 'The Old Ferry', bookAuthor: 'Ann Lee' }
  const preview = { ...found, chapters, known }
  // Applies to the next staging only; after that the default answer holds again.
  vi.mocked(quillVane.stageReferenceSource).mockResolvedValueOnce({ status: 'ready', preview })
  drop('known', '/deconstruct', 'ferry.epub')
  await screen.findByDisplayValue('The Old Ferry')
  fireEvent.click(screen.getByRole('button', { name: 'Import' }))
  await waitFor(() =>
    expect(quillVane.commitReferenceSource).toHaveBeenCalledWith({
      stagingId: 'st',
      title: 'The Old Ferry',
      bookAuthor: 'Ann Lee',
      reattachRevisionId: 'r',
    }),
  )
})

test('while the conversation takes a book apart, a file is one, whatever the message says', async () => {
  drop('later', 'go on', 'ferry.epub')
  await screen.findByText('The Lamp')
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  // Cancelling gives up the staged file and leaves the text as it was, without a reference.
  await waitFor(() => expect(quillVane.discardReferenceStage).toHaveBeenCalledWith({ stagingId: 'st' }))
  expect(serializeComposerParts(readUnsent('later'))).toBe('go on')
})

test('several books at once are none', async () => {
  drop('several', '/deconstruct ', 'a.epub', 'b.epub')
  await screen.findByText('One book at a time: choose a single file.')
  // Two files are turned down before staging, so nothing is left to discard.
  expect(quillVane.stageReferenceSource).not.toHaveBeenCalled()
})

test('before a long message is sent, its author reads that it will not be stored, until there is a book to compare it with', async () => {
  // The question has 19 characters and is repeated 60 times, which makes 1140 beside the command.
  drop('wish', `/deconstruct ${'How does he do it? '.repeat(60)}`, 'ferry.epub')
  await screen.findByText(/it isn’t stored/)
  fireEvent.click(await screen.findByRole('button', { name: 'Import' }))
  // queryByText gives null where getByText would throw, so the absence of the notice can be
  // awaited.
  await waitFor(() => expect(screen.queryByText(/it isn’t stored/)).toBeNull())
})

test('in a novel no book is taken apart: the message goes with its book to where that is possible', async () => {
  const ref = { type: 'research_source', sourceId: 'b', revisionId: 'r', label: 'The Ferry' } as const
  const parts: ComposerPart[] = [
    { kind: 'text', text: '/deconstruct ' },
    { kind: 'tag', ref },
    { kind: 'text', text: ' How does it begin?' },
  ]
  const { container } = show('novel', parts, { scopeType: 'project', projectId: 'p' })
  fireEvent.keyDown(container.querySelector('[data-composer-editor]')!, { key: 'Enter' })
  // Enter has sent nothing yet: the parts stay with the novel's conversation, unchanged.
  expect(readUnsent('novel')).toEqual(parts)
  fireEvent.click(await screen.findByRole('button', { name: 'Go on in a new conversation' }))
  const { paneRequest, consumeComposerPrefill } = useAiAssistantStore.getState()
  expect(paneRequest).toEqual({ kind: 'draft', scope: { scopeType: 'global' } })
  const message = consumeComposerPrefill('new')
  // The tag has moved from the text to the references, and the spaces on both sides of it remain,
  // hence two in a row.
  expect(message).toMatchObject({ text: '/deconstruct  How does it begin?', references: [ref] })
  // The old conversation lets go of its parts only when this is called, so the message is not lost
  // before the new one has taken it.
  message?.onTaken?.()
  expect(readUnsent('novel')).toEqual([])
})
