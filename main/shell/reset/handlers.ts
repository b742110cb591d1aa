/*
 * Connects the windows to the reset. Notices and the preview can be asked for in any case, the
 * reset itself only where there is an application to freeze and restart. After the author
 * confirms, one shared LocalDataReset runs the steps, which are bound here to the real files,
 * account services and dialogs.
 */
import { homedir } from 'node:os'
import { dirname } from 'node:path'
import type { ResetAnswer } from '../../../shared/device/index.ts'
import { answer, noInput } from '../../ipc/index.ts'
import { accountRuntime, activeRuntimeLifecycle, localDataPaths, systemEnv } from '../../runtime/index.ts'
import { accountServices } from '../account/index.ts'
import { confirmDestructiveAction } from '../application/confirm.ts'
import { type Application, applicationPorts } from '../application/ports.ts'
import { LocalDataReset } from './local-data-reset.ts'
import { writeResetMarker } from './marker.ts'
import { readResetPreview } from './preview.ts'
import { canMoveProfile } from './profile-paths.ts'
import { resetFiles as files } from './reset-files.ts'
import { acknowledgeStartupNotice, currentStartupNotice } from './startup-notice.ts'
import { resetFailureCopy } from './texts.ts'

/** One for the whole process: whichever window asks, the device is cleared once. */
let reset: LocalDataReset | undefined

export function registerLocalDataResetHandlers(): void {
  // Read once, at registration: an application set later would not bring the reset handler into
  // being.
  const { application } = applicationPorts
  answer('appGetStartupNotices', noInput, currentStartupNotice)
  answer('appAckStartupNotice', noInput, () => ({ result: acknowledgeStartupNotice() }))
  // One level above the current account's folder, so that the preview counts every account.
  answer('appResetPreview', noInput, () => readResetPreview(dirname(localDataPaths().accountDataRoot)))
  if (!application) return
  answer('appResetAllData', noInput, async (_input, { page: { windowId } }): Promise<ResetAnswer> => {
    if (!(await confirmDestructiveAction('reset_all_data', windowId)))
      return { status: 'cancelled_by_author' }
    // Made only after a confirmation. A second window that confirms gets the same object, which
    // knows whether a reset is already under way.
    reset ??= createLocalDataReset(application)
    return accountRuntime.withoutContext(() => reset!.start(windowId))
  })
}

function createLocalDataReset(application: Application): LocalDataReset {
  // Writes the whole marker anew each time, and always as "armed". Recording how the sign-out went
  // thus never takes back the decision, and the next start clears the device even if that second
  // write fails.
  const record = (
    resetId: string,
    revocation: 'pending' | 'confirmed' | 'unconfirmed' | 'not_authenticated',
  ) =>
    writeResetMarker(files, localDataPaths().resetMarkerPath, {
      version: 1,
      resetId,
      phase: 'armed',
      revocation,
      notice: 'pending',
    })
  return new LocalDataReset({
    // Has to match RESET_ID, or canMoveProfile answers false and the reset is refused.
    newResetId: () => systemEnv.uuid(),
    canMoveProfile: (resetId) => canMoveProfile(files, localDataPaths(), homedir(), resetId),
    lifecycle: activeRuntimeLifecycle,
    freeze: () => application.freeze('reset'),
    arm: (resetId) => record(resetId, 'pending'),
    revoke: (timeoutMs) => accountServices().auth.revokeCurrentSessionForReset(timeoutMs),
    recordRevocation: record,
    // The button pressed does not matter, only that the question has been answered: the restart
    // waits for this.
    announceFailure: async (failure, windowId) => {
      await application.ask(resetFailureCopy(failure, application.locale), windowId)
    },
    startAnew: () => application.startAnew(),
  })
}
