import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { LiveChapterBody } from '../../main/novel/index.ts'
import { Ledger } from './ledger.ts'
import { Victim } from './victim-process.ts'
import { assist, chance, Typist } from './writers.ts'

const CHAPTER_ROUNDS = 10
const LONGEST_ROUND_MS = 700

/**
 * Kills the program at random moments while two authors type in one chapter and the assistant adds to it.
 * After each start every chapter has to say what was saved, once. Answers how many characters that were.
 */
export async function proveThatKillingLosesNothing(script: string, kills: number): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'torture-'))
  const chapters: { id: string; ledger: Ledger }[] = []
  let victim = await Victim.start(script, folder)
  try {
    const { id: projectId } = await victim.request('1', 'projectCreate', {
      title: 'Tides',
      language: 'en-US',
    })
    for (let round = 0; round < kills; round++) {
      if (round % CHAPTER_ROUNDS === 0) {
        const { id } = await victim.request('1', 'chapterCreate', { projectId })
        chapters.push({ id, ledger: new Ledger() })
      }
      const chapter = chapters.at(-1)
      if (!chapter) break
      await writeUntilKilled(victim, chapter)
      victim = await Victim.start(script, folder)
      await compare(victim, chapter, `after kill ${round + 1}`)
    }
    for (const chapter of chapters) await compare(victim, chapter, 'in the end')
    return chapters.reduce((sum, { ledger }) => sum + ledger.savedCount, 0)
  } finally {
    await victim.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}

async function writeUntilKilled(
  victim: Victim,
  { id, ledger }: { id: string; ledger: Ledger },
): Promise<void> {
  const stop = new AbortController()
  const typists = await Promise.all(['1', '2'].map((window) => Typist.sitDown(victim, ledger, id, window)))
  const writers = [
    ...typists.map((typist) => typist.type(stop.signal)),
    assist(victim, ledger, id, stop.signal),
  ]
  // Nobody is told of the kill, so whoever stops before it has been refused something.
  await Promise.race([delay(chance(LONGEST_ROUND_MS)), ...writers])
  stop.abort()
  await victim.kill()
}

async function compare(
  victim: Victim,
  { id, ledger }: { id: string; ledger: Ledger },
  when: string,
): Promise<void> {
  const editor = await Typist.sitDown(victim, ledger, id, '1')
  const { plainText } = await victim.tell<LiveChapterBody>({ read: id })
  for (const [reader, text] of Object.entries({ 'the program': plainText, 'an editor': editor.text })) {
    const faults = ledger.faultsOf(text)
    if (faults.length > 0) throw new Error(`${when}, ${reader} reads another text:\n${faults.join('\n')}`)
  }
}
