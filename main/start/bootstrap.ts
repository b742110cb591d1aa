import type { DesktopHost } from '../../desktop/index.ts'
import { clearAccountIpcHandlers } from '../ipc/index.ts'
import {
  accountRuntime,
  type DatabaseAccessor,
  fillSlots,
  HANDLER_REGISTRARS,
  type LocalDatabase,
  localDataPaths,
  logMetadata,
  allowEmptyShelf,
  resetAccountCaches,
  runtimeAdmissionGate,
  runtimeShutdownRegistry,
  scheduleFullIntegrityCheck,
  selectAccountDataPaths,
  setDamagedAside,
  type Slots,
  warnErrorMetadata,
} from '../runtime/index.ts'
import {
  type AccountServices,
  AppWindows,
  installAuthSessionGuards,
  keepZoom,
  readZoom,
} from '../shell/index.ts'
import { subsystems } from '../subsystems.ts'
import { AccountTransition } from './account-transition.ts'
import { Application } from './application.ts'
import { tellOfLoss } from './data-loss.ts'
import { EditorSaves } from './editor-saves.ts'
import { initializeLocalRuntime, LocalDataUnavailableError, type LocalRuntime } from './local-runtime.ts'
import { NoWindowError } from './start-failure.ts'

const notTold = (error: unknown) =>
  warnErrorMetadata('[local-data] The author could not be told what is damaged', error)

export interface Startup {
  host: DesktopHost
  account: AccountServices
  pageOrigin: string
  exit: (status: number) => void
}

/**
 * Puts the running program together: selects the account, mounts its runtime and activates it. Every account
 * switch comes back here to do the last two again for the next account.
 */
export class MainProcess {
  readonly application: Application
  readonly #startup: Startup
  readonly #slots: Slots = fillSlots(subsystems)
  readonly #windows: AppWindows
  readonly #editors = new EditorSaves()
  readonly #transition: AccountTransition
  /** Says that an account is mounted; until then every request waits. */
  #openGate = () => {}
  /** Resolves when there is a window over which the author can be told something. */
  #firstWindow: Promise<unknown> = Promise.resolve()
  /** The mounted account; the only reference to it. */
  #runtime: LocalRuntime | undefined

  constructor(startup: Startup) {
    this.#startup = startup
    const { host, account, pageOrigin, exit } = startup
    const isMounted = new Promise<void>((resolve) => {
      this.#openGate = resolve
    })
    this.#windows = new AppWindows(host, pageOrigin, isMounted)
    this.#transition = new AccountTransition({
      host,
      windows: this.#windows,
      auth: account.auth,
      lifecycle: () => this.#mounted().runtimeLifecycle,
      stayOpen: () => this.application.stayOpen(),
      replaceRuntime: (userId) => this.#replaceRuntime(userId),
      activateRuntime: () => this.#activateRuntime(),
    })
    this.application = new Application({
      host,
      windows: this.#windows,
      editors: this.#editors,
      transition: this.#transition,
      lifecycle: () => this.#runtime?.runtimeLifecycle,
      exit,
    })
  }

  /** The mounted account's database, for work that belongs to the current account generation. */
  readonly requireLocalDatabase: DatabaseAccessor = () => {
    accountRuntime.assertCurrent()
    if (!this.#runtime) throw new Error('Local data storage is not initialized.')
    return this.#runtime.requireLocalDatabase()
  }

  get msWithoutFocus(): number {
    return this.#windows.msWithoutFocus
  }

  zoomWindow = (windowId: string, chord: string): Promise<void> => this.#windows.zoom(windowId, chord)

  /** Resolves when the first window is open and answered, or when somebody ended the program before that. */
  async start(): Promise<void> {
    this.application.registerWindowLifecycle()
    try {
      await this.#openAndMount()
    } catch (error) {
      if (!this.application.isEnding) throw error
    }
  }

  /** The browser starts while the account's database opens; its first page waits for the answers. */
  async #openAndMount(): Promise<void> {
    const window = this.application.openWindow().catch((error: unknown) => {
      throw new NoWindowError(error instanceof Error ? error.message : String(error))
    })
    // It may fail long before the account is mounted, which is when it is heard.
    window.catch(() => {})
    this.#firstWindow = window
    try {
      await this.#mountFirst()
      this.#openGate()
    } finally {
      await window
    }
  }

  async #mountFirst(): Promise<void> {
    const { host, account } = this.#startup
    const { auth } = account
    // The stored sign-in cannot be read before the key to it is there.
    await host.secrets.opened
    if (host.secrets.keptIn === 'file')
      logMetadata('[auth] The master key is kept in a file, not in a key store of the system')
    await auth.ensureAuthStateLoaded()
    const userId = auth.getCurrentUserId()
    accountRuntime.select(userId)
    this.#installReadyPrelude()
    await accountRuntime.run(() => this.#mountRuntime(userId))
    this.#finishStart()
  }

  #finishStart(): void {
    accountRuntime.run(() => this.#activateRuntime())
    this.#windows
      .startZoom(this.#mounted().database.read(readZoom), (factor) => {
        this.#mounted()
          .database.enqueueWrite((connection) => keepZoom(connection, factor))
          .catch((error: unknown) => warnErrorMetadata('[windows] The next start zooms as before', error))
      })
      .catch((error: unknown) => warnErrorMetadata('[windows] A window keeps its size', error))
    installAuthSessionGuards(this.#startup.account)
    this.#transition.install()
  }

  /** Whether `error` ended the start of an account that the author could leave, with all its data. */
  maySignOutAfter(error: unknown): boolean {
    return error instanceof LocalDataUnavailableError && accountRuntime.userId !== null
  }

  /** Goes on for nobody, after a start that failed: one account's data must not lock out everybody else. */
  async startSignedOut(): Promise<void> {
    const { auth } = this.#startup.account
    await auth.logOut()
    await auth.waitForAuthPersistence()
    accountRuntime.beginChange(null)
    accountRuntime.replace(null)
    await accountRuntime.run(() => this.#mountRuntime(null))
    accountRuntime.finishChange()
    this.#finishStart()
    this.#openGate()
  }

  async #mountRuntime(userId: string | null): Promise<void> {
    const slots = this.#slots
    const paths = selectAccountDataPaths(userId)
    const { host } = this.#startup
    const runtime = await initializeLocalRuntime(paths, {
      slots,
      host,
      saveEditors: () => this.application.saveEditors(),
      quit: () => void this.application.quit(),
    })
    this.#runtime = runtime
    this.application.setQuitCoordinator(runtime.quitCoordinator)
    if (userId !== null) await slots.initializeCreativeReferences(runtime.database)

    slots.installChapterTombstoneClosure(runtime.database)
    for (const register of HANDLER_REGISTRARS) slots[register](runtime.requireLocalDatabase)
    this.#editors.registerHandlers()
  }

  /** Only starts work; nothing here is waited for. */
  #activateRuntime(): void {
    const slots = this.#slots
    const { database, requireLocalDatabase } = this.#mounted()
    slots.resumeUpdateChecks()
    if (accountRuntime.userId === null) return
    slots.initGatewayModelCatalogCache()
    slots.installCloudSync(database)
    slots.startGatewayModelSyncWiring()
    slots.initConsistencyReviewWiring(database)
    slots.startMarketplaceUpdateCheckerWiring(requireLocalDatabase)
    scheduleFullIntegrityCheck(database.databasePath, () => {
      this.#tellOfDamage(database).catch(notTold)
    })
    this.#keepFile(database)
    this.#tellOfLoss(this.#mounted()).catch(notTold)
    this.#firstWindow
      .then(() => slots.resumeNamingConversations(database))
      .catch((error: unknown) => warnErrorMetadata('[assistant] Conversations stay without a name', error))
  }

  async #tellOfLoss({ lost, database }: LocalRuntime): Promise<void> {
    if (!lost) return
    await this.#firstWindow
    await tellOfLoss(this.#startup.host, lost.loss, lost.folder)
    await database.enqueueWrite(allowEmptyShelf)
  }

  /** A clean-up can delete the database while the program writes in it. */
  #keepFile(database: LocalDatabase): void {
    database.whenFileIsDeleted(() => {
      database
        .putFileBack()
        .then(
          () => this.#keepFile(database),
          (error: unknown) => {
            warnErrorMetadata('[local-data] The deleted database could not be written again', error)
            return 'unsaved' as const
          },
        )
        .then((failure) => tellOfLoss(this.#startup.host, failure ?? 'deleted'))
        .catch(notTold)
    })
  }

  async #tellOfDamage(database: LocalDatabase): Promise<void> {
    const paths = localDataPaths()
    const folder = await database
      .read((connection) => setDamagedAside(connection, paths))
      // The author must hear of it also when there is no room for a copy.
      .catch(() => paths.accountDataRoot)
    await tellOfLoss(this.#startup.host, 'damage', folder)
  }

  async #replaceRuntime(nextUserId: string | null): Promise<void> {
    this.application.setQuitCoordinator(undefined)
    clearAccountIpcHandlers()
    this.#releaseAccountResources()
    this.#installReadyPrelude()
    await this.#mountRuntime(nextUserId)
  }

  #releaseAccountResources(): void {
    const slots = this.#slots
    resetAccountCaches()
    slots.renewPublicWebTransport()
    runtimeAdmissionGate.reopenAfterAccountChange()
  }

  /** That the machine has slept concerns the assistant only while work may be started at all. */
  #installReadyPrelude(): void {
    const stop = this.#startup.host.power.onResume(() => {
      if (!runtimeAdmissionGate.isIntakeClosed()) this.#slots.onResume()
    })
    runtimeShutdownRegistry.registerCycle('assistant-power', stop)
  }

  #mounted(): LocalRuntime {
    if (!this.#runtime) throw new Error('Local data storage is not initialized.')
    return this.#runtime
  }
}
