import type { UpdateState } from '../../../shared/updates/index.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  accountRuntime,
  activeRuntimeLifecycle,
  type DatabaseAccessor,
  runtimeShutdownRegistry,
  warnErrorMetadata,
} from '../../runtime/index.ts'
import { accountServices } from '../account/index.ts'
import { type Application, applicationPorts } from '../application/ports.ts'
import { publishNotification } from '../notifications/index.ts'
import { getAppPreferences } from '../preferences/store.ts'
import { listBlockingWork } from './blocking-work.ts'
import { UpdateController, untouchedState } from './controller.ts'
import { UpdateInstaller } from './installer.ts'
import { recordInstalledVersion } from './release-notes.ts'
import { installFailureCopy } from './texts.ts'

/** Where every version is published, with the notes on it. */
export const updateFeed = (): string => `${accountServices().apiUrl()}/updates/`

/** Of this process, whoever is signed in. Without a controller, nothing can be installed. */
let service:
  | { database: DatabaseAccessor; controller?: UpdateController; installer?: UpdateInstaller }
  | undefined

export const updateController = (): UpdateController | undefined => service?.controller
export const updateInstaller = (): UpdateInstaller | undefined => service?.installer

export function getUpdateState({ version, updater, storeProfile }: Application): UpdateState {
  if (service?.controller) return service.controller.state
  if (!storeProfile) return untouchedState(updater ? 'idle' : 'unsupported', version)
  const { channel, productId } = storeProfile
  return untouchedState('package-managed', version, channel === 'store' ? productId : null)
}

/**
 * Once the first window can be seen: what an earlier run has downloaded is read as a whole. `database` answers that of the
 * account which is mounted at the time.
 */
export async function initializeUpdater(database: DatabaseAccessor): Promise<void> {
  const { application } = applicationPorts
  if (!application) return
  const { updater, version } = application
  if (updater) {
    const controller = new UpdateController({
      updater,
      currentVersion: version,
      broadcast: (state) =>
        accountRuntime.withoutContext(() => broadcastToAllWindows('updateEvent', { type: 'state', state })),
      notify: ({ version: ready }) => publishDownloadedUpdate(database, ready),
    })
    await controller
      .restore()
      .catch((error: unknown) => warnErrorMetadata('[updates] The earlier download is not used', error))
    service = { database, controller, installer: createInstaller(application, controller, database) }
  } else {
    service = { database }
  }
  resumeUpdateChecks()
}

/** Each account that is mounted hears of a new version, and of the update that is ready. */
export function resumeUpdateChecks(): void {
  if (!service || accountRuntime.isChanging) return
  const { database, controller } = service
  const { version } = applicationPorts.application!
  accountRuntime.withoutContext(() => {
    database()
      .writeTransaction((db) => recordInstalledVersion(db, version))
      .catch((error: unknown) => warnErrorMetadata('[updates] The version was not noted', error))
    if (!controller) return
    const { skippedUpdateVersion, autoUpdateEnabled } = database().read(getAppPreferences)
    controller.setSkipped(skippedUpdateVersion)
    controller.setAutomatic(autoUpdateEnabled)
    void controller.announce()
    runtimeShutdownRegistry.registerCycle('updates', () => controller.stopChecks())
  })
}

async function publishDownloadedUpdate(database: DatabaseAccessor, version: string): Promise<void> {
  if (accountRuntime.isChanging) return
  await accountRuntime.withoutContext(() =>
    database().writeTransaction((db) =>
      publishNotification(db, {
        sourceKey: `update:${version}`,
        kind: 'update',
        outcome: 'downloaded',
        attention: 'unread',
        count: 0,
        target: { kind: 'update', version },
      }),
    ),
  )
}

function createInstaller(
  application: Application,
  controller: UpdateController,
  database: DatabaseAccessor,
): UpdateInstaller {
  return new UpdateInstaller({
    isDownloaded: () => controller.state.status === 'downloaded',
    lifecycle: activeRuntimeLifecycle,
    blockingWork: () => database().read(listBlockingWork),
    freeze: () => application.freeze('update'),
    startInstaller: () => application.updater!.install(),
    end: () => application.end(),
    announceFailure: async (failure, windowId) => {
      await application.ask(installFailureCopy(failure, application.locale), windowId)
    },
    startAnew: () => application.startAnew(),
  })
}
