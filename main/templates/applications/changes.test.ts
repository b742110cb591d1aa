/*
 * Checks how withIds fills in missing ids in a list of relationships and a list of tasks, against
 * a source whose entries already have theirs.
 */
import { expect, test } from 'vitest'
import type { TemplateStructure } from '../../../shared/templates/index.ts'
import { withIds } from './changes.ts'

test('what comes without an id keeps that of its namesake, and no two get the same', () => {
  const bond = (from: string, to: string) => ({ from, to, label: 'friends' })
  const source: TemplateStructure = {
    summary: '',
    useCases: [],
    relationshipsTemplate: [
      { id: 'r1', ...bond('wren', 'ash') },
      { id: 'r2', ...bond('ash', 'fen') },
    ],
    tasksTemplate: [{ id: 't1', title: 'Ask', goal: 'Who?' }],
  }
  const task = { title: 'Ask', goal: 'Where?' }
  const { products } = withIds(
    {
      products: {
        relationshipsTemplate: [bond('ash', 'fen'), bond('wren', 'ash'), bond('wren', 'fen')],
        tasksTemplate: [task, task, { ...task, id: 't2' }],
      },
    },
    source,
  ) as { products: Record<string, { id: string }[]> }
  // The changes name the bonds in another order than the source, so a match by position would fail
  // here.
  const [second, first, fresh] = products.relationshipsTemplate!.map(({ id }) => id)
  expect([first, second]).toEqual(['r1', 'r2'])
  expect(['r1', 'r2', undefined]).not.toContain(fresh)
  const tasks = products.tasksTemplate!.map(({ id }) => id)
  // Both tasks without an id match t1: the first takes it, and the second has to get a new one.
  expect(tasks[0]).toBe('t1')
  expect(new Set(tasks).size).toBe(3)
})
