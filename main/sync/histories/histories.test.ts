/*
 * Plays random histories of two or three computers against one test cloud and checks that nothing
 * is lost, doubled or different at the end. fast-check draws a list of steps; each step becomes a
 * scene, and its name is looked up in the tables of deeds. Every history starts from the same
 * small novel, then lives its steps, settles, empties the trash, lets a new computer join and asks
 * for faults. The cloud is shared by all runs, and each new History begins its dataset anew.
 */
import fc from 'fast-check'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { createChapter, createOutlineNode, createProject } from '../../novel/index.ts'
import { createAsset, createPlotline } from '../../story/index.ts'
import { openDataFolder } from '../synced-computer.ts'
import { addSkill, AUTHORS_DEEDS } from './authors-deeds.ts'
import { HARD_DEEDS, OTHER_DEEDS } from './deeds.ts'
import { History } from './history.ts'
import { Scene, type Step } from './scene.ts'

let cloud: TestCloud
let clearAway: () => void
beforeAll(async () => {
  cloud = await TestCloud.start()
  clearAway = openDataFolder(cloud.userId)
})
afterAll(async () => {
  await cloud.stop()
  clearAway()
})

async function live(history: History, step: Step): Promise<void> {
  // Made anew for each step, so that the scene is drawn from the history as it stands after the
  // steps before.
  const scene = new Scene(history, step)
  const [, authorsDeed] = AUTHORS_DEEDS[step.does] ?? []
  if (authorsDeed) {
    const task = authorsDeed(scene)
    if (task) await history.author(scene.computer, task)
    return
  }
  // These do their own bookkeeping of unwanted words, so they are not wrapped in History.author.
  const [, deed] = (OTHER_DEEDS[step.does] ?? HARD_DEEDS[step.does])!
  await deed(scene)
}

function histories(computers: number, isHard: boolean): fc.Arbitrary<Step[]> {
  // Spreading false adds nothing, so the hard deeds are drawn only when isHard is true.
  const deeds = Object.entries({ ...AUTHORS_DEEDS, ...OTHER_DEEDS, ...(isHard && HARD_DEEDS) })
  const does = fc.oneof(...deeds.map(([name, [weight]]) => ({ weight, arbitrary: fc.constant(name) })))
  // Both bounds are inclusive: with three computers the index is 0, 1 or 2, and place runs from 0
  // to 999.
  const step = fc.record({ does, computer: fc.nat(computers - 1), place: fc.nat(999) })
  return fc.array(step, { minLength: 20, maxLength: 60, size: 'max' })
}

/** A novel with two volumes, which every computer has. */
async function begin(history: History): Promise<void> {
  const { newWord: word } = history
  const computer = history.turnOf(0)
  await computer.do((db) => {
    const { id: projectId } = createProject(db, { title: word(), language: 'en-US' })
    for (const _volume of [1, 2]) {
      const { id: volumeId } = createOutlineNode(db, { projectId, nodeType: 'volume', title: word() })
      for (const _chapter of [1, 2]) createChapter(db, { projectId, volumeId, title: word() })
    }
    for (const _asset of [1, 2, 3]) createAsset(db, { projectId, name: word(), type: 'character' })
    createPlotline(db, { projectId, name: word() })
    addSkill(db, word)
  })
  // Rows alone hold no prose, so each of the four chapters gets a paragraph of one word.
  for (const { id } of computer.all('SELECT id FROM chapters') as { id: string }[])
    await computer.edit(id, (editor) => editor.write(word()))
  // The first computer made everything and syncs first, so the others find it in the cloud. A
  // failure isn't caught here and fails the run.
  for (const each of history.computers) await history.sync(each)
}

/** A history that failed is told with its path; with a word's way through it, one sees where that was lost. */
const { HISTORIES = 6, SEED = 1, HISTORY, WORD } = process.env

test.each([
  [2, 'while the cloud is well', false],
  [3, 'while the cloud is well', false],
  [2, 'whatever becomes of the cloud', true],
  [3, 'whatever becomes of the cloud', true],
])(
  '%i computers end equal with one that comes late, no word is lost or there twice, and chapters count from one, %s',
  async (computers, _when, isHard) => {
    const run = async (steps: Step[]) => {
      const history = new History(cloud, computers)
      const disconnect = history.connect()
      try {
        await begin(history)
        for (const step of steps) {
          await live(history, step)
          if (WORD) console.log(step.computer, step.does, '>', await history.whereIs(WORD))
        }
        // The order matters: the trash is emptied once all agree, the late computer must then
        // catch up with the restored novels too, and faults reads prose and numbering from the
        // first computer only, which is enough once all are equal.
        await history.settle()
        if (WORD) console.log('settled >', await history.whereIs(WORD))
        await history.emptyTrash()
        await history.lateComer()
        expect(await history.faults()).toEqual([])
      } finally {
        // The ports answer for this history's computers, so they are disconnected before the
        // databases close.
        disconnect()
        history.end()
      }
    }
    // A failing history is reported as drawn, without shrinking, because endOnFailure stops there.
    // To replay one, give its path as HISTORY together with the same SEED.
    await fc.assert(fc.asyncProperty(histories(computers, isHard), run), {
      numRuns: Number(HISTORIES),
      seed: Number(SEED),
      ...(HISTORY && { path: HISTORY }),
      endOnFailure: true,
    })
  },
  3_600_000,
)
