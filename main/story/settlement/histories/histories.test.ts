import fc from 'fast-check'
import { expect, test } from 'vitest'
import { runInTransaction } from '../../../runtime/index.ts'
import { createAsset } from '../../assets/index.ts'
import { rebuildRelationProjection, rebuildStateProjection } from '../../ledger/index.ts'
import { createPlotline } from '../../plotlines/index.ts'
import { resolveEntrySceneState } from '../../scene/index.ts'
import { answerAll, Book } from './book.ts'
import { DEEDS, type Dice, WAYS_BACK } from './deeds.ts'

// Chapters are settled, corrected by their author, deleted and brought back at random. Nothing that may be done is refused, what
// comes back from the trash says what it said, and every chapter can be settled again. To look for more:
// HISTORIES=500 SEED=7 npx vitest run main/story/settlement/histories

const { HISTORIES = '5', SEED = '1' } = process.env

const all = { ...DEEDS, ...WAYS_BACK }
const deeds = fc.array(
  fc.oneof(...Object.entries(all).map(([name, [weight]]) => ({ weight, arbitrary: fc.constant(name) }))),
  { minLength: 20, maxLength: 60, size: 'max' },
)

function begin(): Book {
  const book = new Book()
  const { connection, projectId, env, word } = book
  for (const type of ['character', 'character', 'character', 'location', 'item'] as const)
    createAsset(connection, { projectId, type, name: word() }, {}, env)
  for (const _ of [1, 2]) createPlotline(connection, { projectId, name: word() }, env)
  for (const _ of [1, 2, 3]) book.addChapter()
  return book
}

class Undone extends Error {}

/** A chapter can be settled as it is, and taken back whole; what is stored of the present is what its records say. */
function expectSound(book: Book, chapterId: string): void {
  const { connection, projectId, env } = book
  const chapter = book.prepare(chapterId)
  if (chapter.bodyChars)
    book.resolve(
      chapter,
      answerAll(chapter, () => 'keep'),
    )
  const takeBack = () => {
    book.settle(
      chapter,
      answerAll(chapter, () => 'retract'),
    )
    throw new Undone()
  }
  expect(() => runInTransaction(connection, takeBack)).toThrow(Undone)
  resolveEntrySceneState(connection, projectId, { chapterId, additionalAssetIds: book.assets() })
  const readPresent = () => [
    book.find('SELECT asset_id || facet || value FROM asset_state_current ORDER BY 1'),
    book.find(
      "SELECT relation_ref || relation_type || coalesce(description, '') FROM asset_relation_current ORDER BY 1",
    ),
  ]
  const present = readPresent()
  rebuildStateProjection(connection, projectId, [], env)
  rebuildRelationProjection(connection, projectId, [], env)
  expect(readPresent()).toEqual(present)
}

test('whatever is settled, corrected and deleted, what comes back from the trash says what it said', () => {
  fc.assert(
    fc.property(deeds, fc.gen(), (history, chance) => {
      const dice: Dice = {
        pick: (list) => list[chance(fc.nat, { max: Math.max(list.length - 1, 0) })],
        once: (times) => chance(fc.nat, { max: times - 1 }) === 0,
      }
      const book = begin()
      for (const name of history) {
        const before = book.read()
        all[name]![1](book, dice)
        if (name in WAYS_BACK) expect(book.read(), name).toEqual(before)
        // Only authors correct: a settlement may end that, and begin none.
        if (name === 'a chapter is settled')
          expect(before.corrections).toEqual(expect.arrayContaining(book.read().corrections!))
        expectSound(book, dice.pick(book.chapters)!)
      }
      book.connection.close()
    }),
    { numRuns: Number(HISTORIES), seed: Number(SEED) },
  )
}, 3_600_000)
