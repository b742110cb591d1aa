/*
 * Runs the settings of a novel and its edit dialog against a small store in memory, to check what
 * happens when something else changes the same data. The tests change the stored novel directly
 * and, where the page should learn of it, send news. The stored novel is not reset between tests,
 * so each one sets what it needs or builds on the initial values, and their order matters.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { loadAssistantTexts, selectAccountStorage } from '../../../shell/index.ts'
import { EditNovelDialog } from '../../new-novel/index.ts'
import { NovelSettings } from './novel-settings.tsx'

/**
 * Vitest moves vi.mock above the imports, so whatever its factory uses has to be created in
 * vi.hoisted.
 */
const news = await vi.hoisted(async () =>
  (await import('../../../shell/data/scripted-news.ts')).scriptedNews(),
)
/** What is stored. */
const novel = vi.hoisted(() => ({
  rules: '',
  record: { id: 'tides', title: 'Tides', genre: '', description: '' },
  memory: { id: 'lamp', content: 'The lamp is out.', visibleFromChapterId: 'gone' as string | null },
  chapters: [] as { id: string; orderIndex: number }[],
}))
vi.mock('../../../shell/quill-vane.ts', () => {
  // Carries the code by which a refused write is told from other failures.
  const conflict = () => Object.assign(new Error('ALREADY_EXISTS'), { code: 'CONFLICT' })
  return {
    quillVane: {
      onDataChanged: news.onDataChanged,
      keepUnsavedTexts: async () => {},
      getProjectInstructions: async () => ({ content: novel.rules }),
      upsertProjectInstructions: async ({
        content,
        before,
      }: {
        content: string
        before: { content?: string }
      }) => {
        // Refuses a write that started from another text: with 'Third person.' stored and an empty
        // text in before it throws, and with the same text in both it writes.
        if ('content' in before && before.content !== novel.rules) throw conflict()
        novel.rules = content
        // Tells the page that the novel changed, so that it reads the rules again.
        news.tell('tides', 'novels')
        return { content }
      },
      getNovelContents: async () => ({ loose: novel.chapters, volumes: [] }),
      listAgentMemories: async () => [
        { ...novel.memory, provenance: { actor: 'author', state: 'available', evidence: [] } },
      ],
      createAgentMemory: async (memory: object) => {
        // The defaults come first, so that a chapter given by the caller wins: without one the new
        // memory gets null, with 'rain' it keeps 'rain'.
        Object.assign(novel.memory, { id: 'made', visibleFromChapterId: null }, memory)
        news.tell('tides', 'memories')
        return novel.memory
      },
      // Takes before out of the change, so that it does not end up in the stored memory.
      updateAgentMemory: async ({ before: _before, ...change }: { before: object }) => {
        Object.assign(novel.memory, change)
        news.tell('tides', 'memories')
        return novel.memory
      },
      getProject: async () => novel.record,
      updateProjectMetadata: async ({ before, ...change }: { before: { description?: string } }) => {
        // Only a description that is sent along is compared; a change of the title alone passes.
        if ('description' in before && before.description !== novel.record.description) throw conflict()
        return Object.assign(novel.record, change)
      },
    },
  }
})
beforeAll(loadAssistantTexts)
// Unsaved texts are kept in localStorage, so words left by one test would open the editor in the
// next.
beforeEach(() => {
  localStorage.clear()
  selectAccountStorage('lin')
})
afterEach(cleanup)

/**
 * Waits for the button to appear and to be idle, so that a second press on Save does not fall into
 * the first one's run.
 */
const press = async (name: string) =>
  fireEvent.click(await screen.findByRole('button', { name, busy: false }))
const write = async (name: string, value: string) =>
  fireEvent.change(await screen.findByRole('textbox', { name }), { target: { value } })
/**
 * A copy, so that later changes to the stored novel do not reach the rendered component, as with a
 * page that has read it earlier.
 */
const record = () => ({ ...novel.record }) as ProjectRecord

test('rules that are half written outlast a look at another section, and meet what was saved meanwhile', async () => {
  render(<NovelSettings project={record()} />)
  await press('Write rules')
  await write('Writing rules', 'No dreams.')
  await press('Project memory')
  await press('Writing rules')
  // The editor was taken away with its section, so the text can only come from the unsaved words.
  expect(await screen.findByRole('textbox', { name: 'Writing rules' })).toHaveProperty('value', 'No dreams.')

  // Changes the rules behind the open editor, which still holds 'No dreams.'.
  novel.rules = 'Third person.'
  act(() => news.tell('tides', 'novels'))
  await press('Save')
  await screen.findByText(/Written elsewhere: Third person/)
  expect(novel.rules).toBe('Third person.')
  // The author has now seen the other version, so this save may replace it.
  await press('Save')
  await screen.findByText('The writing rules were saved.')
  expect(novel.rules).toBe('No dreams.')
})

test('rules that were edited are only given up when their author says so', async () => {
  novel.rules = 'Third person.'
  render(<NovelSettings project={record()} />)
  await press('Writing rules')
  await press('Edit')
  await write('Writing rules', 'First person.')
  await press('Cancel')
  await press('Keep writing')
  expect(screen.getByRole('textbox', { name: 'Writing rules' })).toHaveProperty('value', 'First person.')
  await press('Cancel')
  await press('Discard')
  await screen.findByText('Third person.')
  // With nothing typed, Cancel closes the editor without a question. It also shows that the
  // discarded words did not come back.
  await press('Edit')
  await press('Cancel')
  await screen.findByText('Third person.')
})

test('rules that were only looked at take back nothing that was saved meanwhile', async () => {
  novel.rules = 'Third person.'
  render(<NovelSettings project={record()} />)
  await press('Writing rules')
  await press('Edit')
  // The editor was opened on 'Third person.' and nothing is typed, so saving must leave this text
  // alone.
  novel.rules = 'First person.'
  act(() => news.tell('tides', 'novels'))
  await press('Save')
  await screen.findByText('First person.')
  expect(novel.rules).toBe('First person.')
})

// Relies on the initial memory, whose chapter 'gone' is not in the empty list of chapters.
test('a memory whose chapter is gone says so, and holds from the start once it is saved', async () => {
  render(<NovelSettings project={record()} />)
  await press('Project memory')
  await screen.findByText(/The chapter from which it holds was deleted/)
  await press('Edit')
  await press('Save')
  // Polls because the text has to disappear, and findByText can only wait for something to appear.
  await expect.poll(() => screen.queryByText(/was deleted/)).toBeNull()
  expect(novel.memory).toMatchObject({ content: 'The lamp is out.', visibleFromChapterId: null })
})

test('a memory that was deleted while its author wrote it anew still holds from its chapter on', async () => {
  novel.chapters = [{ id: 'rain', orderIndex: 7 }]
  Object.assign(novel.memory, { id: 'thief', visibleFromChapterId: 'rain' })
  render(<NovelSettings project={record()} />)
  await press('Project memory')
  await screen.findByText(/7/)
  await press('Edit')
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Wren is the thief.' } })
  // With another id in the store, the memory 'thief' that is being edited no longer exists, as if
  // it had been deleted elsewhere.
  novel.memory.id = 'another'
  await press('Save')
  await screen.findByText(/deleted elsewhere/)
  // The first save only reports the loss. The second creates a new memory, which must take over
  // the chapter 'rain' from the old one.
  await press('Save')
  await expect.poll(() => novel.memory.id).toBe('made')
  expect(novel.memory).toMatchObject({ content: 'Wren is the thief.', visibleFromChapterId: 'rain' })
})

test('a new title takes back nothing that the assistant has written of the novel meanwhile', async () => {
  const onClose = vi.fn()
  render(<EditNovelDialog project={record()} onClose={onClose} />)
  await write('Title', 'High tides')
  // The dialog still holds the empty description. Sending it along with the title would be refused
  // by the store above, so the test passes only if the title goes alone.
  novel.record.description = 'A lamp, and who lights it.'
  await press('Save')
  await expect.poll(() => onClose).toHaveBeenCalled()
  expect(novel.record).toMatchObject({ title: 'High tides', description: 'A lamp, and who lights it.' })
})
