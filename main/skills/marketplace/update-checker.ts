import type { SkillUpdateStatus } from '../../../shared/skills/index.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  accountRuntime,
  type DatabaseAccessor,
  runtimeShutdownRegistry,
  warnErrorMetadata,
} from '../../runtime/index.ts'
import { authService } from '../../shell/index.ts'
import { checkSkillUpdates } from './client.ts'
import { applyMarketplaceTakedowns, listInstalledListings } from './installed-skills.ts'

/** The first windows and cloud sync go first: another computer may have taken a withdrawn skill over already. */
const STARTUP_DELAY_MS = 30_000
const INTERVAL_MS = 6 * 60 * 60_000

/** Asks once, does what withdrawn listings call for, and tells every window. */
export async function checkAndApplyMarketplaceUpdates(
  getDatabase: DatabaseAccessor,
): Promise<SkillUpdateStatus[]> {
  const installed = getDatabase().read(listInstalledListings)
  if (installed.length === 0) return []
  const statuses = await checkSkillUpdates(installed)
  const applied = await getDatabase().writeTransaction((connection) =>
    applyMarketplaceTakedowns(connection, statuses),
  )
  if (Object.values(applied).some((skills) => skills.length > 0))
    broadcastToAllWindows('marketplaceTakedownApplied', applied)
  return statuses
}

interface CheckerParts {
  /** Never rejects. */
  check: () => Promise<void>
  onAuthenticated: (listener: () => void) => () => void
}

/** Checks soon, then at intervals, and whenever somebody has signed in; never twice at a time. Answers its stopper. */
export function startMarketplaceUpdateChecker({ check, onAuthenticated }: CheckerParts): () => void {
  let running: Promise<void> | undefined
  const tick = () =>
    (running ??= check().finally(() => {
      running = undefined
    }))
  let timer: NodeJS.Timeout | undefined
  let isStopped = false
  const schedule = (ms: number) => {
    timer = setTimeout(() => {
      void tick().then(() => {
        if (!isStopped) schedule(INTERVAL_MS)
      })
    }, ms)
    timer.unref()
  }
  schedule(STARTUP_DELAY_MS)
  const stopListening = onAuthenticated(() => void tick())
  return () => {
    isStopped = true
    stopListening()
    clearTimeout(timer)
  }
}

export function startMarketplaceUpdateCheckerWiring(getDatabase: DatabaseAccessor): void {
  const auth = authService()
  const check = async () => {
    if (!auth.getAccessToken()) return
    try {
      await checkAndApplyMarketplaceUpdates(getDatabase)
    } catch (error) {
      warnErrorMetadata('[skills] The marketplace could not be asked for withdrawn skills', error)
    }
  }
  runtimeShutdownRegistry.registerCycle(
    'marketplace-update-checker',
    startMarketplaceUpdateChecker({
      check: () => accountRuntime.run(check),
      onAuthenticated: (listener) => auth.onAuthenticated(listener),
    }),
  )
}
