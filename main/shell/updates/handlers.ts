import { z } from 'zod'
import type { InstallAnswer } from '../../../shared/updates/index.ts'
import { isReleaseVersion } from '../../../shared/versions.ts'
import { answer, noInput } from '../../ipc/index.ts'
import { accessTo, accountRuntime, type DatabaseAccessor, warnErrorMetadata } from '../../runtime/index.ts'
import { type Application, applicationPorts } from '../application/ports.ts'
import { patchAppPreferences } from '../preferences/store.ts'
import { openExternalStrict } from '../windows/external-open.ts'
import { fetchReleaseNotes, ReleaseNotesShelf } from './release-notes.ts'
import { getUpdateState, updateController, updateFeed, updateInstaller } from './service.ts'

const releaseVersion = z.string().refine(isReleaseVersion)
const notesInput = z
  .strictObject({ version: releaseVersion.optional(), refresh: z.boolean().optional() })
  .optional()

export function registerUpdateHandlers(getDatabase: DatabaseAccessor): void {
  const { application } = applicationPorts
  if (!application) return
  const { write } = accessTo(getDatabase)
  const state = () => getUpdateState(application)
  /** What belongs to the whole program goes on when an account leaves. */
  const everywhere = accountRuntime.withoutContext.bind(accountRuntime)
  const skip = async (version: string | null) => {
    await write((db) => patchAppPreferences(db, { skippedUpdateVersion: version }))
    updateController()?.setSkipped(version)
  }

  answer('updateGetState', noInput, state)
  answer('updateCheck', noInput, () => everywhere(() => updateController()?.check() ?? state()))
  answer('updateDownload', noInput, async () => {
    // Whoever fetches it has changed their mind.
    if (state().skipped) await skip(null)
    return everywhere(() => updateController()?.download() ?? state())
  })
  answer('updateInstall', noInput, (_input, { page: { windowId } }): Promise<InstallAnswer> | InstallAnswer =>
    everywhere(
      () => updateInstaller()?.install(windowId) ?? { status: 'failed', code: 'NOT_DOWNLOADED' as const },
    ),
  )
  answer('updateSkipVersion', z.strictObject({ version: releaseVersion }), async ({ version }) => {
    await skip(version)
    return state()
  })
  answer('updateOpenStore', noInput, () => openWindowsStore(application))

  const notes = new ReleaseNotesShelf(getDatabase, () => fetchReleaseNotes(updateFeed()))
  answer('updateReleaseNotes', notesInput, async (wanted) => ({
    currentVersion: application.version,
    entries: await notes.load(wanted ?? {}, application.version),
  }))
  answer('updateReadReleaseNotes', z.strictObject({ version: releaseVersion }), ({ version }) =>
    notes.markRead(version),
  )
}

const STORE_HOST = 'apps.microsoft.com'

async function openWindowsStore(application: Application) {
  const { storeProfile } = application
  if (storeProfile?.channel !== 'store') return { status: 'unavailable' } as const
  const policy = { name: 'windows-store', allowedSchemes: ['https:'], allowedHosts: [STORE_HOST] }
  const page = `https://${STORE_HOST}/detail/${encodeURIComponent(storeProfile.productId)}`
  try {
    await openExternalStrict(page, policy, (address) => application.openOutside(address))
    return { status: 'opened' } as const
  } catch (error) {
    warnErrorMetadata('[updates] The store did not open', error)
    return { status: 'failed' } as const
  }
}
