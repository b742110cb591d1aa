/*
 * Tests how subjects are joined to the core: ports that fall back to neutral answers while nothing
 * is connected, and slots that merge what several subjects contribute.
 */
import { expect, test } from 'vitest'
import { definePorts } from './ports.ts'
import { fillSlots } from './slots.ts'

test('a port answers neutrally until its subject connects, and again after that is undone', () => {
  const { ports, connect } = definePorts<{ count(): number }>({ count: () => 0 })
  const disconnect = connect({ count: () => 7 })
  expect(ports.count()).toBe(7)
  expect(() => connect({ count: () => 8 })).toThrow('connected twice')
  disconnect()
  expect(ports.count()).toBe(0)
  // Connecting again works only because disconnect() ran; a second connect before it throws.
  connect({ count: () => 8 })
  expect(ports.count()).toBe(8)
})

test('several subjects take a shared step in their order, any other step belongs to one', () => {
  const said: string[] = []
  const slots = fillSlots([
    { onResume: () => said.push('first') },
    { onResume: () => said.push('second'), cancelSubagents: () => {} },
  ])
  slots.onResume()
  expect(said).toEqual(['first', 'second'])
  // Two subjects could share onResume above, but the same doubling of cancelSubagents is refused.
  expect(() => fillSlots([{ cancelSubagents: () => {} }, { cancelSubagents: () => {} }])).toThrow(
    'filled twice',
  )
})
