/*
 * Tests that the memory dialog loses neither what its author is writing nor what was written
 * elsewhere. The program behind it is replaced by one array in this module, and each change to
 * that is announced through scripted news, as a change from another window would be. The functions
 * for unsaved texts are the real ones, so tests can put a text there themselves and see what is
 * left of it.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import {
  dropUnsaved,
  keepUnsaved,
  loadAssistantTexts,
  readUnsaved,
  selectAccountStorage,
} from '../../../shell/index.ts'
import { UserMemoryManager } from './memory-manager.tsx'

/** What a new memory waits for until it is stored. */
let storing = Promise.resolve()
/**
 * Holds one memory at most, since `remember` replaces the whole array.
 */
let stored: { id: string; content: string; provenance: object }[] = []
/**
 * Vitest moves `vi.mock` above the imports, and its factory reads `news` when it runs; so this has
 * to be hoisted too and load its helper by a dynamic import.
 */
const news = await vi.hoisted(async () =>
  (await import('../../../shell/data/scripted-news.ts')).scriptedNews(),
)
const remember = (id: string, content: string) => {
  stored = [{ id, content, provenance: { actor: 'author', state: 'available', evidence: [] } }]
  news.tell(null, 'memories')
}
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    listUserMemories: async () => stored,
    updateUserMemory: async ({
      id,
      content,
      before,
    }: Record<'id' | 'content', string> & { before: object }) => {
      // An update has to name the memory that is stored. One that was deleted must come back
      // through createUserMemory instead.
      expect(stored).toMatchObject([{ id }])
      // Refuses when the change began from another text than the stored one: begun from 'No
      // dreams.', it conflicts once 'No dreams in the first chapter.' is stored.
      if ('content' in before && before.content !== stored[0]!.content)
        throw Object.assign(new Error('ALREADY_EXISTS'), { code: 'CONFLICT' })
      remember(id, content)
      return stored[0]
    },
    createUserMemory: async ({ content }: { content: string }) => {
      await storing
      // The limit is 20 characters: 'No dreams in any chapter.' has 25 and is refused, 'No
      // prophecies.' has 14 and passes.
      if (content.length > 20)
        throw Object.assign(new Error('单条记忆不能超过'), {
          details: { reason: 'memory_too_long', limit: 20 },
        })
      remember('made', content)
      return stored[0]
    },
    onDataChanged: news.onDataChanged,
    keepUnsavedTexts: async () => {},
  },
}))
beforeAll(loadAssistantTexts)
beforeEach(() => selectAccountStorage('lin'))
afterEach(cleanup)

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
/** As an author does who sees that it still works on what was pressed before. */
const save = async () => fireEvent.click(await screen.findByRole('button', { name: 'Save', busy: false }))

test('closing the dialog does not lose a memory that is half written', async () => {
  const onClose = vi.fn()
  render(<UserMemoryManager onClose={onClose} />)
  press('Add a memory')
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  fireEvent.change(field, { target: { value: 'No dreams' } })
  press('Close')
  await screen.findByText('Discard what you wrote?')
  press('Keep writing')
  expect(field.value).toBe('No dreams')
  expect(onClose).not.toHaveBeenCalled()

  press('Close')
  press('Discard')
  expect(onClose).toHaveBeenCalledOnce()
  // Mounting anew shows that the text is gone from where it was kept as well, not just from the
  // closed field.
  cleanup()
  render(<UserMemoryManager onClose={onClose} />)
  press('Add a memory')
  expect(screen.getByRole('textbox')).toHaveProperty('value', '')
})

test('whoever discards a memory leaves what another window has written since', async () => {
  render(<UserMemoryManager onClose={() => {}} />)
  press('Add a memory')
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'No dreams' } })
  const written = { changes: { content: 'No prophecies' }, before: { content: '' } }
  // Plays the other window: the same key gets another text after this dialog has written its own.
  keepUnsaved('quillVane_memory:new', written)
  press('Close')
  press('Discard')
  // Discarding may drop only the text that this dialog wrote itself.
  expect(readUnsaved('quillVane_memory:new')?.value).toEqual(written)
  dropUnsaved('quillVane_memory:new')
})

test('a memory that the program refuses says why, in the language of its author', async () => {
  render(<UserMemoryManager onClose={() => {}} />)
  press('Add a memory')
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'No dreams in any chapter.' } })
  await save()
  await screen.findByText('This memory is too long. Shorten it to 20 characters, or split it.')
  // No hook here empties the kept texts, so the test gives up its own; the next one would
  // otherwise open with it.
  press('Cancel')
})

test('a memory that was changed or deleted elsewhere loses neither that nor what the author writes', async () => {
  remember('wish', 'No dreams.')
  render(<UserMemoryManager onClose={() => {}} />)
  const write = async (text: string) => {
    fireEvent.click(await screen.findByRole('button', { name: 'Edit' }))
    fireEvent.change(screen.getByRole('textbox'), { target: { value: text } })
  }
  await write('No dreams, no prophecies.')
  act(() => remember('wish', 'No dreams in the first chapter.'))
  await save()
  await screen.findByText(/Written elsewhere: No dreams in the first chapter/)
  expect(stored).toMatchObject([{ content: 'No dreams in the first chapter.' }])
  // The first save only showed the other text. Now that the author has seen it, the second one
  // replaces it.
  await save()
  await screen.findByText('No dreams, no prophecies.', { selector: 'p' })

  await write('No prophecies.')
  // Emptied by hand, as `remember` always leaves a memory behind.
  stored = []
  act(() => news.tell(null, 'memories'))
  await save()
  await screen.findByText(/This memory was deleted elsewhere/)
  // The save after the deletion has only told the author and stored nothing.
  expect(stored).toEqual([])
  await save()
  await screen.findByText('No prophecies.', { selector: 'p' })
  // The id 'made' comes from createUserMemory alone, so the text was stored as a new memory and
  // not as an update.
  expect(stored).toMatchObject([{ id: 'made', content: 'No prophecies.' }])
})

test('nothing can be written into a memory that is being saved, or it would go with its field', async () => {
  let finish = () => {}
  // Holds createUserMemory back until `finish` is called, so that the time of saving lasts long
  // enough to look at the field.
  storing = new Promise((resolve) => (finish = resolve))
  render(<UserMemoryManager onClose={() => {}} />)
  press('Add a memory')
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  fireEvent.change(field, { target: { value: 'No dreams' } })
  await save()
  await expect.poll(() => field.disabled).toBe(true)
  finish()
  await screen.findByText('No dreams', { selector: 'p' })
})
