/*
 * Plays random histories of writing, deleting, syncing and breaking off on two or three computers
 * that share one chapter and one test cloud. At the end no sentence may stand twice, and one may
 * be missing only if somebody deleted it while it stood in his copy. fast-check draws the steps; a
 * `History` begins with one synced sentence, lives the steps in turn and then settles until all
 * computers read the same. Sentences are numbered tags, so that they can be counted in the text.
 * The switches of the cloud are shared by all computers, so a step that sets them also puts them
 * back.
 */
import fc from 'fast-check'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { bodyOf, nodesOf, textOfBlock } from '../../../shared/document/index.ts'
import { createChapter, createProject } from '../../novel/index.ts'
import { SyncedComputer } from '../synced-computer.ts'

let cloud: TestCloud
beforeAll(async () => {
  cloud = await TestCloud.start()
})
afterAll(() => cloud.stop())

/** What becomes of the line while a computer syncs. */
const LINES = {
  // True means that the call fails. `calls` counts each method for itself within one sync, so
  // `only send` lets the first pull through and stops those after it.
  sync: () => false,
  'only hear': (method: string) => method.startsWith('Push'),
  'only send': (method: string, calls: number) => method === 'PullChapterYjsUpdates' && calls > 1,
}
/**
 * The numbers are weights, not per cent. They add up to 124, so about every fourth step writes in
 * a paragraph, and the cloud begins anew in fewer than one of a hundred.
 */
const DEEDS = {
  'write a paragraph': 15,
  'write in a paragraph': 30,
  'delete a paragraph': 15,
  sync: 20,
  'only hear': 10,
  'only send': 10,
  'send unheard': 5,
  restart: 4,
  'cut the power': 6,
  compact: 6,
  leave: 2,
  'begin anew': 1,
}
interface Step {
  does: keyof typeof DEEDS
  computer: number
  place: number
}

function histories(computers: number): fc.Arbitrary<Step[]> {
  const deeds = Object.entries(DEEDS).map(([does, weight]) => ({ weight, arbitrary: fc.constant(does) }))
  const step = fc.record({ does: fc.oneof(...deeds), computer: fc.nat(computers - 1), place: fc.nat(9) })
  // By default fast-check keeps arrays well below their greatest length; with `max` all lengths
  // from 20 to 50 are drawn.
  return fc.array(step as fc.Arbitrary<Step>, { minLength: 20, maxLength: 50, size: 'max' })
}

class History {
  readonly computers: SyncedComputer[]
  chapterId = ''
  written = 0
  /** Sentences that somebody deleted who had them before their eyes. */
  readonly unwanted = new Set<string>()

  constructor(computers: number) {
    cloud.backend.cloud.beginDataset(cloud.userId)
    this.computers = Array.from({ length: computers }, () => new SyncedComputer(cloud).expectPowerCuts())
  }

  async begin(): Promise<void> {
    const [first] = this.computers
    const projectId = await first!.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }).id)
    this.chapterId = await first!.do((db) => createChapter(db, { projectId }).id)
    await first!.edit(this.chapterId, (editor) => editor.write(this.newSentence()))
    for (const computer of this.computers) {
      await computer.syncRows()
      await computer.syncTexts()
    }
  }

  newSentence = () => `<${this.written++}>`

  async live({ does, computer: index, place }: Step): Promise<void> {
    const computer = this.computers[index]!
    if (does === 'restart') return computer.restart()
    if (does === 'cut the power') return void (this.computers[index] = computer.afterPowerCut(cloud))
    if (does === 'begin anew') {
      // All words are in line before the dataset is replaced, so this deed alone can excuse no
      // missing sentence.
      await this.settle()
      return cloud.backend.cloud.beginDataset(cloud.userId)
    }
    if (does === 'compact') return computer.compactTexts()
    if (does === 'leave') return this.leave(index)
    if (does in LINES || does === 'send unheard') return this.sync(computer, does as keyof typeof LINES)
    await computer.edit(this.chapterId, (editor) => {
      const blocks = nodesOf(bodyOf(editor.doc)).flatMap((node) =>
        node.kind === 'block' ? [node.block] : [],
      )
      // Place 7 among three blocks means block 1. With no block the divisor is 1, not 0, and the
      // step writes a paragraph instead.
      const at = place % Math.max(1, blocks.length)
      const block = blocks[at]
      if (does === 'write a paragraph' || !block) return editor.write(this.newSentence(), at)
      const text = textOfBlock(block)
      if (does === 'write in a paragraph') return editor.insert(at, place * 3, this.newSentence())
      // Only what this computer shows counts as deleted knowingly. A sentence that another one has
      // added to the paragraph unseen is not noted, and has to survive.
      for (const [sentence] of text.matchAll(/<\d+>/g)) this.unwanted.add(sentence)
      return editor.remove(at)
    })
  }

  async sync(computer: SyncedComputer, how: keyof typeof LINES | 'send unheard'): Promise<void> {
    const { cloud: switches } = cloud.backend
    const calls = new Map<string, number>()
    if (how === 'send unheard') switches.losesAnswer = (method) => method.startsWith('Push')
    else
      switches.isOut = (method) => {
        calls.set(method, (calls.get(method) ?? 0) + 1)
        return LINES[how](method, calls.get(method)!)
      }
    // A failure of an earlier step leaves a time to wait for, and until then the chapter would be
    // passed over. Without its row the chapter is tried at once.
    computer.all('DELETE FROM sync_run_state RETURNING 1')
    await computer.syncTexts().catch(() => {})
    switches.isOut = switches.losesAnswer = () => false
  }

  /** Sends all that it has, hears nothing of what becomes of it and is never seen again. A new computer takes its place. */
  async leave(index: number): Promise<void> {
    const { cloud: switches } = cloud.backend
    const computer = this.computers[index]!
    let hasPushed = false
    switches.isOut = (method) => {
      hasPushed ||= method === 'PushChapterYjsUpdate'
      return hasPushed && method === 'PullChapterYjsUpdates'
    }
    computer.all('DELETE FROM sync_run_state RETURNING 1')
    await computer.syncTexts().catch(() => {})
    switches.isOut = () => false
    const next = (this.computers[index] = new SyncedComputer(cloud).expectPowerCuts())
    for (const each of [computer, ...this.computers]) await each.syncRows()
    await this.sync(next, 'sync')
  }

  async settle(): Promise<void> {
    for (let round = 0; round < 12; round++) {
      for (const computer of this.computers) await this.sync(computer, 'sync')
      const owed = this.computers.flatMap((computer) =>
        computer.all('SELECT 1 FROM chapter_unsettled_updates'),
      )
      const texts = await this.texts()
      // Equal texts are not enough: a computer may still have updates of which it does not know
      // what became.
      if (owed.length === 0 && texts.every((text) => text === texts[0])) return
    }
    throw new Error('They never come to rest.')
  }

  texts = () => Promise.all(this.computers.map((computer) => computer.read(this.chapterId)))
}

test.each([2, 3])(
  'whatever %i computers write in a chapter, every sentence stands there once',
  async (computers) => {
    // The seed is fixed unless the environment names another, so a usual run repeats the same 12
    // histories. A failing one is reported as it is, without a search for a shorter one.
    await fc.assert(
      fc.asyncProperty(histories(computers), async (steps) => {
        const history = new History(computers)
        await history.begin()
        for (const step of steps) await history.live(step)
        await history.settle()
        const [text] = await history.texts()
        const sentences = Array.from({ length: history.written }, (_, at) => `<${at}>`)
        // A text that has `<3>` twice falls into three pieces, which makes a count of 2. The
        // closing bracket keeps `<1>` from being found in `<12>`.
        const counts = sentences.map((sentence) => [sentence, text!.split(sentence).length - 1] as const)
        const wrong = counts.filter(
          ([sentence, count]) => count > 1 || (count === 0 && !history.unwanted.has(sentence)),
        )
        expect(wrong).toEqual([])
      }),
      {
        numRuns: Number(process.env.HISTORIES ?? 12),
        seed: Number(process.env.SEED ?? 1),
        endOnFailure: true,
      },
    )
  },
  1_800_000,
)
