/*
 * Tests both halves of `watchPower` without real hardware. The battery state is read from a folder
 * laid out as Linux lists its supplies, and waking is noticed through two clocks moved by hand
 * under fake timers.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { watchPower } from './power.ts'

const battery = (status: string) => ({ type: 'Battery', status })
const adapter = (online: string) => ({ type: 'Mains', online })

test.each([
  ['a desktop machine', {}, false],
  ['unplugged', { BAT0: battery('Discharging'), AC: adapter('0') }, true],
  ['plugged in, though its battery drains', { BAT0: battery('Discharging'), AC: adapter('1') }, false],
  ['full', { BAT0: battery('Full') }, false],
  ['a mouse with a battery', { mouse: { ...battery('Discharging'), scope: 'Device' } }, false],
])('%s', (_, supplies, isOnBattery) => {
  const folder = mkdtempSync(join(tmpdir(), 'power-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const [supply, facts] of Object.entries(supplies)) {
    mkdirSync(join(folder, supply))
    for (const [name, text] of Object.entries(facts)) writeFileSync(join(folder, supply, name), `${text}\n`)
  }
  expect(watchPower(undefined, folder).isOnBattery).toBe(isOnBattery)
})

test('sleep is noticed once, on waking', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const clock = { wall: 1_000_000, monotonic: 0 }
  const power = watchPower({ wall: () => clock.wall, monotonic: () => clock.monotonic })
  const heard: string[] = []
  const stop = power.onResume(() => heard.push('resume'))
  // Time awake moves both clocks, sleep only the wall clock. They move before the timers run, so
  // each look in a pass sees the final drift.
  const pass = (awake: number, asleep = 0) => {
    clock.wall += awake + asleep
    clock.monotonic += awake
    vi.advanceTimersByTime(awake)
  }
  pass(60_000)
  expect(heard).toEqual([])
  // Ten seconds awake allow one look, which finds 3,600,000 ms of new drift, over the limit of
  // 5,000. That drift is then taken as known, so the next minute's six looks stay silent.
  pass(10_000, 3_600_000)
  pass(60_000)
  expect(heard).toEqual(['resume'])
  stop()
  pass(10_000, 3_600_000)
  expect(heard).toEqual(['resume'])
})
