/*
 * Tests the volume outline as its author meets it: fields are opened, typed into and left while
 * the stored novel changes underneath. The hoisted `novel` object is the store, the mocked
 * `quillVane` reads and writes it, and `news` tells the view that something has changed. A promise
 * in `novel.held` delays the answers to updates, so a test can type or delete between a save and
 * its answer. Single cases come first, then a property test plays random steps in two windows, and
 * the last tests cover lengths and the choice of a volume.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import fc from 'fast-check'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ChapterOutline, ProjectRecord } from '../../../../shared/novel/index.ts'
import {
  flushEditorsForUpdate,
  keepUnsaved,
  loadLanguage,
  selectAccountStorage,
  useAppStore,
} from '../../../shell/index.ts'
import { chapterTextKeys } from './text-keys.ts'
import { VolumeOutline } from './volume-outline.tsx'

/**
 * Loaded within `vi.hoisted` because the mock of `quillVane` below already needs it, before the
 * ordinary imports have run.
 */
const news = await vi.hoisted(async () =>
  (await import('../../../shell/data/scripted-news.ts')).scriptedNews(),
)
// The outline is rendered without a router around it, so navigating is replaced by a function that
// does nothing.
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => () => {} }))
type Chapter = Pick<ChapterOutline, 'id' | 'title' | 'outlineSummary'> & { wordCount?: number }
/** What is stored, and answers that wait until the test lets them go. */
const novel = vi.hoisted(() => ({
  chapters: [] as Chapter[],
  /** In a volume of its own. */
  later: [] as Chapter[],
  volume: { id: 'v', projectId: 'tides', title: 'Ebb', summary: '' as string | null },
  held: undefined as Promise<void> | undefined,
  /** All that was ever stored. */
  written: [] as unknown[],
  /** Which summary has taken the place of which. */
  replaced: [] as { old: string; text: string }[],
}))
vi.mock('../../../shell/quill-vane.ts', () => {
  const conflict = () => Object.assign(new Error('ALREADY_EXISTS'), { code: 'CONFLICT' })
  // The default is taken at each call, so chapters replaced by a test are seen. A chapter's own
  // `wordCount` wins over 1200, while its place always follows from its position: after a deletion
  // the rest move up.
  const rows = (chapters = novel.chapters) =>
    chapters.map((chapter, index) => ({
      wordCount: 1200,
      ...chapter,
      orderIndex: index + 1,
      povType: 'unset',
      povAssetId: null,
    }))
  return {
    quillVane: {
      onDataChanged: news.onDataChanged,
      keepUnsavedTexts: async () => {},
      listAssets: async () => [],
      listOutlineNodes: async () => [novel.volume],
      // The second volume exists as long as `later` has chapters, so most tests see a single
      // volume.
      getNovelContents: async () => ({
        loose: [],
        volumes: [
          { volume: { ...novel.volume, chapterCount: rows().length }, chapters: rows() },
          ...(novel.later.length
            ? [{ volume: { ...novel.volume, id: 'w', title: 'Flood' }, chapters: rows(novel.later) }]
            : []),
        ],
      }),
      listVolumeChapters: async ({ volumeId }: { volumeId: string }) =>
        rows(volumeId === 'w' ? novel.later : novel.chapters),
      getChapterSummary: async ({ id }: { id: string }) =>
        rows().find((chapter) => chapter.id === id) ?? null,
      // Refuses to write when a field named in `before` is no longer as the caller knew it. Any
      // update, even a refused one, first waits for `held`.
      updateChapter: async ({
        id,
        before,
        ...change
      }: Partial<Chapter> & { id: string; before: Partial<Chapter> }) => {
        // Waits before it looks up the chapter. What counts is the state when the answer is let
        // go, so a text changed or a chapter deleted during the wait is noticed.
        await novel.held
        const stored = novel.chapters.find((chapter) => chapter.id === id)
        if (!stored) throw new Error('UNKNOWN')
        for (const [field, known] of Object.entries(before))
          if (known !== undefined && known !== stored[field as keyof Chapter]) throw conflict()
        // Noted before the assignment below, which overwrites the old summary.
        if (change.outlineSummary)
          novel.replaced.push({ old: stored.outlineSummary, text: change.outlineSummary })
        Object.assign(stored, change)
        novel.written.push(...Object.values(change))
        // A save is told like any other change, so the window that wrote it also has to recognise
        // its own words.
        news.tell(null, 'outline')
        return { ...stored }
      },
    },
  }
})

const show = (id = 'tides') => render(<VolumeOutline project={{ id, language: 'en-US' } as ProjectRecord} />)
/** Somebody else has written it. */
const elsewhere = (write: () => void) =>
  act(async () => {
    write()
    // Told after the write, so that a view reading again on the news finds the new state.
    news.tell(null, 'outline')
  })
const open = async (text: string | RegExp) =>
  fireEvent.click(await screen.findByRole('button', { name: text }))
/**
 * Throws unless exactly one field of that name is open, so each helper built on it also checks
 * that.
 */
const field = (name = 'Chapter outline') => screen.getByRole<HTMLTextAreaElement>('textbox', { name })
const type = (text: string, name?: string) => fireEvent.change(field(name), { target: { value: text } })
/**
 * A real blur, which takes the focus away from the element. `fireEvent.blur` sends just the event
 * and leaves the focus where it is, as when another window is looked at.
 */
const leave = (name?: string) => act(async () => field(name).blur())

beforeAll(() => loadLanguage('en-US'))
// `written` and `replaced` are not emptied here; the property test clears `replaced` for each play
// and uses texts that differ from play to play.
beforeEach(() => {
  localStorage.clear()
  selectAccountStorage('lin')
  useAppStore.setState({ outlineVolumeId: null, selectedChapterId: null })
  novel.held = undefined
  novel.later = []
  novel.chapters = [
    { id: 'a', title: 'The lamp', outlineSummary: 'Wren lights it.' },
    { id: 'b', title: 'The storm', outlineSummary: 'It goes out.' },
  ]
})
afterEach(cleanup)

test('a text is saved when its author leaves it, and what they type meanwhile is saved as well', async () => {
  show()
  await open('Wren lights it.')
  type('Wren lights the lamp.')
  let answer = () => {}
  // A promise runs its executor at once, so `answer` is the real resolver by the end of this line.
  novel.held = new Promise((resolve) => (answer = resolve))
  await leave()
  await open('Wren lights the lamp.')
  type('Nobody lights the lamp.')
  // The first save is answered while newer words stand in the open field; they must not be
  // replaced by the older ones.
  await act(async () => answer())
  expect(field().value).toBe('Nobody lights the lamp.')
  await leave()
  await screen.findByText('Saved')
  expect(novel.chapters[0]!.outlineSummary).toBe('Nobody lights the lamp.')

  // Whoever writes faster than it is saved is no stranger to their own words.
  novel.held = new Promise((resolve) => (answer = resolve))
  // Both saves wait on the same promise. The full stop in the pattern picks the summary and not
  // the title 'The lamp'. The second save must not take the first for somebody else's text.
  for (const text of ['The lamp is out.', 'The lamp burns.']) {
    fireEvent.click(screen.getByRole('button', { name: /lamp.*\.$/ }))
    type(text)
    await leave()
  }
  await act(async () => answer())
  await expect.poll(() => novel.chapters[0]!.outlineSummary).toBe('The lamp burns.')
  expect(screen.queryByText(/changed elsewhere/)).toBeNull()
})

test('a text that was changed elsewhere meanwhile is not written over: both stand there until one is kept', async () => {
  show()
  await open('Wren lights it.')
  type('Wren breaks it.')
  await elsewhere(() => (novel.chapters[0]!.outlineSummary = 'The wind lights it.'))
  expect(field().value).toBe('Wren breaks it.')
  await leave()
  await screen.findByText(/changed elsewhere/)
  await screen.findByText('The wind lights it.')
  // The other text has been shown by now, so the author may replace it.
  await open('Keep mine')
  await screen.findByText('Saved')
  expect(novel.chapters[0]!.outlineSummary).toBe('Wren breaks it.')

  await open('Wren breaks it.')
  // Once decided, the conflict is over: the next edit is saved without a question.
  type('Wren mends it.')
  await leave()
  await screen.findByText('Wren mends it.')
  expect(novel.chapters[0]!.outlineSummary).toBe('Wren mends it.')
  expect(screen.queryByText(/changed elsewhere/)).toBeNull()
})

test('an open field that was asked to save replaces nothing its author has not seen', async () => {
  const { unmount } = show()
  await open('Wren lights it.')
  type('Wren breaks it.')
  await elsewhere(() => (novel.chapters[0]!.outlineSummary = 'The wind lights it.'))
  await act(() => flushEditorsForUpdate())
  // Asked twice on purpose: the refusal of the first attempt must not make the second one treat
  // the unseen text as known.
  await act(() => flushEditorsForUpdate())
  expect(field().value).toBe('Wren breaks it.')
  unmount()
  // The outline is mounted anew, so the unsaved words have to come back from what was kept, beside
  // the stored text.
  show()
  await screen.findByText('The wind lights it.')
  await open('Wren breaks it.')
  // Changes the text again after the field was opened. The author saw 'The wind lights it.', not
  // this one, so the save must still be refused.
  await elsewhere(() => (novel.chapters[0]!.outlineSummary = 'Nobody lights it.'))
  type('Wren mends it.')
  await act(() => flushEditorsForUpdate())
  await leave()
  await screen.findByText('Nobody lights it.')
  expect(novel.chapters[0]!.outlineSummary).toBe('Nobody lights it.')

  await open('Wren mends it.')
  type('Wren lights it again.')
  await leave()
  await screen.findByText('Saved')
  expect(novel.chapters[0]!.outlineSummary).toBe('Wren lights it again.')
})

test('a look at another window leaves an open field as it is: its caret, a blank, and a title yet to come', async () => {
  show()
  await open('It goes out.')
  const summary = field()
  type('It goes out. ')
  summary.setSelectionRange(3, 7)
  // The event alone: the element remains `document.activeElement`, which tells a look at another
  // window from leaving the field.
  fireEvent.blur(summary)
  await act(() => flushEditorsForUpdate())
  fireEvent.focus(summary)
  // The trailing blank and the selection from 3 to 7 would be lost if the text were trimmed or the
  // field rebuilt on such a blur.
  expect([summary.value, summary.selectionStart, summary.selectionEnd]).toEqual(['It goes out. ', 3, 7])
  await leave()

  await open('The storm')
  type('', 'Chapter title')
  fireEvent.blur(field('Chapter title'))
  expect(field('Chapter title').value).toBe('')
  // Now the field is really left, and the empty title gives way to the stored one.
  await leave('Chapter title')
  await screen.findByRole('button', { name: 'The storm' })
})

test('a field stays open when its chapter is deleted elsewhere, and its words can still be copied', async () => {
  show()
  await open('It goes out.')
  const opened = field()
  await elsewhere(() => novel.chapters.pop())
  await screen.findByText(/deleted elsewhere/)
  type('It never goes out.')
  // The same element and not an equal one: a field mounted anew would lose caret and focus.
  expect(field()).toBe(opened)
  expect(document.activeElement).toBe(opened)
  await leave()
  await screen.findByText('It never goes out.')
  await open('Discard')
  expect(screen.queryByText('It never goes out.')).toBeNull()
})

test('a field that is taken away, and one that is asked to save, hand over what they hold', async () => {
  const { unmount } = show()
  await open('The lamp')
  type('The lantern', 'Chapter title')
  await act(() => flushEditorsForUpdate())
  expect(novel.chapters[0]!.title).toBe('The lantern')
  // Typed after the flush and never left, so it is the unmounting that has to save it.
  type('The lighthouse', 'Chapter title')
  unmount()
  await expect.poll(() => novel.chapters[0]!.title).toBe('The lighthouse')
})

test('whoever asks for all to be saved gets no half word, and waits for a field that was left just now', async () => {
  show()
  await open('It goes out.')
  fireEvent.compositionStart(field())
  // A composition is still open, so this is half a word. The flush must pass it over and leave the
  // stored text alone.
  type('It goes ji')
  await act(() => flushEditorsForUpdate())
  expect(novel.chapters[1]!.outlineSummary).toBe('It goes out.')
  fireEvent.compositionEnd(field())
  type('It goes on.')
  let answer = () => {}
  novel.held = new Promise((resolve) => (answer = resolve))
  await leave()
  // Reads the stored text as soon as the flush is done. Were the flush not to wait for the save
  // begun by leaving, it would still find 'It goes out.'.
  const found = flushEditorsForUpdate().then(() => novel.chapters[1]!.outlineSummary)
  // Lets one round of timers pass, so a flush that ends too early has the chance to do so before
  // the answer is let go.
  await act(() => new Promise((resolve) => setTimeout(resolve)))
  await act(async () => answer())
  expect(await found).toBe('It goes on.')
})

test('Enter and Escape end a title, and leave the keyboard on it; an empty title is none', async () => {
  show()
  await open('The lamp')
  type('The lantern', 'Chapter title')
  fireEvent.keyDown(field('Chapter title'), { key: 'Enter' })
  await expect.poll(() => document.activeElement?.textContent).toBe('The lantern')
  await open('The lantern')
  type(' ', 'Chapter title')
  // During a composition Escape belongs to the input method. The field must stay open, or the next
  // line would not find it.
  fireEvent.keyDown(field('Chapter title'), { key: 'Escape', isComposing: true })
  await leave('Chapter title')
  await screen.findByRole('button', { name: 'The lantern' })
  expect(novel.chapters[0]!.title).toBe('The lantern')
})

test('what was written before a crash is offered again', async () => {
  // `before` equals the stored summary, so nobody else has changed it, and keeping the words can
  // write them.
  const kept = { changes: { text: 'It burns.' }, before: { text: 'It goes out.' } }
  keepUnsaved(chapterTextKeys('b').outlineSummary, kept)
  show('crashed')
  await screen.findByText(/but not saved/)
  await open('Keep mine')
  await expect.poll(() => novel.chapters[1]!.outlineSummary).toBe('It burns.')
})

test('a volume that holds unsaved words is opened, and says so beside another', async () => {
  novel.later = [{ id: 'c', title: 'The flood', outlineSummary: 'Water rises.' }]
  const kept = { changes: { text: 'Water falls.' }, before: { text: 'Water rises.' } }
  keepUnsaved(chapterTextKeys('c').outlineSummary, kept)
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView')
  show('flooded')
  const words = await screen.findByText('Water falls.')
  // `contexts` holds the element each call was made on; the list item with the unsaved words must
  // be among them.
  expect(scroll.mock.contexts).toContain(words.closest('li'))
  await open(/^Ebb/)
  await screen.findByText('Wren lights it.')
  await screen.findByRole('button', { name: /^Flood.*Not saved/ })
})

test('undecided words wait in their own volume, and are gone only with their chapter', async () => {
  novel.later = [{ id: 'c', title: 'The flood', outlineSummary: 'Water rises.' }]
  show()
  await open('Wren lights it.')
  type('Wren breaks it.')
  await elsewhere(() => (novel.chapters[0]!.outlineSummary = 'The wind lights it.'))
  await leave()
  await screen.findByText(/changed elsewhere/)

  await open(/^Flood/)
  await screen.findByText('Water rises.')
  expect(screen.queryByText('Wren breaks it.')).toBeNull()
  // Deletes the chapter with the undecided words while the other volume is shown; the notice must
  // wait for the volume it belongs to.
  await elsewhere(() => novel.chapters.shift())
  expect(screen.queryByText(/deleted elsewhere/)).toBeNull()

  await open(/^Ebb/)
  await screen.findByText(/deleted elsewhere/)
  await screen.findByText('Wren breaks it.')
})

test('whatever two windows write at once, and however late the answers come, no text is lost or replaced unseen', async () => {
  const chapter = fc.nat(1)
  // Writing has a weight of 6 against 1 for the other kinds together, so about six steps in seven
  // are writes. Their tuple holds the kind, the chapter, the window, whether the answer is held
  // back, and whether somebody else writes in between.
  const step = fc.oneof(
    { weight: 6, arbitrary: fc.tuple(fc.constant('write'), chapter, fc.nat(1), fc.boolean(), fc.boolean()) },
    fc.tuple(fc.constantFrom('rewrite', 'keep', 'answer', 'delete'), chapter),
  )
  let runs = 0
  const play = async (steps: [string, number, number?, boolean?, boolean?][]) => {
    // All plays run inside one test, so `afterEach` does not clear the screen between them.
    cleanup()
    localStorage.clear()
    useAppStore.setState({ outlineVolumeId: null })
    const titles = ['The lamp', 'The storm']
    novel.chapters = titles.map((title) => ({ id: title, title, outlineSummary: 'Nothing yet.' }))
    const project = { id: `windows ${++runs}`, language: 'en-US' } as ProjectRecord
    // Both windows live in one document and share its local storage. Their containers are kept to
    // look into each separately.
    const windows = [0, 1].map(() => render(<VolumeOutline project={project} />).container)
    for (const window of windows) await within(window).findAllByText('Nothing yet.')
    let answer = () => {}
    const letGo = () =>
      act(async () => {
        // Cleared first, so that saves begun after the answer no longer wait.
        novel.held = undefined
        answer()
      })
    /** What each author has written last, and not taken back. */
    const latest = new Map<string, string>()
    const writers = new Map<string, number>()
    // Gathers all that each window has ever shown, and so what its author may have read before
    // replacing it.
    const seen = windows.map(() => '')
    const look = () => {
      for (const [window, { textContent }] of windows.entries()) seen[window] += textContent
    }
    novel.replaced = []
    for (const [index, [what, number, who = 0, isLate, isInterrupted]] of steps.entries()) {
      look()
      const title = titles[number]!
      // Step and run make each text unique, such as 'write 3 of 12', so finding it again proves
      // which step it came from.
      const text = `${what} ${index} of ${runs}`
      if (what === 'write') {
        const name = within(windows[who]!)
          .queryAllByRole('button', { name: title })
          .find(({ title: hint }) => hint === 'Click to edit')
        // Within a chapter's list item the first such button is the title and the second the
        // summary.
        const summary = name?.closest('li')?.querySelectorAll('button[title="Click to edit"]')[1]
        // The chapter may be deleted, or its summary may not be open to editing at the moment; the
        // step is then passed over.
        if (!summary) continue
        await act(async () => fireEvent.click(summary))
        type(text)
        // A second late write joins the promise already waiting, so one answer lets all of them
        // go.
        if (isLate) novel.held ??= new Promise((resolve) => (answer = resolve))
        latest.set(`${who} ${title}`, text)
        writers.set(text, who)
        if (isInterrupted) {
          const chapter = novel.chapters.find(({ id }) => id === title)
          await elsewhere(() => chapter && (chapter.outlineSummary = `assistant ${index} of ${runs}`))
          // Not awaited: the flush may wait for an answer that a later step lets go, and the play
          // would stand still.
          await act(async () => void flushEditorsForUpdate())
        }
        await leave()
      }
      // Looked up by id, because a deletion shifts the positions.
      const stored = novel.chapters.find(({ id }) => id === title)
      if (what === 'rewrite' && stored) await elsewhere(() => (stored.outlineSummary = text))
      // Here the number is a position in what is left. After chapter 0 is deleted, a second 0
      // deletes the other one, and a 1 deletes nothing.
      if (what === 'delete') await elsewhere(() => novel.chapters.splice(number, 1))
      if (what === 'keep')
        await act(async () => {
          // Looks once more before the click, since the author decides on what stands there now.
          look()
          screen.queryAllByRole('button', { name: 'Keep mine' })[0]?.click()
        })
      if (what === 'answer') await letGo()
    }
    // Lets the remaining saves finish; otherwise their texts would be judged too early.
    await letGo()
    // A text counts as lost when it was never stored and stands nowhere on the screen. One that
    // was stored and later replaced is not lost.
    const lost = () =>
      [...latest.values()].filter(
        (text) => !novel.written.includes(text) && !document.body.textContent.includes(text),
      )
    await expect.poll(lost).toEqual([])
    // A replacement is allowed when the old text was the writer's own or had appeared in their
    // window. The writer of a summary by the assistant is undefined, so it must have been seen.
    const unseen = novel.replaced.filter(({ old, text }) => {
      const writer = writers.get(text)!
      return writers.get(old) !== writer && !seen[writer]!.includes(old)
    })
    expect(unseen).toEqual([])
  }
  await fc.assert(fc.asyncProperty(fc.array(step, { maxLength: 8 }), play), { numRuns: 40 })
})

test('the lengths follow what is written while the plan is open', async () => {
  show()
  await screen.findByText(/2,400 words/)
  // The chapters then have 1200 and 1300 words, and the total has to move from 2,400 to 2,500.
  novel.chapters[1]!.wordCount = 1300
  act(() => news.tell('tides', 'prose'))
  await screen.findByText('1,300 words')
  await screen.findByText(/2,500 words/)
})

test('where the rail has no room, the volumes are chosen from a list', async () => {
  novel.later = [{ id: 'c', title: 'The flood', outlineSummary: 'Water rises.' }]
  show()
  fireEvent.click(await screen.findByRole('combobox', { name: 'Volumes' }))
  fireEvent.click(await screen.findByRole('option', { name: 'Flood' }))
  await screen.findByText('Water rises.')
})

test('a click on the shown volume folds its chapters, so that the next volume is near', async () => {
  novel.later = [{ id: 'c', title: 'The flood', outlineSummary: '' }]
  show()
  const rail = within(await screen.findByRole('navigation'))
  const rows = () => rail.getAllByRole('button').map(({ textContent }) => textContent)
  // The text of each button runs together: a volume is its title and its number of chapters, a
  // chapter its number and its title. The volume that is not shown lists no chapters.
  expect(rows()).toEqual(['Ebb2', '1The lamp', '2The storm', 'Flood1'])
  fireEvent.click(rail.getByRole('button', { name: /^Ebb/ }))
  expect(rows()).toEqual(['Ebb2', 'Flood1'])
  fireEvent.click(rail.getByRole('button', { name: /^Ebb/ }))
  expect(rows()).toHaveLength(4)
})
