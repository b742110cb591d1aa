/*
 * Plays a random but repeatable history on two syncing programs and checks that nothing written is
 * lost. Each step draws a program and a deed from `DEEDS`: writing, adding, deleting or restoring
 * a chapter, killing the program, or switching the cloud off or on. `write` notes a sentence in
 * `sentences` only after the program has it in its chapters. At the end both programs must hold
 * equal chapters, and each noted sentence must turn up in a chapter or a recovery copy.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'
import { TwoComputers } from './two-computers.ts'

/** Another one is another history. */
const seed = Number(process.env.SEED ?? 1)
const STEPS = 12

const pair = new TwoComputers({ pace: 0.05 })
const programs: Program[] = []

/** Both have a novel of three chapters. */
beforeAll(async () => {
  programs.push(...(await pair.startInSync()))
  await programs[0]!.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    for (const title of ['One', 'Two', 'Three']) await api.createChapter({ projectId, title })
  })
  // The deeds take it for granted that either program has a novel, so no history begins before the
  // second one has received it.
  const arrived = async () => (await chaptersOn(programs[1]!)).length === 3
  await vi.waitUntil(arrived, { interval: 300, timeout: 60_000 })
})
afterAll(() => pair.dispose())

let state = seed
/** A whole number below `end`. */
function random(end: number): number {
  // `Math.imul` keeps the low 32 bits and `>>> 0` makes them unsigned, so the state stays between
  // 0 and 2 ** 32 - 1. Seed 1 gives 1,015,568,748, a fraction of about 0.236, and so `random(2)`
  // is 0. Any added or removed draw changes the rest of the history for a given seed.
  state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
  return Math.floor((state / 2 ** 32) * end)
}

const chaptersOn = (program: Program) =>
  program.ask(async (api) => {
    const [novel] = await api.listProjects()
    // Without a novel the list is empty rather than an error, which the wait in `beforeAll` needs.
    const chapters = novel ? await api.listChapters({ projectId: novel.id }) : []
    return Promise.all(
      chapters.map(async ({ id, orderIndex, title }) => {
        // It may be on its way.
        const chapter = await api.getChapter({ id }).catch(() => null)
        return { orderIndex, title, text: chapter?.plainText.trim() }
      }),
    )
  })
const trashOn = (program: Program) =>
  program.ask(async (api) => {
    const copies = await api.listChapterRecovery({})
    return Promise.all(copies.map(async ({ id }) => (await api.previewChapterRecovery({ id }))?.plainText))
  })

const sentences: string[] = []

async function write(program: Program): Promise<void> {
  // The number makes each sentence unique, and the word after it keeps 1 from being found within
  // 11.
  const sentence = `Sentence ${sentences.length} stands here.`
  const { page } = program
  await page.evaluate("location.hash = '#/'")
  await openWritingRoom(page)
  const chapters = page.getByRole('button', { name: /^(One|Two|Three|New \d+)$/ })
  await chapters.nth(random(await chapters.count())).click()
  const prose = page.locator('[data-chapter-prose][contenteditable=true]')
  const refusal = page.getByRole('button', { name: 'Open again' })
  await prose.or(refusal).waitFor()
  // A chapter may refuse to open. Nothing has been typed then, so nothing is noted, and the number
  // is used again.
  if (await refusal.isVisible()) return
  await prose.click()
  // Only the two ends are used, so both computers often write in the same place.
  await page.keyboard.press(random(2) ? 'Control+End' : 'Control+Home')
  await page.keyboard.type(`${sentence} `)
  // What was typed in the last moment before a crash may be gone.
  await expect.poll(async () => JSON.stringify(await chaptersOn(program))).toContain(sentence)
  sentences.push(sentence)
}

async function killAndStart(index: number): Promise<void> {
  await programs[index]!.killAll()
  // The slot is overwritten because the old `Program` is dead. Each step reads its program from
  // this array anew.
  programs[index] = await [pair.desk, pair.train][index]!.start(pair.env)
}

/**
 * Writing fills three of the eight places, so it is drawn three times in eight.
 */
const DEEDS: ((program: Program, index: number) => unknown)[] = [
  write,
  write,
  write,
  (program) =>
    program.ask(
      async (api, title) => {
        const [novel] = await api.listProjects()
        await api.createChapter({ projectId: novel!.id, title })
      },
      `New ${random(1000)}`,
    ),
  (program) =>
    program.ask(async (api, place) => {
      const [novel] = await api.listProjects()
      // `place` is drawn in the test and handed over, so the seed decides it. The remainder fits
      // it to the list: 7 with three chapters means index 1.
      const chapters = await api.listChapters({ projectId: novel!.id })
      // As long as its text is on its way it can't be deleted.
      if (chapters.length > 2)
        await api.deleteChapter({ id: chapters[place % chapters.length]!.id }).catch(() => {})
    }, random(12)),
  (program) =>
    program.ask(async (api) => {
      const [copy] = await api.listChapterRecovery({})
      if (copy) await api.restoreChapterRecovery({ id: copy.id })
    }),
  (_program, index) => killAndStart(index),
  () => {
    // The state is read into a constant first. A new function that called `pair.cloud.isOut`
    // itself would call itself without end.
    const isBroken = pair.cloud.isOut('')
    pair.cloud.isOut = () => !isBroken
  },
]

test(`two programs that are killed at any moment end equal, with every sentence (SEED=${seed})`, async () => {
  for (let step = 0; step < STEPS; step++) {
    const index = random(2)
    await DEEDS[random(DEEDS.length)]!(programs[index]!, index)
  }
  // The cloud must be reachable again before the programs can become equal.
  pair.cloud.isOut = () => false
  // In the middle of what it has to send.
  await killAndStart(random(2))
  const isEqual = async () => {
    for (const program of programs) await program.ask((api) => api.retrySyncNow())
    const [one, other] = await Promise.all(programs.map(chaptersOn))
    expect(one).toEqual(other)
  }
  // `waitFor` tries again as long as the callback throws, so the failed `expect` inside it means
  // "not yet" until the time is up.
  await vi.waitFor(isEqual, { interval: 500, timeout: 60_000 })
  const found = JSON.stringify(
    await Promise.all(programs.flatMap((each) => [chaptersOn(each), trashOn(each)])),
  )
  // Comparing the missing sentences with an empty list makes a failure name the ones that were
  // lost.
  expect(sentences.filter((sentence) => !found.includes(sentence))).toEqual([])
})
