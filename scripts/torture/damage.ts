import { randomUUID } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import * as Y from 'yjs'
import type { LiveChapterBody } from '../../main/novel/index.ts'
import { bodyOf, insertNodes, paragraphOf } from '../../shared/document/index.ts'
import { Ledger } from './ledger.ts'
import { Victim } from './victim-process.ts'
import { chance } from './writers.ts'

/**
 * Cuts records of the crash spool, or flips single bits in them, while the program is dead. After its start the
 * good ones are in the text, and every damaged one still lies somewhere, byte for byte. Answers how many those are.
 */
export async function proveThatDamageIsSetAside(script: string, records: number): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'torture-'))
  const ledger = new Ledger()
  let victim = await Victim.start(script, folder)
  try {
    const { id: projectId } = await victim.request('1', 'projectCreate', {
      title: 'Tides',
      language: 'en-US',
    })
    const { id: chapterId } = await victim.request('1', 'chapterCreate', { projectId })
    const { connectionToken, stateUpdate } = await victim.request('1', 'chapterYjsConnect', { chapterId })
    const typed = new Map<string, string>()
    for (let record = 0; record < records; record++) {
      const clientUpdateId = randomUUID()
      const character = ledger.newCharacter()
      // Every record continues the same text, so the loss of one takes none of the others along.
      const updateBytes = typeInto(stateUpdate, character)
      await victim.request('1', 'chapterYjsStageUpdate', {
        chapterId,
        connectionToken,
        clientUpdateId,
        updateBytes,
      })
      ledger.note(character, 'saved')
      typed.set(`${clientUpdateId}.update`, character)
    }
    await victim.kill()

    const damaged: Buffer[] = []
    for (const path of filesBelow(folder).filter((file) => file.endsWith('.update'))) {
      if (chance(2) === 0) continue
      const bytes = damage(readFileSync(path))
      writeFileSync(path, bytes)
      damaged.push(bytes)
      ledger.note(typed.get(path.slice(path.lastIndexOf('/') + 1)) ?? '', 'deleted')
    }

    victim = await Victim.start(script, folder)
    await victim.request('1', 'chapterYjsConnect', { chapterId })
    const { plainText } = await victim.tell<LiveChapterBody>({ read: chapterId })
    const faults = ledger.faultsOf(plainText)
    if (faults.length > 0) throw new Error(`The text is another one:\n${faults.join('\n')}`)
    const kept = filesBelow(folder).map((path) => readFileSync(path))
    const lost = damaged.filter((bytes) => !kept.some((other) => other.equals(bytes)))
    if (lost.length > 0) throw new Error(`${lost.length} damaged records are gone`)
    return damaged.length
  } finally {
    await victim.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}

function typeInto(state: Uint8Array, character: string): Uint8Array {
  const doc = new Y.Doc()
  const body = bodyOf(doc)
  Y.applyUpdate(doc, state)
  const before = Y.encodeStateVector(doc)
  doc.transact(() => insertNodes(body, body.length, [paragraphOf(character)]))
  return Y.encodeStateAsUpdate(doc, before)
}

function damage(bytes: Buffer): Buffer {
  if (chance(2) === 0) return bytes.subarray(0, chance(bytes.length))
  const bit = chance(8 * bytes.length)
  const flipped = Buffer.from(bytes)
  flipped.writeUInt8(flipped.readUInt8(bit >> 3) ^ (1 << (bit & 7)), bit >> 3)
  return flipped
}

const filesBelow = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
