import { execFile } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { inFreshContext } from '../fresh-context.ts'
import type { Power, Stop } from '../host.ts'
import { Listeners } from '../listeners.ts'

const LOOK_EVERY_MS = 10_000
const SLEPT_MS = 5_000
const SUPPLIES = '/sys/class/power_supply'

interface Clocks {
  /** Runs on while the machine sleeps. */
  wall(): number
  /** Stands still meanwhile. */
  monotonic(): number
}

const systemClocks: Clocks = { wall: () => Date.now(), monotonic: () => performance.now() }

/** What Node alone can tell: the supplies that Linux lists, and sleep by the two clocks drifting apart. */
export function watchPower(clocks: Clocks = systemClocks, supplies = SUPPLIES): Power {
  const askSystem =
    BATTERY_QUESTIONS[process.platform] && askEverySoOften(BATTERY_QUESTIONS[process.platform]!)
  const resumed = new Listeners<[]>()
  let timer: NodeJS.Timeout | undefined
  const drift = () => clocks.wall() - clocks.monotonic()

  const watch = () => {
    let known = drift()
    const look = () => {
      const slept = drift() - known
      known += slept
      if (slept < SLEPT_MS) return
      resumed.call()
    }
    timer = inFreshContext(() => setInterval(look, LOOK_EVERY_MS).unref())
  }
  const onResume = (listener: () => void): Stop => {
    if (!timer) watch()
    const stop = resumed.add(listener)
    return () => {
      stop()
      if (!resumed.isEmpty) return
      clearInterval(timer)
      timer = undefined
    }
  }
  return {
    get isOnBattery() {
      return askSystem ? askSystem() : isOnBattery(supplies)
    },
    onResume,
  }
}

interface BatteryQuestion {
  command: readonly [string, ...string[]]
  isOnBattery: RegExp
}

const BATTERY_QUESTIONS: Partial<Record<NodeJS.Platform, BatteryQuestion>> = {
  darwin: { command: ['pmset', '-g', 'batt'], isOnBattery: /'Battery Power'/ },
  win32: {
    command: [
      'powershell.exe',
      '-NoProfile',
      '-Command',
      '(Get-CimInstance -ClassName Win32_Battery).BatteryStatus',
    ],
    // 1: the battery is discharging.
    isOnBattery: /^1\b/m,
  },
}

/** The answer takes a while, so it is the last one that is known. Until there is one, the machine counts as on battery. */
function askEverySoOften({ command: [program, ...args], isOnBattery: onBattery }: BatteryQuestion) {
  let known = true
  let askedAt = -Infinity
  return () => {
    const now = performance.now()
    if (now - askedAt >= LOOK_EVERY_MS) {
      askedAt = now
      // A system that cannot tell has no battery, as far as anybody knows.
      execFile(program, args, { timeout: LOOK_EVERY_MS, windowsHide: true }, (_error, answer) => {
        known = onBattery.test(answer)
      })
    }
    return known
  }
}

/** A machine that lists a plugged-in adapter runs on it, whatever its battery says. */
function isOnBattery(folder: string): boolean {
  const read = (supply: string, name: string) => {
    try {
      return readFileSync(join(folder, supply, name), 'utf8').trim()
    } catch {
      return undefined // not every supply says everything, and other systems list none
    }
  }
  let supplies: string[] = []
  try {
    supplies = readdirSync(folder)
  } catch {
    return false
  }
  // A mouse or a headset lists its own battery, with the scope 'Device'.
  const own = supplies.filter((supply) => read(supply, 'scope') !== 'Device')
  if (own.some((supply) => read(supply, 'online') === '1')) return false
  return own.some((supply) => read(supply, 'type') === 'Battery' && read(supply, 'status') === 'Discharging')
}
