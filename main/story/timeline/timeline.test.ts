/*
 * Tests the order of events and the list of eras. The search for circles is compared with a
 * simpler method on random edges, while constraints and eras are stored in a new story database
 * for each test. The outbox shows which calls were recorded for sync.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { StoryOnPaper } from '../story-on-paper.ts'
import {
  createOrderConstraint,
  deleteOrderConstraint,
  findOrderCycle,
  listOrderConstraints,
  listStoryEras,
  parseEras,
  setStoryEras,
} from './index.ts'

test('a circle is found exactly when the events cannot be put in a row', () => {
  // With only six events, random edges often meet and close circles, and an event may also come
  // before itself.
  const event = fc.constantFrom('a', 'b', 'c', 'd', 'e', 'f')
  const edge = fc.record({ before: event, after: event })
  fc.assert(
    fc.property(fc.array(edge, { maxLength: 9 }), (edges) => {
      // Events that nothing comes before leave the row one after another; those in a circle never do.
      let left = edges
      // Starting at -1 makes the first pass run, and the loop ends when a pass removes nothing.
      // For a → b and b → c, the first pass drops a → b, the second b → c, and the third finds
      // nothing left.
      for (let size = -1; size !== left.length;) {
        size = left.length
        left = left.filter(({ before }) => left.some(({ after }) => after === before))
      }
      const cycle = findOrderCycle(edges)
      expect(cycle !== null).toBe(left.length > 0)
      if (!cycle) return
      expect(cycle.at(-1)).toBe(cycle[0])
      // The slice begins one event later, so `cycle[index]` is the event just before `after`, and
      // each such step must be a given edge.
      for (const [index, after] of cycle.slice(1).entries()) {
        expect(edges).toContainEqual({ before: cycle[index], after })
      }
    }),
  )
  const chain = Array.from({ length: 20_000 }, (_, index) => ({ before: `${index}`, after: `${index + 1}` }))
  expect(findOrderCycle(chain)).toBeNull()
})

test('events keep one order; those that are deleted stand in nobody’s way', () => {
  const story = new StoryOnPaper()
  const { connection, projectId } = story
  for (const name of ['fire', 'feast', 'flood']) story.asset(name, 'event')
  const order = (beforeEventAssetId: string, afterEventAssetId: string, note?: string) =>
    createOrderConstraint(connection, { projectId, beforeEventAssetId, afterEventAssetId, note })
  const first = order('fire', 'feast', ' as told ')
  order('feast', 'flood')
  // The padded name finds the same constraint, and the call without a note leaves the stored one
  // as it is.
  expect([first.note, order('fire', ' feast ').id]).toEqual(['as told', first.id])
  expect(order('fire', 'feast', 'as Lin says')).toMatchObject({ id: first.id, note: 'as Lin says' })
  expect(() => order('flood', 'fire')).toThrow('flood → fire')
  expect(() => order('fire', 'fire')).toThrow(expect.objectContaining({ code: 'VALIDATION_FAILED' }))
  expect(() => order('fire', ' ')).toThrow('至少需要两个事件才能建立时序约束。')
  // Both constraints run through the feast, so both leave the list, and flood → fire, refused
  // above, is now accepted.
  connection.prepare("UPDATE assets SET deleted_at = 1 WHERE id = 'feast'").run()
  expect(listOrderConstraints(connection, projectId)).toEqual([])
  const { id } = order('flood', 'fire')
  deleteOrderConstraint(connection, id)
  // The refused calls and the plain repeat leave no entry; the one update comes from the new note.
  expect(story.outbox('event_order_constraints')).toEqual(['create', 'create', 'update', 'create', 'delete'])
})

test('eras keep their order and their ids, and each has its own', () => {
  const { connection, projectId } = new StoryOnPaper()
  const [stone, , iron] = setStoryEras(connection, projectId, [
    { id: 'x', name: ' Stone ' },
    { id: 'y', name: ' ' },
    { id: 'x', name: 'Bronze' },
    { name: 'Iron' },
  ])
  // The nameless entry is dropped before numbering, so Iron, given fourth, has order 2.
  expect([stone, iron!.order]).toEqual([{ id: 'x', name: 'Stone', order: 0 }, 2])
  const eras = listStoryEras(connection, projectId)
  expect([eras.map(({ name }) => name), new Set(eras.map(({ id }) => id)).size]).toEqual([
    ['Stone', 'Bronze', 'Iron'],
    3,
  ])
})

// Broken JSON and an object in place of a list give no eras. An order of "x" counts as missing, so
// A keeps its position.
test.each([
  [null, []],
  ['{', []],
  ['{"id":"a"}', []],
  ['[{"id":"a","name":"A","order":5},{"id":"b"},{"id":"c","name":"C","order":2}]', ['c', 'a']],
  ['[{"id":"a","name":"A","order":"x"},{"id":"c","name":"C"}]', ['a', 'c']],
])('eras stored as %s are %j', (json, ids) => {
  expect(parseEras(json)).toMatchObject(ids.map((id, order) => ({ id, order })))
})
