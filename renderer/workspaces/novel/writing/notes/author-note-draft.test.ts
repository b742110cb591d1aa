/*
 * Tests how a chapter's note gets from typing into the chapter, through pauses, failures, crashes,
 * other windows and a deleted chapter. The `chapter` object plays the stored side, and fake timers
 * drive the pause before a save. Each `openChapter` call loads the modules anew while localStorage
 * and `chapter` stay, so a second call stands for a reload after a crash or for another window.
 * Both are reset before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

/** A chapter's note as the main process has it; null when the chapter is gone. */
const chapter = vi.hoisted(() => ({ note: 'Thanks' as string | null, fails: false }))
const api = vi.hoisted(() => ({
  keepUnsavedTexts: async () => {},
  listUnsavedTexts: async () => [],
  getChapterNote: async () => chapter.note,
  saveChapterNote: vi.fn(async ({ note, before }: { note: string; before: string }) => {
    await Promise.resolve()
    if (chapter.fails) throw new Error('full')
    if (chapter.note === null) return null
    // Saves only if the writer knew what stood here. With 'Theirs again' stored and 'Theirs' as
    // `before`, the answer is a refusal that carries 'Theirs again'; the draft then sends its note
    // once more with that as `before`, and it is taken.
    const isSaved = before.trim() === chapter.note
    if (isSaved) chapter.note = note.trim()
    return { isSaved, note: chapter.note }
  }),
}))
vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: api }))

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  api.saveChapterNote.mockClear()
  Object.assign(chapter, { note: 'Thanks', fails: false })
})
afterEach(() => vi.useRealTimers())

/** The chapter's note in a page that was loaded just now. */
async function openChapter() {
  // Without this the import would return the module already loaded, with its map of drafts, and
  // the next page would get the very draft of the first.
  vi.resetModules()
  const [shell, editor, notes] = await Promise.all([
    import('../../../../shell/index.ts'),
    import('../../../../editor/index.ts'),
    import('./author-note-draft.ts'),
  ])
  // Comes before the draft is made, because its constructor reads the kept copy from storage at
  // once.
  shell.selectAccountStorage('mei')
  const draft = notes.acquireChapterAuthorNoteDraft('one')
  draft.follow(chapter.note)
  return { draft, ...notes, ...shell, ...editor }
}

test('a note is saved in the next pause, with all that was typed while it was saved', async () => {
  const { draft, getLiveNote } = await openChapter()
  draft.edit('Thanks, an')
  await vi.advanceTimersByTimeAsync(700)
  draft.edit('Thanks, and ')
  // The second edit, at 700 ms, starts the 800 ms anew, so the timer is due at 1500 and the clock
  // stands at 1499.
  await vi.advanceTimersByTimeAsync(799)
  expect(api.saveChapterNote).not.toHaveBeenCalled()
  expect(getLiveNote('one')).toBe('Thanks, and ')
  // The first text is on its way when the next two edits come. The write loop goes round once more
  // with the latest value only, so there are two calls and not three, and `saving` resolves after
  // the second.
  const saving = draft.save()
  draft.edit('Thanks, and go')
  draft.edit('Thanks, and good ')
  await saving
  expect(api.saveChapterNote.mock.calls.map(([{ note }]) => note)).toEqual([
    'Thanks, and ',
    'Thanks, and good ',
  ])
  expect(chapter.note).toBe('Thanks, and good')
  expect(getLiveNote('one')).toBeUndefined()
  // The news of that save leave the blank behind which the author goes on.
  draft.follow(chapter.note)
  expect(draft.getSnapshot().value).toBe('Thanks, and good ')
})

test.each([
  ['the chapter has what it had', 'Thanks', { value: 'Mine', other: undefined }, 'Mine'],
  ['the chapter has it already', 'Mine', { value: 'Mine', other: undefined }, 'Mine'],
  ['another device has written one', 'Theirs', { value: 'Theirs', other: 'Mine' }, 'Theirs'],
])('after a crash a note comes back where %s', async (_, meanwhile, shown, stored) => {
  const first = await openChapter()
  chapter.fails = true
  first.draft.edit('Mine')
  await vi.advanceTimersByTimeAsync(800)
  expect(first.draft.getSnapshot()).toMatchObject({ hasFailed: true, isPending: true })

  Object.assign(chapter, { note: meanwhile, fails: false })
  // The first page has kept 'Mine' with 'Thanks' as what stood before. Stored 'Thanks' matches
  // that, so 'Mine' is saved; stored 'Mine' needs no save; 'Theirs' matches neither, so it stays
  // and 'Mine' becomes the other words.
  const { draft, readUnsaved } = await openChapter()
  // `follow` doesn't wait for the save it starts, so that has to settle first.
  await vi.runAllTimersAsync()
  expect(draft.getSnapshot()).toMatchObject({ ...shown, isPending: false })
  expect(chapter.note).toBe(stored)
  draft.dropOther()
  expect(readUnsaved('author-note-draft:one')).toBeUndefined()
})

test('an untouched note follows other windows, and one that is written over theirs keeps their words', async () => {
  const { draft } = await openChapter()
  chapter.note = 'Theirs'
  draft.follow('Theirs')
  expect(draft.getSnapshot().value).toBe('Theirs')
  chapter.note = 'Theirs again'
  draft.edit('Mine')
  await draft.save()
  expect(chapter.note).toBe('Mine')
  expect(draft.getSnapshot()).toMatchObject({ value: 'Mine', other: 'Theirs again', isPending: false })
  // Nobody has copied those words yet when the next ones have to make room.
  for (const theirs of ['A third', 'Theirs again']) {
    chapter.note = theirs
    draft.edit(`Mine, ${theirs.length}`)
    await draft.save()
  }
  // The loop has written over two more notes. 'A third' is added behind a blank line, while
  // 'Theirs again' is already among the kept words and isn't added twice.
  expect(draft.getSnapshot().other).toBe('Theirs again\n\nA third')
})

test.each([
  ['nothing else', 'Thanks'],
  ['words that it has replaced', 'Theirs'],
])('what another window has typed is kept while this one, showing %s, hears of a save', async (_, stored) => {
  const { draft, readUnsaved } = await openChapter()
  const kept = () => readUnsaved('author-note-draft:one')?.value
  chapter.note = stored
  draft.edit('Mine')
  await draft.save()

  const other = await openChapter()
  other.draft.edit('Good night')
  // This window has nothing left from an earlier page, so `follow` returns before it touches the
  // stored copy that both windows share.
  draft.follow('Mine')
  expect(kept()).toMatchObject({ text: 'Good night' })
})

test('a save drops what this window has kept, and not what another has typed since', async () => {
  // Two sets of modules with a draft each, over the same storage key.
  const [one, other] = [await openChapter(), await openChapter()]
  one.draft.edit('Mine')
  other.draft.edit('Good night')
  await one.draft.save()
  expect(one.readUnsaved('author-note-draft:one')?.value).toMatchObject({ text: 'Good night' })
  // The chapter now has 'Mine' where this window expects 'Thanks'. Its save puts 'Mine' among the
  // other words, and these keep the key in use until they are dropped.
  await other.draft.save()
  other.draft.dropOther()
  expect(one.readUnsaved('author-note-draft:one')).toBeUndefined()
})

test('a note that a crash has left is kept although its chapter was deleted before anybody opened it', async () => {
  const first = await openChapter()
  chapter.fails = true
  first.draft.edit('Mine')
  Object.assign(chapter, { note: null, fails: false })
  vi.resetModules()
  // `openChapter` would open the note itself, so the modules are loaded by hand and
  // `takeUpLeftNotes` has to find the key.
  const shell = await import('../../../../shell/index.ts')
  shell.selectAccountStorage('mei')
  const { takeUpLeftNotes } = await import('./author-note-draft.ts')
  await takeUpLeftNotes()
  await vi.runAllTimersAsync()
  const { readKeptTexts } = await import('../../../../editor/index.ts')
  expect(readKeptTexts()).toMatchObject([{ text: 'Mine' }])
  expect(shell.unsavedKeys('author-note-draft:')).toEqual([])
})

test('no other window takes up a note that is being written, until its chapter has it', async () => {
  const { acquireChapterAuthorNoteDraft } = await openChapter()
  const draft = acquireChapterAuthorNoteDraft('two')
  draft.follow(chapter.note)
  const isHeld = async () => {
    const { held = [] } = await navigator.locks.query()
    return held.some(({ name }) => name?.endsWith('author-note-draft:two'))
  }
  draft.edit('Good ni')
  expect(await isHeld()).toBe(true)
  await draft.save()
  // A lock ends only when the promise that holds it has settled, so one more turn passes before
  // the next look.
  await vi.advanceTimersByTimeAsync(0)
  expect(await isHeld()).toBe(false)
})

test('a note whose chapter is gone holds up nobody, and its words are kept', async () => {
  const { draft, flushEditorsForUpdate, readKeptTexts, readUnsaved } = await openChapter()
  draft.edit('Good night')
  // The save is answered with null. The draft then hands the words to `keepText` and counts the
  // note as done, or it would stay pending for good.
  chapter.note = null
  await flushEditorsForUpdate()
  expect(readKeptTexts()).toMatchObject([{ text: 'Good night' }])
  expect(readUnsaved('author-note-draft:one')).toBeUndefined()

  draft.edit('Good night!')
  // The callback that `edit` registers catches this, so the flush still resolves while the note
  // stays pending.
  api.saveChapterNote.mockRejectedValueOnce(new Error('full'))
  await flushEditorsForUpdate()
  expect(draft.getSnapshot()).toMatchObject({ hasFailed: true, isPending: true })
})
