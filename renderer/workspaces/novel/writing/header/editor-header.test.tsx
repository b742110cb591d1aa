/*
 * Renders the header for one chapter while the count still belongs to another, and checks that the
 * microphone stays disabled until the count of the shown chapter arrives. The rest of the
 * application's interface is replaced by one that answers nothing, so the other controls stay in
 * their first state.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import { createValueStore } from '../../../../editor/index.ts'
import { loadLanguage } from '../../../../shell/index.ts'
import type { CountedChapter } from '../pet/pet-follows-writing.tsx'
import type { EditorViewOptions } from '../use-editor-view-options.ts'
import { EditorHeader } from './editor-header.tsx'

/** There is a microphone, and nothing else is known yet. */
vi.mock('../../../../shell/quill-vane.ts', () => {
  // What is not in `known` becomes a function: one whose name begins with "on" answers with an
  // empty function to unsubscribe, any other with a promise that never settles.
  const waiting = (known: Record<string, unknown>) =>
    new Proxy(known, {
      get: (_, name: string) =>
        known[name] ?? (() => (name.startsWith('on') ? () => {} : new Promise(() => {}))),
    })
  // `voice` is wrapped too, so its other calls can be made without failing.
  return { quillVane: waiting({ voice: waiting({ isSupported: async () => ({ supported: true }) }) }) }
})

test('nobody can dictate into a chapter before its text is there', async () => {
  await loadLanguage('en-US')
  // Something has been counted, but for the chapter before: a count alone must not open the
  // microphone.
  const counted = createValueStore<CountedChapter | undefined>({ chapterId: 'earlier', count: 3 })
  render(
    <EditorHeader
      chapter={{ id: 'shown', projectId: 'tides', title: 'The lamp' } as OpenChapter}
      volumeTitle="Ebb"
      language="en-US"
      wordCount={createValueStore(0)}
      counted={counted}
      editorRef={{ current: null }}
      view={{} as EditorViewOptions}
      onViewChange={() => {}}
      onShowChapters={undefined}
      history={{ onCompare: () => {}, onRestore: () => {} }}
      onEditChapter={() => {}}
      onCopyForPlatform={() => {}}
      isReportOpen={false}
      onToggleReport={() => {}}
    />,
  )
  // The button has to be awaited, because the support for speech is answered by a promise.
  const microphone = await screen.findByRole<HTMLButtonElement>('button', { name: 'Dictation' })
  expect(microphone.disabled).toBe(true)
  // A count of 0 is meant: an empty chapter is ready as well, since only the id is compared.
  act(() => counted.set({ chapterId: 'shown', count: 0 }))
  expect(microphone.disabled).toBe(false)
})
