/*
 * Plays out what happens to unsent words, pictures and begun conversations when a page is loaded
 * again or a second window is open. Each `loadPage` gives fresh modules over the same
 * `localStorage`: if the earlier page is used no more this is a reload, and if it goes on it is
 * another window. The tests write through one page and look at what the next one finds. Nothing
 * here empties the storage in between, so each test uses conversations and novels of its own.
 */
import { expect, test, vi } from 'vitest'
import { keepUnsaved, readUnsaved, selectAccountStorage } from '../../shell/index.ts'
import type { ComposerPart } from '../message/index.ts'
import { unsentImagesKey } from '../unsent-storage.ts'

// Mocks survive `vi.resetModules`, so every page loaded below gets this one.
vi.mock('../../shell/quill-vane.ts', () => ({
  quillVane: {
    keepUnsavedTexts: async () => {},
    // Text with either of these two passages plays the part of the book's; all other words count
    // as the author's own.
    areWordsOwn: async ({ words }: { words: string }) => !/the barge came in|The tide took/.test(words),
  },
}))

const text = (words: string): ComposerPart[] => [{ kind: 'text', text: words }]

/** The module as a page has it that was loaded just now. */
async function loadPage() {
  // Drops the loaded modules and with them whatever they hold in memory; `localStorage` stays as
  // it is.
  vi.resetModules()
  // Both are imported after the reset, so `unsent` and this shell share one instance. The account
  // has to be chosen in it anew.
  const [unsent, shell] = await Promise.all([import('./unsent.ts'), import('../../shell/index.ts')])
  shell.selectAccountStorage('mei')
  await shell.watchOtherWindows()
  return unsent
}

test('what is on its way is there again in the next page, until it has arrived', async () => {
  // The shell imported at the top is a different instance from those of `loadPage`, and later
  // tests write through it with `keepUnsaved`.
  selectAccountStorage('mei')
  const page = await loadPage()
  page.keepUnsent('a', text('Why?'))
  page.keepUnsent('b', text('Another'))
  // Sending hands back the words that go out and empties the field for the next ones; the second
  // argument is what `messageLeftOnItsWay` reports later.
  expect(page.beginSending('a', 'question')).toEqual(text('Why?'))
  page.keepUnsent('a', text('And how?'))
  expect(page.readUnsent('a')).toEqual(text('And how?'))

  const next = await loadPage()
  expect([next.readUnsent('a'), next.readUnsent('b')]).toEqual([text('And how?'), text('Another')])
  expect([next.messageLeftOnItsWay('a'), next.messageLeftOnItsWay('b')]).toEqual(['question', undefined])
  // Replaces "And how?" in this page, so only "And who?" is there to be joined with what comes
  // back.
  next.keepUnsent('a', text('And who?'))
  expect([next.isOnItsWay('a'), next.messageLeftOnItsWay('a')]).toEqual([true, 'question'])
  // False means that it did not arrive: "Why?" returns and is put before the newer words, on a
  // line of its own.
  next.settle('a', false)
  expect(next.isOnItsWay('a')).toBe(false)
  expect((await loadPage()).readUnsent('a')).toEqual(text('Why?\nAnd who?'))

  // The first page knows nothing of that and settles the message as arrived. What it wrote last,
  // "And how?", is what remains.
  page.settle('a', true)
  const last = await loadPage()
  expect([last.readUnsent('a'), last.messageLeftOnItsWay('a')]).toEqual([text('And how?'), undefined])
})

test('two windows write in one conversation, and neither loses its words when the other sends', async () => {
  const writing = await loadPage()
  writing.keepUnsent('two', text('A long letter'))
  // While this is held another window finds the field empty, and `close` gives the words free.
  const close = writing.holdUnsent('two')
  const sending = await loadPage()
  expect(sending.readUnsent('two')).toEqual([])
  sending.keepUnsent('two', text('Go on'))
  sending.beginSending('two', 'question')
  sending.settle('two', true)
  close()
  const next = await loadPage()
  // Polled, because the words need not be free at the very moment of closing.
  await vi.waitFor(() => expect(next.readUnsent('two')).toEqual(text('A long letter')))
})

test('a long message beside a book outlives the page, but for what repeats the book', async () => {
  const page = await loadPage()
  const { noteBook } = await import('../unsent-storage.ts')
  // Marks the conversation as one beside a book, whose long texts are first held against it.
  noteBook('book')
  page.keepUnsent('book', text('Why does he wait?'))
  // 44 characters forty times over, 1,760 in all.
  const long = text('Why does he wait so long before he says it? '.repeat(40))
  page.keepUnsent('book', long)
  // Until it was held against the book, what was there before is.
  expect((await loadPage()).readUnsent('book')).toEqual(text('Why does he wait?'))
  await vi.waitFor(async () => expect((await loadPage()).readUnsent('book')).toEqual(long), 5000)
  // 1,200 harmless characters and then a sentence that the mock takes for the book's, so the whole
  // text must not be stored.
  page.keepUnsent('book', text(`${'And here? '.repeat(120)}\n\nIt was late when the barge came in.`))
  // The storage is expected not to change, so there is nothing to poll for; a fixed time has to
  // pass instead.
  await new Promise((resolve) => setTimeout(resolve, 1500))
  expect((await loadPage()).readUnsent('book')).toEqual(long)
})

test('a picture that waits in one window goes along with no message of another', async () => {
  await loadPage()
  // Imported after `loadPage` to get the instance that belongs to this page; the second import
  // below belongs to the other window.
  const { draftImagesOf, holdDraftImages } = await import('./handover/draft-images.ts')
  const size = { width: 9, height: 9, byteLength: 40 }
  const map = { id: 'c'.repeat(64), name: 'map.png', mimeType: 'image/webp', ...size }
  keepUnsaved(unsentImagesKey('seen'), [map])
  expect(draftImagesOf('seen')).toHaveLength(1)
  const close = holdDraftImages('seen')
  await loadPage()
  const other = await import('./handover/draft-images.ts')
  expect(other.draftImagesOf('seen')).toEqual([])
  close()
})

test('each window begins a new conversation of its own, and one that was left is taken up again', async () => {
  const novel = { scopeType: 'project', projectId: 'storms' } as const
  const one = await loadPage()
  const begun = one.draftSessionId(novel)
  const close = one.holdDraft(novel)
  const other = await loadPage()
  expect(other.draftSessionId(novel)).not.toBe(begun)
  close()
  // The other window ends its own draft, so that the one left by the first is there to be taken
  // up.
  other.endDraft(novel, other.draftSessionId(novel))
  await vi.waitFor(async () => expect((await loadPage()).draftSessionId(novel)).toBe(begun))
})

test('also of a picture without words the next page knows that it was on its way', async () => {
  const page = await loadPage()
  // No words were kept before, so the message is remembered by its id alone.
  page.beginSending('p', 'picture')
  const next = await loadPage()
  expect(next.messageLeftOnItsWay('p')).toBe('picture')
  next.settle('p', true)
  expect((await loadPage()).messageLeftOnItsWay('p')).toBeUndefined()
})

test('what could not be sent goes back to the field, or waits for it', async () => {
  const page = await loadPage()
  page.keepUnsent('c', text('Why?'))
  page.beginSending('c', 'question')
  const returned = vi.fn()
  // As long as somebody listens, returned words are handed over; `hide` ends that, and the second
  // failure below has to wait in the storage.
  const hide = page.onReturned('c', returned)
  page.settle('c', false)
  expect(returned).toHaveBeenCalledWith(text('Why?'))
  hide()
  // "Why?" goes out a second time without being written again: the failed attempt left it in
  // place.
  page.beginSending('c', 'question')
  page.keepUnsent('c', text('So?'))
  page.settle('c', false)
  expect(page.readUnsent('c')).toEqual(text('Why?\nSo?'))
})

test('what may be pasted from a book that is taken apart is kept by the page alone', async () => {
  const page = await loadPage()
  const answers = await import('../unsent-storage.ts')
  // 25 characters fifty times over, 1,250 in all, each of them with the words that the mock
  // refuses.
  const passage = 'The tide took the ferry. '.repeat(50)
  const pasted = text(`/deconstruct ${passage}`)
  // Too little of the passage for the mock to refuse it.
  page.keepUnsent('d', text('/deconstruct The tide'))
  page.keepUnsent('d', pasted)
  const [sourceId, revisionId] = [crypto.randomUUID(), crypto.randomUUID()]
  const book = { type: 'research_source', sourceId, revisionId, label: 'Ferry' } as const
  // A tag for the book is another sign that its text may follow, beside the command above and
  // `noteBook` below.
  page.keepUnsent('about', [{ kind: 'tag', ref: book }, ...text(passage)])
  answers.noteBook('begun')
  page.keepUnsent('begun', text(passage))
  answers.keepUnsent('begun', 'How does it end?', passage)
  await loadPage()
  const otherWindow = await import('../unsent-storage.ts')
  otherWindow.keepUnsent('begun', 'Who tells it?', 'The ferryman')
  // The older window writes after the newer one. The last line of the test checks that the newer
  // one's answer outlived this.
  answers.keepUnsent('begun', 'And where?', 'At sea')
  const [ebb, flood] = ['ebb', 'flood'].map((projectId) => ({ scopeType: 'project', projectId }) as const)
  answers.noteBook(page.draftSessionId(ebb!))
  page.keepUnsent(page.draftSessionId(ebb!), text(passage))
  // The mark of the book was set on the first draft only; the passage must stay out of the storage
  // under the new one too.
  page.takeWordsAlong(ebb!, flood!)
  expect(page.readUnsent(page.draftSessionId(flood!))).toEqual(text(passage))
  expect([page.readUnsent('d'), page.readUnsent('begun')]).toEqual([pasted, text(passage)])
  expect(answers.readUnsent('begun', 'How does it end?')).toBe(passage)
  // Looks through all stored values, whatever their keys, so the passage would be noticed wherever
  // it had been put.
  expect(
    Object.keys(localStorage)
      .map((key) => localStorage.getItem(key))
      .join(),
  ).not.toContain('The tide took')
  // Once the passage is gone from the field, the words are stored again and reach the next page.
  page.keepUnsent('d', text('/deconstruct briefly'))
  expect((await loadPage()).readUnsent('d')).toEqual(text('/deconstruct briefly'))
  const next = await import('../unsent-storage.ts')
  expect(next.readUnsent('begun', 'Who tells it?')).toBe('The ferryman')
})

test('a novel keeps its begun conversation until that is stored', async () => {
  const page = await loadPage()
  const novel = { scopeType: 'project', projectId: 'tides' } as const
  const begun = page.draftSessionId(novel)
  expect((await loadPage()).draftSessionId(novel)).toBe(begun)
  expect(page.draftSessionId({ scopeType: 'global' })).not.toBe(begun)
  page.keepUnsent(begun, text('Who?'))
  const size = { width: 9, height: 9, byteLength: 40 }
  const map = { id: 'a'.repeat(64), name: 'map.png', mimeType: 'image/webp', ...size }
  keepUnsaved(unsentImagesKey(begun), [map])
  // Moves words and picture together, and the draft left behind is empty afterwards.
  page.takeWordsAlong(novel, { scopeType: 'global' })
  const keys = [begun, page.draftSessionId({ scopeType: 'global' })].map(unsentImagesKey)
  expect(keys.map((key) => readUnsaved(key)?.value)).toMatchObject([undefined, [map]])
  expect(page.readUnsent(begun)).toEqual([])
  expect(page.readUnsent(page.draftSessionId({ scopeType: 'global' }))).toEqual(text('Who?'))
  // Only the id of the current draft ends it; a late call with another id must not take away the
  // conversation begun since.
  page.endDraft(novel, 'an older one')
  expect(page.draftSessionId(novel)).toBe(begun)
  page.endDraft(novel, begun)
  expect(page.draftSessionId(novel)).not.toBe(begun)
})

test('what was written for a conversation that is deleted goes on in a new one, with its picture', async () => {
  const page = await loadPage()
  const [{ draftImagesOf }, { forgetUnsent }] = await Promise.all([
    import('./handover/draft-images.ts'),
    import('../unsent-storage.ts'),
  ])
  const size = { width: 9, height: 9, byteLength: 40 }
  const map = { id: 'b'.repeat(64), name: 'map.png', mimeType: 'image/webp', ...size }
  keepUnsaved(unsentImagesKey('deleted'), [map])
  page.keepUnsent('deleted', text('Where?'))
  // Read while the picture is still stored, since `forgetUnsent` comes before the words are saved.
  draftImagesOf('deleted')
  forgetUnsent('deleted')
  const novel = { scopeType: 'project', projectId: 'harbours' } as const
  page.saveWordsOfDeleted('deleted', novel)
  const begun = page.draftSessionId(novel)
  expect([page.readUnsent(begun), draftImagesOf(begun).map(({ name }) => name)]).toEqual([
    text('Where?'),
    ['map.png'],
  ])
})
