/*
 * Runs the chapter provider and the outbox behind it against a main process played from memory. A
 * test makes a MainProcess, opens one or more editors on it, and breaks calls through fault or by
 * replacing a method of its api. Time moves only as far as a test advances the fake clock, except
 * in the one test that needs real time. What counts is then read from both sides: the statuses and
 * callbacks the editor got, and the calls, staged updates, journal and text that the main process
 * holds.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { bodyOf, insertNodes, paragraphOf, readBody } from '../../../shared/document/index.ts'
import { flushEditorsForUpdate, selectAccountStorage } from '../../shell/index.ts'
import type { ChapterApi } from './chapter-api.ts'
import { dropKeptText, keepText, readKeptTexts } from './kept-text.ts'
import type { ChapterSaveStatus } from './outbox.ts'
import { createIpcCollabProvider } from './provider.ts'

/** Answers as the real one does, from memory, and fails on demand. */
class MainProcess {
  static #count = 0
  /** A page has one outbox for a chapter, so every test has a chapter of its own. */
  readonly chapterId = `chapter ${++MainProcess.#count}`
  /**
   * The saved chapter. It changes by a commit, or by write, which stands for somebody else's work.
   */
  readonly doc = new Y.Doc()
  /**
   * Tokens that staging accepts. Committing does not look at them, so only a stage can find its
   * connection stale.
   */
  readonly connections = new Set<string>()
  /**
   * Kept by update id, so a repeated stage replaces its entry instead of adding one. A commit
   * leaves the entry here, which lets tests compare these ids with the journal.
   */
  readonly staged = new Map<string, Uint8Array>()
  /** The ids of what was committed, in that order. */
  readonly journal: string[] = []
  /**
   * Holds failed attempts too, since a call is noted before its fault is asked for. Calls to
   * getChapter are not noted.
   */
  readonly calls: string[] = []
  isDeleted = false
  /** Says how a call fails; undefined lets it through. */
  fault: (call: string) => Error | undefined = () => undefined
  /**
   * Does nothing until a listener subscribes, and again after it has left.
   */
  push: (update: Uint8Array) => void = () => {}
  close: () => void = () => {}

  /**
   * An empty text still puts in one paragraph, which is why tests that begin without text trim
   * what they read.
   */
  constructor(text = '') {
    this.write(text)
  }

  get text(): string {
    return readBody(bodyOf(this.doc)).plainText
  }

  /**
   * Changes the saved chapter past stage and commit, and tells nobody. The result holds only what
   * is new since the state vector was taken, so a test can pass it to push as another writer's
   * update.
   */
  write(text: string): Uint8Array {
    const before = Y.encodeStateVector(this.doc)
    insertNodes(bodyOf(this.doc), bodyOf(this.doc).length, [paragraphOf(text)])
    return Y.encodeStateAsUpdate(this.doc, before)
  }

  /**
   * The fault is decided at the moment of the call, the answer is worked out a microtask later. A
   * call that fails therefore changes nothing but the log, and lifting the fault afterwards does
   * not rescue it.
   */
  #answer<Result>(call: string, answer: () => Result): Promise<Result> {
    this.calls.push(call)
    const fault = this.fault(call)
    return fault ? Promise.reject(fault) : Promise.resolve().then(answer)
  }

  readonly api: ChapterApi = {
    connectChapterYjs: () =>
      this.#answer('connect', () => {
        // The log grows with every call, so a connection made after further calls gets another
        // token than the one before.
        const connectionToken = `token ${this.calls.length}`
        // A window has one connection to a chapter.
        this.connections.clear()
        this.connections.add(connectionToken)
        // The whole chapter as it is when the answer is made, which includes what was written
        // after the call.
        return { connectionToken, stateUpdate: Y.encodeStateAsUpdate(this.doc) }
      }),
    stageChapterYjsUpdate: ({ connectionToken, clientUpdateId, updateBytes }) =>
      this.#answer('stage', () => {
        if (!this.connections.has(connectionToken)) throw coded('CHAPTER_CONNECTION_STALE')
        this.staged.set(clientUpdateId, updateBytes)
        return { clientUpdateId }
      }),
    // Takes the bytes from what was staged under the id, so a stage has to come first. The first
    // commit gives revision 1 and the time 1001, the second 2 and 1002.
    commitChapterYjsUpdate: ({ clientUpdateId }) =>
      this.#answer('commit', () => {
        if (this.isDeleted) throw new Error('Chapter was deleted.')
        this.journal.push(clientUpdateId)
        Y.applyUpdate(this.doc, this.staged.get(clientUpdateId)!)
        return { bodyRevision: this.journal.length, journaledAt: 1000 + this.journal.length }
      }),
    disconnectChapterYjs: ({ connectionToken }) =>
      this.#answer('disconnect', () => void this.connections.delete(connectionToken)),
    // Goes past the log and the faults, so even while other calls fail it can tell that a chapter
    // is gone.
    getChapter: () => Promise.resolve(this.isDeleted ? null : ({ id: this.chapterId } as never)),
    onChapterYjsDocEvent: (listener) => {
      this.push = (updateBytes) => listener({ chapterId: this.chapterId, updateBytes })
      return () => (this.push = () => {})
    },
    // Only sends the event and leaves isDeleted alone. A test can thus report a deletion, have one
    // happen in silence, or do both.
    onChapterYjsDocClosed: (listener) => {
      this.close = () => listener({ chapterId: this.chapterId, reason: 'deleted' })
      return () => (this.close = () => {})
    },
  }
}

const coded = (code: string) => Object.assign(new Error(code), { code })

/** An editor without its page: a copy of the chapter that is written in. */
function open(main: MainProcess) {
  const doc = new Y.Doc()
  const body = bodyOf(doc)
  const statuses: ChapterSaveStatus[] = []
  const troubles: unknown[] = []
  const onSaved = vi.fn()
  const onDeleted = vi.fn()
  const provider = createIpcCollabProvider(main.chapterId, doc, main.api, {
    // Both lists grow together, so a trouble has the same index as its status.
    onStatusChange(status, trouble) {
      statuses.push(status)
      troubles.push(trouble)
    },
    onSaved,
    onDeleted,
  })
  const isConnected = vi.fn()
  // Subscribed before connecting, so that no status is missed.
  provider.on('status', ({ status }) => isConnected(status === 'connected'))
  // Not awaited: the editor is handed back while its chapter is still on the way, and tests call
  // settle when they need it to be there.
  void provider.connect()
  return {
    statuses,
    troubles,
    onSaved,
    onDeleted,
    isConnected,
    provider,
    close: () => provider.disconnect(),
    write: (text: string) =>
      doc.transact(() => insertNodes(body, body.length, [paragraphOf(text)]), 'the author'),
    /** Adds to the first paragraph. */
    type: (text: string) => {
      // Needs a first paragraph, so the chapter must have arrived before anything is typed.
      const paragraph = body.toDelta()[0].insert as Y.XmlText
      doc.transact(() => paragraph.insert(paragraph.length, text), 'the author')
    },
    get text() {
      return readBody(body).plainText
    },
  }
}

/**
 * Lets promises and timers that are already due run, while a retry that waits for some time stays
 * pending.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)
/** Longer than all attempts of one run together. */
const RUN_MS = 5000

beforeEach(() => {
  // Has to come before an editor opens, so that the timers it sets obey the test.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  selectAccountStorage('lin')
})
afterEach(() => vi.useRealTimers())

const flush = async () => {
  // The handlers are attached before time moves. Awaiting the promise first would hang, as the
  // fake clock stands still by itself, and a failure becomes its message, which tests can compare.
  const saved = flushEditorsForUpdate().then(
    () => 'saved',
    (error: Error) => error.message,
  )
  // The run that is going, and the one that is asked for.
  await vi.advanceTimersByTimeAsync(2 * RUN_MS)
  return await saved
}

test('a text is saved when its commit is acknowledged, not before', async () => {
  const main = new MainProcess('潮')
  const editor = open(main)
  await settle()
  editor.write('夜')
  expect(editor.statuses).toEqual(['saving'])
  await settle()
  expect(editor.statuses).toEqual(['saving', 'saved'])
  // 1000 plus the one entry in the journal.
  expect(editor.onSaved).toHaveBeenCalledWith(1001)
  expect(main.text).toBe('潮\n\n夜')
})

test('whoever comes from another window finds what they have written there, once nothing is composed, and is not shut out where that fails', async () => {
  // Messages between BroadcastChannels are not delivered by advancing a fake clock.
  vi.useRealTimers()
  const main = new MainProcess('潮')
  const editor = open(main)
  await expect.poll(() => editor.text).toBe('潮')
  const other = new BroadcastChannel('quillVane_savedChapters')
  const comeBack = async () => {
    // A channel does not hear its own messages, so a further one listens. Once it has heard, the
    // message is out, and the focus event comes after it as it would for someone changing windows.
    const heard = new Promise((resolve) =>
      new BroadcastChannel('quillVane_savedChapters').addEventListener('message', resolve, { once: true }),
    )
    other.postMessage(main.chapterId)
    await heard
    const asked = main.calls.length
    window.dispatchEvent(new Event('focus'))
    await expect.poll(() => main.calls.length).toBeGreaterThan(asked)
  }
  // Nothing is pushed, so the editor can learn of this text only by asking again.
  main.write('夜')
  // The first return fails. The editor has to keep the connection it has, which the check on
  // isConnected further down confirms.
  main.fault = (call) => (call === 'connect' ? new Error('busy') : undefined)
  await comeBack()
  main.fault = () => undefined
  editor.provider.holdBack()
  await comeBack()
  // The second return has got as far as its last call, so the text below is unchanged because it
  // is held back, not because the answer is still under way.
  await expect.poll(() => main.calls.at(-1)).toBe('disconnect')
  expect(editor.text).toBe('潮')
  editor.provider.letIn()
  expect(editor.text).toBe('潮\n\n夜')
  expect(editor.isConnected).not.toHaveBeenCalledWith(false)
  editor.write('深')
  await expect.poll(() => main.text).toBe('潮\n\n夜\n\n深')
})

test('what the main process says nothing about is overdue after seconds, until it is saved', async () => {
  const main = new MainProcess('潮')
  const editor = open(main)
  await settle()
  const { stageChapterYjsUpdate } = main.api
  let goOn = () => {}
  const silence = new Promise<void>((resolve) => (goOn = resolve))
  // Until goOn is called, the stage neither succeeds nor fails, which is a different case from a
  // fault.
  main.api.stageChapterYjsUpdate = (update) => silence.then(() => stageChapterYjsUpdate(update))
  // The author types on through the silence. The two statuses show that a new key neither starts
  // the wait again nor reports saving a second time.
  for (let second = 0; second < 5; second++) {
    editor.type('夜')
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(editor.statuses).toEqual(['saving', 'overdue'])
  goOn()
  await settle()
  expect(editor.statuses.at(-1)).toBe('saved')
})

test('what others write is taken in and never sent back, also while the chapter opens', async () => {
  const main = new MainProcess('潮')
  const editor = open(main)
  // Written before the connect is answered, so the state in that answer has it as well as the
  // push. Yjs takes in the same change once, however often it arrives.
  main.push(main.write('其一'))
  await settle()
  main.push(main.write('其二'))
  expect(editor.text).toBe('潮\n\n其一\n\n其二')
  await settle()
  expect(main.calls).toEqual(['connect'])
})

test('what is written while others are held back is saved, also where they have deleted its paragraph', async () => {
  const main = new MainProcess('潮')
  const editor = open(main)
  await settle()
  editor.provider.holdBack()
  const before = Y.encodeStateVector(main.doc)
  bodyOf(main.doc).delete(0, 1)
  // The deletion reaches the editor but is held back, so the paragraph is still there to type in.
  main.push(Y.encodeStateAsUpdate(main.doc, before))
  editor.type('夜')
  await settle()
  editor.provider.letIn()
  const [update] = main.staged.values()
  // Once a document has taken in the deletion, Yjs may discard what stood in the paragraph. The
  // letter must therefore be in the staged bytes themselves; comparing the texts would not show
  // its loss.
  const texts = Y.decodeUpdate(update!).structs.map((struct) => struct instanceof Y.Item && struct.content)
  expect(texts).toContainEqual(expect.objectContaining({ str: '夜' }))
  expect(editor.text).toBe(main.text)
})

test('leaving while a chapter opens leaves no connection behind', async () => {
  const main = new MainProcess('潮')
  const editor = open(main)
  // Closes before the connect can be answered. The late answer still opens a connection in the
  // main process, which has to be given back without its text or status reaching the editor.
  editor.close()
  await settle()
  expect([main.connections.size, editor.text, editor.isConnected.mock.calls]).toEqual([0, '', []])
})

test('a call is repeated a fixed number of times; later texts wait, and a new run saves them all', async () => {
  const main = new MainProcess()
  const editor = open(main)
  await settle()
  main.fault = (call) => (call === 'stage' ? new Error('busy') : undefined)
  editor.write('甲')
  editor.write('乙')
  await vi.advanceTimersByTimeAsync(RUN_MS)
  // Four attempts for the first text and none for the second, which waits behind it.
  expect(main.calls.filter((call) => call === 'stage')).toHaveLength(4)
  expect(editor.statuses.at(-1)).toBe('error')
  main.fault = () => undefined
  // Nobody writes or asks for a save here; time alone has to bring the new run. It commits twice,
  // once for each text.
  await vi.advanceTimersByTimeAsync(60_000)
  expect([editor.statuses.at(-1), main.text.trim(), main.journal.length]).toEqual(['saved', '甲\n\n乙', 2])
})

test('what is typed while the disk is busy goes out at once, and what was sent stays what it was', async () => {
  const main = new MainProcess('潮')
  const editor = open(main)
  await settle()
  const { stageChapterYjsUpdate } = main.api
  const sent = new Map<string, Uint8Array>()
  main.api.stageChapterYjsUpdate = async (update) => {
    // An id seen before must come with the same bytes. For a new id the comparison is with itself
    // and passes.
    expect(sent.get(update.clientUpdateId) ?? update.updateBytes).toEqual(update.updateBytes)
    sent.set(update.clientUpdateId, update.updateBytes)
    await new Promise((resolve) => setTimeout(resolve, 100))
    // The fault is asked for only after the 100 ms, so it is the state of the disk at that later
    // moment that decides.
    return await stageChapterYjsUpdate(update)
  }
  main.fault = (call) => (call === 'stage' ? new Error('busy') : undefined)
  for (const key of 'abcdefghij') {
    editor.type(key)
    await vi.advanceTimersByTimeAsync(50)
  }
  main.fault = () => undefined
  await vi.advanceTimersByTimeAsync(RUN_MS)
  // Two ids for ten keys: the first update stays as it was sent, and what is typed during its
  // attempts goes out together in the second.
  expect([main.text, editor.statuses.at(-1), sent.size]).toEqual(['潮abcdefghij', 'saved', 2])
})

test('whoever has the editors save does not wait for an author who writes on', async () => {
  const main = new MainProcess('It rained.')
  const commit = main.api.commitChapterYjsUpdate
  main.api.commitChapterYjsUpdate = async (update) => {
    await new Promise((resolve) => setTimeout(resolve, 10))
    return commit(update)
  }
  const editor = open(main)
  await settle()
  // A key every 5 ms against commits of 10 ms means there is nearly always something unsaved. A
  // flush that waited for an empty outbox would not end while the typing lasts.
  const typing = setInterval(() => editor.type('.'), 5)
  editor.write('She left.')
  const saved = vi.fn()
  void flushEditorsForUpdate().then(saved)
  await vi.advanceTimersByTimeAsync(50)
  // Read while the keys still come, since the flush must have ended by then.
  const told = [saved.mock.calls.length, main.text.includes('She left.')]
  clearInterval(typing)
  await vi.advanceTimersByTimeAsync(50)
  expect(told).toEqual([1, true])
})

test('a connection that is no longer known is made anew, and the text goes out through it once', async () => {
  const main = new MainProcess('潮')
  const editor = open(main)
  await settle()
  // The editor is not told. It finds out when its stage is refused with CHAPTER_CONNECTION_STALE,
  // and connects and stages again without a pause, as no time passes in this test.
  main.connections.clear()
  editor.write('夜')
  await settle()
  expect(main.calls).toEqual(['connect', 'stage', 'connect', 'stage', 'commit'])
  expect([main.text, editor.statuses.at(-1)]).toEqual(['潮\n\n夜', 'saved'])
})

test('what a closed editor could not save goes out under its old id when everything has to be saved', async () => {
  const main = new MainProcess('潮')
  const editor = open(main)
  await settle()
  // Staged, but never acknowledged.
  main.fault = (call) => (call === 'commit' ? new Error('busy') : undefined)
  editor.write('夜')
  await settle()
  editor.close()
  // The outbox outlives its editor, so a flush still tries the text and reports that it failed.
  expect(await flush()).toBe('EDITOR_SAVE_FAILED')
  main.fault = () => undefined
  expect(await flush()).toBe('saved')
  // The journal has exactly the staged ids, so the repeat made no new one. The connection it
  // needed is closed again.
  expect([main.text, main.journal, main.connections.size]).toEqual(['潮\n\n夜', [...main.staged.keys()], 0])
})

test('an editor that opens shows what the one before could not save, and says so', async () => {
  const main = new MainProcess('潮')
  const first = open(main)
  await settle()
  main.fault = (call) => (call === 'stage' ? new Error('busy') : undefined)
  first.write('夜')
  first.close()
  // The same chapter and so the same outbox, which still has the text of the first editor.
  const second = open(main)
  expect(second.statuses).toEqual(['saving'])
  await settle()
  // Every stage has failed so far, so the second paragraph cannot have come from the main process.
  expect(second.text).toBe('潮\n\n夜')
  main.fault = () => undefined
  expect(await flush()).toBe('saved')
  expect([main.text, main.journal.length]).toEqual(['潮\n\n夜', 1])
})

test('an editor that opens shows what is saved while its chapter is on the way', async () => {
  const main = new MainProcess('潮')
  const first = open(main)
  await settle()
  first.write('夜')
  first.close()
  const { connectChapterYjs } = main.api
  main.api.connectChapterYjs = async (chapter) => {
    // The answer is made first and handed over 10 ms later, when the commit is through. It can be
    // older than what is saved, and the editor has to show the new text all the same.
    const answer = await connectChapterYjs(chapter)
    await new Promise((resolve) => setTimeout(resolve, 10))
    expect(main.journal).toHaveLength(1)
    return answer
  }
  const second = open(main)
  await vi.advanceTimersByTimeAsync(10)
  expect(second.isConnected).toHaveBeenCalledWith(true)
  expect(second.text).toBe('潮\n\n夜')
})

test('a disk that takes nothing is left alone until a new connection, and then gets everything', async () => {
  const main = new MainProcess()
  const editor = open(main)
  await settle()
  const full = Object.assign(coded('CHAPTER_RECOVERY_REQUIRED'), { details: { storage: 'full' } })
  main.fault = (call) => (call === 'stage' ? full : undefined)
  editor.write('甲')
  await settle()
  // One attempt only, where an ordinary failure gets four.
  expect([editor.statuses.at(-1), main.calls]).toEqual(['recovery_required', ['connect', 'stage']])
  expect(editor.troubles.at(-1)).toBe('full')
  main.fault = () => undefined
  await vi.advanceTimersByTimeAsync(60_000)
  expect([editor.statuses.at(-1), main.text.trim()]).toEqual(['saved', '甲'])
  // The old token would still be accepted, yet a connect comes before the second stage.
  expect(main.calls).toEqual(['connect', 'stage', 'connect', 'stage', 'commit'])
})

test('however long the disk was full, the text is saved within seconds once there is room', async () => {
  const main = new MainProcess()
  const editor = open(main)
  await settle()
  // Connecting fails as well, for ten minutes. Being saved 5 seconds later means that the pause
  // between attempts must not keep growing.
  main.fault = () => coded('CHAPTER_RECOVERY_REQUIRED')
  editor.write('甲')
  await vi.advanceTimersByTimeAsync(600_000)
  main.fault = () => undefined
  await vi.advanceTimersByTimeAsync(5000)
  expect([editor.statuses.at(-1), main.text.trim()]).toEqual(['saved', '甲'])
})

test.each([
  ['while it is open', (main: MainProcess) => main.close()],
  ['unnoticed', () => {}],
])('the text of a chapter that is deleted %s is kept, and holds nothing up', async (_, tell) => {
  const main = new MainProcess('潮')
  const editor = open(main)
  await settle()
  // In the case without an event the editor has to find out by itself, after its stages have
  // failed with an error that has no code.
  main.isDeleted = true
  main.fault = (call) => (call === 'stage' ? new Error('Chapter does not exist.') : undefined)
  editor.write('夜')
  tell(main)
  await vi.advanceTimersByTimeAsync(RUN_MS)
  expect(editor.onDeleted).toHaveBeenCalledOnce()
  expect(editor.isConnected).toHaveBeenLastCalledWith(false)
  expect(editor.statuses.at(-1)).toBe('dirty')
  expect(readKeptTexts()).toContainEqual({
    chapterId: main.chapterId,
    text: '潮\n\n夜',
    keptAt: expect.any(Number),
  })
  // The text never reached the main process, but as it is kept elsewhere it no longer counts as
  // unsaved.
  expect(await flush()).toBe('saved')
})

test('of two chapters that were deleted under their author both texts are kept, until they let one go', () => {
  for (const chapterId of ['the lamp', 'the storm']) keepText(chapterId, `She wrote of ${chapterId}.`)
  const kept = () => readKeptTexts().map(({ text }) => text)
  // Compared loosely, because texts kept by other tests under the same account may be there too.
  expect(kept()).toEqual(expect.arrayContaining(['She wrote of the lamp.', 'She wrote of the storm.']))
  dropKeptText('the lamp')
  expect(kept()).not.toContain('She wrote of the lamp.')
  expect(kept()).toContain('She wrote of the storm.')
})

test('what is written in a chapter that has come back is saved, however soon it is opened again', async () => {
  const main = new MainProcess('潮')
  const first = open(main)
  await settle()
  // Reports the deletion while the chapter goes on existing, as if it had been restored at once.
  // What the outbox learnt from this must not stop the second editor, which opens before any time
  // has passed.
  main.close()
  first.close()
  const second = open(main)
  await settle()
  second.write('夜')
  expect(await flush()).toBe('saved')
  expect(main.text).toBe('潮\n\n夜')
})
