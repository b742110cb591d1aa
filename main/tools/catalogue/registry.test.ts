import { expect, test } from 'vitest'
import { type ToolName, TOOLS } from '../../../shared/assistant/index.ts'
import '../../subsystems.ts'
import { loadFactories } from './registry.ts'

test('every tool of the table is registered by its subject, or nobody would ever be offered it', async () => {
  const factories = await loadFactories()
  const forgotten = (Object.keys(TOOLS) as ToolName[]).filter((name) => !factories[name])
  // It is made of the others.
  expect(forgotten).toEqual(['load_tools'])
})
