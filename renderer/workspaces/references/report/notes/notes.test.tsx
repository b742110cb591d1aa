/*
 * Checks how a report's text is drawn and how the notes on it are anchored, edited, kept and
 * saved. The drawing tests render Markdown in a report context and compare the DOM with the text
 * map that anchors count in. The others drive the editor and the drawer against a mocked interface
 * whose stored notes each test holds in a variable, with scripted news standing for changes made
 * elsewhere. Unsaved notes outlive a component, so the tests use different report ids.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ReportNote } from '../../../../../shared/research/index.ts'
import { loadAssistantTexts, loadLanguage, selectAccountStorage } from '../../../../shell/index.ts'
import { glossaryOf, ReportDocumentContext } from '../markdown/report-document.ts'
import { ReportMarkdown } from '../markdown/report-markdown.tsx'
import { ReportNoteEditor } from './report-note-editor.tsx'
import { ReportNotesDrawer } from './report-notes-drawer.tsx'
import type { ReportReading } from './report-reading.ts'
import { noteRange, selectionAnchor, textMap, wordsOfPassage } from './text-map.ts'
import { keepUnsavedNote, unsavedNotes } from './unsaved-notes.ts'
import { useReportNotes } from './use-report-notes.ts'

/**
 * Mock factories run before the file's ordinary imports, so what they use must be hoisted as well.
 */
const news = await vi.hoisted(async () =>
  (await import('../../../../shell/data/scripted-news.ts')).scriptedNews(),
)
const api = vi.hoisted(() => ({
  keepUnsavedTexts: async () => {},
  listReportNotes: vi.fn<() => Promise<ReportNote[]>>(),
  saveReportNote: vi.fn<(note: ReportNote & { before: { comment: string } }) => Promise<ReportNote>>(),
}))
vi.mock('../../../../shell/quill-vane.ts', () => ({
  quillVane: { ...api, onDataChanged: news.onDataChanged },
}))
// Buttons and messages are looked up by their English words, so the language has to be chosen and
// loaded before anything renders.
beforeEach(async () => {
  selectAccountStorage('mei')
  localStorage.setItem('quillVane_language', 'en-US')
  await loadLanguage('en-US')
  await loadAssistantTexts()
})
// Left in the document, an earlier editor would give the next test two text boxes where it looks
// for one.
afterEach(cleanup)

/**
 * One sample for all the signs: a footnote, emphasis, a callout and a quotation with its source.
 * “Section” begins like the term “sect” and must not be taken for it.
 */
const TEXT = `In Section 2 a sect waits.[^1] It *waits*.

> [!TIP]
> Let **her** wait.

> “No,” she said.
>
> — Chapter 3

[^1]: The Sect of the Lamp.`

function draw(content = TEXT): Element {
  const statistics = { quotes: [{ key: '7-x', unit: 0, at: 0.5 }] }
  // The statistics hold only the field that the drawing needs, hence the cast.
  const about = { ...glossaryOf([{ term: 'sect', gloss: 'They wait.' }]), statistics } as never
  const { container } = render(
    <ReportDocumentContext value={about}>
      <ReportMarkdown content={content} />
    </ReportDocumentContext>,
  )
  return container.querySelector('.report-markdown-body')!
}

test('a report draws its own signs, and names a term where it is one', () => {
  const body = draw()
  expect([...body.querySelectorAll('.report-term')].map(({ textContent }) => textContent)).toEqual(['sect'])
  expect(body.querySelector('[data-kind="TIP"]')!.textContent).toContain('Let her wait.')
  expect(body.querySelector('.report-specimen-quote .report-source-line')!.textContent).toBe('Chapter 3')
  // One footnote makes two asides, one for the margin and one for the running text.
  expect(body.querySelectorAll('.report-sidenote')).toHaveLength(2)
  expect(body.textContent).not.toContain('[^1]')
})

test('stored notes are found in the text as earlier versions have drawn it', () => {
  const map = textMap(draw())
  // Whoever changes this moves the notes of all authors.
  expect(JSON.stringify(map.text)).toMatchInlineSnapshot(
    `""\\nIn Section 2 a sect waits. It waits.\\n\\n\\nLet her wait.\\n\\n\\n“No,” she said.\\nChapter 3\\n""`,
  )
  const at = map.text.indexOf('waits. It')
  // Twelve characters from “waits.” into the emphasised word. The passage spans several text nodes
  // and crosses the footnote's number, which is drawn but has no place in the map; so the range is
  // checked for containing the words, not for being equal.
  const anchor = { start: at, end: at + 12, quote: 'waits. It wa' }
  expect(noteRange(map, anchor)?.toString()).toContain('waits.')
  // The same offsets with other words find nothing: a note is not attached to a text that no
  // longer says what was quoted.
  expect(noteRange(map, { ...anchor, quote: 'waited. It w' })).toBeUndefined()
})

test('a selection becomes the words without blanks around them, whatever it begins and ends in', () => {
  const body = draw('One two.\n\nThree **four**.')
  const map = textMap(body)
  const [first, second] = body.querySelectorAll('p')
  const range = document.createRange()
  // Offset 3 is the blank before “two.”. The end is given on the paragraph itself, behind its
  // first child, which is the text “Three ” before the bold word.
  range.setStart(first!.firstChild!, 3)
  range.setEnd(second!, 1)
  const anchor = selectionAnchor(map, range)!
  expect(anchor.quote.replace(/\s+/g, ' ')).toBe('two. Three')
  expect(wordsOfPassage(map, anchor)).toBe('two.\n\nThree')
  // Now the selection holds nothing but the blank between 3 and 4, and that makes no anchor.
  range.setEnd(first!.firstChild!, 4)
  expect(selectionAnchor(map, range)).toBeUndefined()
})

test('a note that was left is kept until it is saved or given up', async () => {
  const draft = { id: 'n', sectionId: 'plot', start: 0, end: 3, quote: 'One', comment: '' } as const
  // Only the first attempt to save fails.
  const saveNote = vi.fn<(note: object) => Promise<ReportNote>>().mockRejectedValueOnce(new Error('UNKNOWN'))
  const onClose = vi.fn()
  const open = () =>
    render(
      <ReportNoteEditor draft={draft} reading={{ reportId: 'r', notes: [], saveNote }} onClose={onClose} />,
    )
  open()
  const field = screen.getByRole('textbox')
  fireEvent.change(field, { target: { value: 'Wren, too.' } })
  // While an input method is composing, Enter belongs to it, so even with Ctrl it must not save.
  fireEvent.keyDown(field, { key: 'Enter', ctrlKey: true, isComposing: true })
  expect(saveNote).not.toHaveBeenCalled()
  fireEvent.keyDown(field, { key: 'Enter', ctrlKey: true })
  // The failed save shows an alert and leaves the editor open with its words.
  await screen.findByRole('alert')
  expect(onClose).not.toHaveBeenCalled()
  fireEvent.keyDown(field, { key: 'Escape' })
  expect(unsavedNotes('r')).toMatchObject([{ id: 'n', comment: 'Wren, too.' }])

  // Unmounting and opening again with the same empty draft shows that the words come from the
  // store of unsaved notes, not from the component.
  cleanup()
  open()
  expect(screen.getByRole('textbox')).toHaveProperty('value', 'Wren, too.')
  // Cancelling, unlike Escape, gives the words up.
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  await waitFor(() => expect(unsavedNotes('r')).toEqual([]))
})

test('of two windows that write beside the same passage neither takes the words of the other', async () => {
  let stored = { id: 'n', sectionId: 'plot', start: 0, end: 3, quote: 'One', comment: 'Wren.' } as ReportNote
  api.listReportNotes.mockImplementation(async () => [stored])
  // Plays the store's part: a write passes only if `before` still holds the stored comment,
  // otherwise it is refused as a conflict.
  api.saveReportNote.mockImplementation(async ({ comment, before }) => {
    if (before.comment !== stored.comment)
      throw Object.assign(new Error('ALREADY_EXISTS'), { code: 'CONFLICT' })
    return (stored = { ...stored, comment })
  })
  const onClose = vi.fn()
  function Reader() {
    const { notes, save } = useReportNotes('two')
    const [draft] = notes
    if (!draft) return null
    return (
      <ReportNoteEditor
        draft={draft}
        reading={{ reportId: 'two', notes, saveNote: save }}
        onClose={onClose}
      />
    )
  }
  render(<Reader />)
  fireEvent.change(await screen.findByRole('textbox'), { target: { value: 'Wren, too.' } })
  // The other window saves while this editor is open, so the first attempt below starts from an
  // outdated comment.
  stored = { ...stored, comment: 'Odile, rather.' }
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await screen.findAllByText('Written elsewhere: Odile, rather.')
  expect(onClose).not.toHaveBeenCalled()
  expect(stored.comment).toBe('Odile, rather.')

  // Having read it, the author decides.
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  // The second attempt passes the same check, which means that it was sent with the comment the
  // author has now seen.
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(stored.comment).toBe('Wren, too.')
})

test('notes of another window appear at once, and nobody who writes is disturbed by any news', async () => {
  const passage = { reportId: 'news', sectionId: 'plot', end: 9, quote: 'One' } as const
  const [first, second, third] = [1, 2, 3].map(
    (start) => ({ ...passage, id: `n${start}`, start, comment: `Wren ${start}.` }) as ReportNote,
  )
  // The second note is missing at first and arrives later as if from another window, at a place
  // before the one being edited.
  let stored = [first!, third!]
  api.listReportNotes.mockImplementation(async () => stored)
  api.saveReportNote.mockImplementation(async (note) => {
    stored = stored.map((one) => (one.id === note.id ? { ...one, comment: note.comment } : one))
    // The news of a write come before its answer.
    news.tell(null, 'reports')
    // The pause leaves time for the list to be read again while the save is still unanswered.
    await new Promise((resolve) => setTimeout(resolve, 5))
    return stored.find(({ id }) => id === note.id)!
  })
  function Reader() {
    const { notes, save } = useReportNotes('news')
    const reading = {
      reportId: 'news',
      notes,
      activeNoteId: 'n3',
      saveNote: save,
    } as unknown as ReportReading
    return <ReportNotesDrawer reading={reading} focusRequest={0} onReveal={() => {}} onClose={() => {}} />
  }
  render(<Reader />)
  fireEvent.click(await screen.findByRole('button', { name: 'Edit' }))
  const field = screen.getByRole('textbox')
  fireEvent.change(field, { target: { value: 'Odile.' } })
  stored = [first!, second!, third!]
  // Makes the list load again in the middle of writing; focus and words must both survive the new
  // note being put in above.
  news.tell(null, 'reports')
  await screen.findByText('Wren 2.')
  expect(document.activeElement).toBe(field)
  expect(field).toHaveProperty('value', 'Odile.')

  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await waitFor(() => expect(screen.queryByRole('textbox')).toBeNull())
  // The notes stand in the order of their places, and the saved one appears once, not also as an
  // unsaved copy.
  expect(screen.getAllByText(/^(Wren|Odile)/).map(({ textContent }) => textContent)).toEqual([
    'Wren 1.',
    'Wren 2.',
    'Odile.',
  ])
  expect(unsavedNotes('news')).toEqual([])
})

test('an unsaved note that is written anew in the drawer keeps its field, also while it is empty', () => {
  const passage = { sectionId: 'plot', end: 9, quote: 'One' } as const
  keepUnsavedNote('drawer', { ...passage, id: 'first', start: 1, comment: 'Wren.' })
  keepUnsavedNote('drawer', { ...passage, id: 'second', start: 2, comment: 'Odile.' })
  const reading = { reportId: 'drawer', notes: [] as ReportNote[] } as unknown as ReportReading
  render(<ReportNotesDrawer reading={reading} focusRequest={0} onReveal={() => {}} onClose={() => {}} />)
  fireEvent.click(screen.getAllByRole('button', { name: 'Edit' })[0]!)
  const field = screen.getByRole('textbox')
  const item = field.closest('li')!
  // React moves an existing item with `insertBefore`. Moving it would take the focus from its
  // field and break off a composition, so the calls are recorded.
  const moves = vi.spyOn(item.parentElement!, 'insertBefore')
  // Begins with an empty value, at which the note must keep its item, and goes on as an input
  // method would, one character after the other.
  for (const value of ['', 'ほ', 'ほん']) fireEvent.change(field, { target: { value } })
  expect(screen.getByRole('textbox')).toBe(field)
  expect(moves.mock.calls.filter(([moved]) => moved === item)).toEqual([])
  // In the store the rewritten note has gone behind the other, and still its item in the drawer
  // has not moved.
  expect(unsavedNotes('drawer')).toMatchObject([{ id: 'second' }, { id: 'first', comment: 'ほん' }])
})
