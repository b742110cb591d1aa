import { randomUUID } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import * as Y from 'yjs'
import type { LiveChapterBody } from '../../main/novel/index.ts'
import { bodyOf, insertNodes, nodesOf, paragraphOf } from '../../shared/document/index.ts'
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
    const editor = new Y.Doc()
    bodyOf(editor)
    Y.applyUpdate(editor, stateUpdate)
    const typed = new Map<string, string>()
    for (let record = 0; record < records; record++) {
      const clientUpdateId = randomUUID()
      const character = ledger.newCharacter()
      // Every record continues the ones before, and none of those may take it along.
      const updateBytes = typeInto(editor, character)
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
    // Dead, it clears nothing away that is being read here.
    await victim.kill()
    const kept = filesBelow(folder).map((path) => readFileSync(path))
    const lost = damaged.filter((bytes) => !kept.some((other) => other.equals(bytes)))
    if (lost.length > 0) throw new Error(`${lost.length} damaged records are gone`)
    return damaged.length
  } finally {
    await victim.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}

/** At the end of the text, on a new line as often as not. */
function typeInto(doc: Y.Doc, character: string): Uint8Array {
  const body = bodyOf(doc)
  const last = nodesOf(body).at(-1)
  const before = Y.encodeStateVector(doc)
  doc.transact(() => {
    if (last?.kind !== 'block' || last.block.length === 0 || chance(2) === 0) {
      insertNodes(body, body.length, [paragraphOf(character)])
    } else last.block.insert(last.block.length, character)
  })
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
