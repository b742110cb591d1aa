import { mkdirSync, mkdtempSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { becomeOnlyInstance, createDesktopHost, createUpdater } from '../../desktop/index.ts'
import { MEDIA_SCHEME } from '../../shared/media/index.ts'
import { sealKeysWith } from '../models/index.ts'
import { setAccountRequestAdmission } from '../network/index.ts'
import {
  accountRuntime,
  authorLanguage,
  configureDataProfile,
  getWindowsStoreProfile,
  localDataPaths,
  logErrorMetadata,
  recallLanguage,
  type WindowsStoreProfile,
  writeRefusalOf,
} from '../runtime/index.ts'
import {
  type AccountServices,
  answerMediaRequest,
  connectApplication,
  createPageFiles,
  initializeUpdater,
  openAccountServices,
  recoverFromReset,
  ResetRecoveryHaltError,
  resetRecoveryCopy,
  runResetTrashSweep,
  takeSecondStart,
  TokenRefreshScheduler,
  updateFeed,
} from '../shell/index.ts'
import { connectWebBrowser } from '../web/index.ts'
import { MainProcess } from './bootstrap.ts'
import { readStartOptions, type StartOptions } from './options.ts'
import { NoWindowError, showStartFailure } from './start-failure.ts'

/** Where the pages live; it never changes, because they keep unsaved notes in the storage of this origin. */
const PAGE_ORIGIN = 'https://larkspindle.invalid'
const CONTENT_POLICY = [
  "default-src 'none'",
  "script-src 'self'",
  "worker-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self'",
  `img-src 'self' data: blob: ${MEDIA_SCHEME}:`,
  `media-src 'self' blob: ${MEDIA_SCHEME}:`,
  "connect-src 'self'",
].join('; ')

/** Where the built program lies, whichever of its files this module ended up in. */
const built = join(import.meta.dirname, '..')
/** Written into the build: what a release trusts must not depend on the environment it is started in. */
const isPackaged = import.meta.env.VITE_LARKSPINDLE_PACKAGED === '1'

/** Said at the terminal, where a second start would otherwise end without a word. */
const RUNS_ALREADY = `Larkspindle runs already, and has taken this start over. To run another one beside it, give it a folder of its own:

  npm start -- --data-dir=<folder>
`

/** Starts the program, or hands the arguments to the one that runs already and ends. */
export async function startProgram(args: readonly string[]): Promise<MainProcess> {
  const options = readStartOptions(args)
  try {
    configureDataProfile(isPackaged, options.dataFolder)
  } catch (error) {
    return endWithoutProfile(error, options)
  }
  const paths = localDataPaths()
  const profileFolder = dirname(paths.appDataRoot)
  const host = createHost(options, profileFolder, paths.sessionDataRoot)
  let account: AccountServices | undefined
  let main: MainProcess | undefined
  let storeProfile: WindowsStoreProfile | undefined
  const startedAgain = (later: readonly string[]) => {
    if (main?.application.isLeaving) return false
    if (account) void takeSecondStart(later, host, account.browser)
    return true
  }
  try {
    if (!(await becomeOnlyInstance(profileFolder, args, startedAgain))) {
      if (!isPackaged) console.log(RUNS_ALREADY)
      process.exit(0)
    }
    recallLanguage()
    storeProfile = isPackaged ? getWindowsStoreProfile(join(built, '..', 'resources')) : undefined
    recoverFromReset()
    mkdirSync(paths.appDataRoot, { recursive: true, mode: 0o700 })
    mkdirSync(paths.sessionDataRoot, { recursive: true, mode: 0o700 })
  } catch (error) {
    return endWithoutProfile(error, options)
  }

  const noteFailure = (error: unknown) =>
    logErrorMetadata('[main] Something failed that nobody waited for', error)
  setAccountRequestAdmission(() => accountRuntime.assertAccessible())
  const version = readVersion()
  const windowNamed = (windowId: string) => host.windows.find(({ id }) => id === windowId)
  connectApplication({
    application: {
      version,
      locale: host.locale,
      power: host.power,
      msWithoutFocus: () => main?.msWithoutFocus ?? 0,
      openOutside: (target) => host.openOutside(target),
      handOverTyped: async () => main?.application.handOverTyped(),
      freeze: async (reason) => (await main?.application.freeze(reason)) ?? false,
      storeProfile,
      updater: updatesItself(storeProfile)
        ? createUpdater({
            feed: updateFeed,
            folder: join(paths.appDataRoot, 'updates'),
            currentVersion: version,
          })
        : undefined,
      async end() {
        await host.close().catch(noteFailure)
        process.exit(0)
      },
      async startAnew() {
        // The browser would go on writing into the folder that the next start moves away.
        await host.close().catch(noteFailure)
        host.relaunch()
      },
      zoomWindow: async (key, windowId) => main?.zoomWindow(windowId, `Mod+${key}`),
      ask: (question, windowId) => host.showMessage(question, windowNamed(windowId)),
      chooseFiles: (wish, windowId) => host.chooseFiles(wish, windowNamed(windowId)),
      chooseSavePath: (wish, windowId) => host.chooseSavePath(wish, windowNamed(windowId)),
    },
  })
  connectWebBrowser({ browser: host })
  // Work in the background may fail with nobody waiting for it; an author at work must not lose the program.
  process.on('unhandledRejection', noteFailure).on('uncaughtException', noteFailure)
  ignoreLostOutput()

  const sayWhereItIsDriven = () => {
    if (host.devtoolsAddress) console.log(`devtools ${host.devtoolsAddress}`)
  }
  /** Ends the program when the start fails, unless the author goes on without the account that is the reason. */
  async function run(start: (program: MainProcess) => Promise<void>): Promise<MainProcess> {
    try {
      sealKeysWith(host.secrets)
      account ??= openAccountServices({
        host,
        authFilePath: paths.authFilePath,
        isPackaged,
        isStorePackage: storeProfile !== undefined,
      })
      main ??= new MainProcess({
        host,
        account,
        pageOrigin: PAGE_ORIGIN,
        exit: (status) => process.exit(status),
      })
      await start(main)
      new TokenRefreshScheduler(account.auth).start()
      await host.windows[0]?.painted
      sayWhereItIsDriven()
      void runResetTrashSweep()
      initializeUpdater(main.requireLocalDatabase).catch(noteFailure)
      return main
    } catch (error) {
      logErrorMetadata('[main] The program could not start', error)
      if (error instanceof NoWindowError) console.error(error.message)
      else if (isAnswered(options)) {
        sayWhereItIsDriven()
        const maySignOut = main?.maySignOutAfter(error)
        if (await showStartFailure(host, error, { maySignOut }))
          return run((program) => program.startSignedOut())
      }
      await host.close()
      // On a full disk, what a reset has moved away may be the room that the next start needs.
      await runResetTrashSweep()
      return process.exit(1)
    }
  }
  return run((program) => {
    void account?.takeLinks()
    return program.start()
  })
}

/**
 * Whoever read what the program says may be gone, such as a closed terminal, or the disk under a log is full. A failed line
 * would be an error that nobody waits for, and noting that would be the next failed line, without an end.
 */
function ignoreLostOutput(): void {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
}

function createHost(options: StartOptions, profileFolder: string, browserFolder: string) {
  return createDesktopHost({
    name: 'Larkspindle',
    // An installed copy has an entry of its own, with an icon.
    icon: isPackaged ? undefined : join(built, '..', 'renderer', 'icon.svg'),
    origin: PAGE_ORIGIN,
    mediaScheme: MEDIA_SCHEME,
    source: {
      page: createPageFiles(join(built, 'pages')),
      media: answerMediaRequest,
    },
    bridgeScript: readFileSync(join(built, 'bridge', 'bridge.js'), 'utf8'),
    dataFolder: browserFolder,
    // Beside the profile, not in it: a copy of the data must not carry the key to it.
    secretsFolder: `${profileFolder}-secrets`,
    headless: options.isHeadless,
    devtoolsPort: options.devtoolsPort,
    language: authorLanguage,
    background: { light: '#EBEDE9', dark: '#101516' },
    permissions: ['microphone', 'clipboard-read', 'clipboard-write'],
    contentPolicy: CONTENT_POLICY,
    // Run from source, a link goes the way of `npm start`, to the profile that asked for it.
    command: isPackaged
      ? undefined
      : [
          process.execPath,
          join(built, '..', 'scripts', 'start.mjs'),
          ...(options.dataFolder ? [`--data-dir=${profileFolder}`] : []),
        ],
  })
}

/** Run from source there is nothing to replace, but the way there can be tried. */
function updatesItself(storeProfile: WindowsStoreProfile | undefined): boolean {
  if (!isPackaged) return process.env.QUILLVANE_FORCE_DEV_UPDATE === '1'
  return !storeProfile && ['darwin', 'win32'].includes(process.platform)
}

/** Without a display nobody could answer a dialog, unless somebody drives the program. */
const isAnswered = ({ isHeadless, devtoolsPort }: StartOptions) => !isHeadless || devtoolsPort !== undefined

/** The folder of all data cannot be used, or must not be, so the browser that says so gets one that does not last. */
async function endWithoutProfile(failure: unknown, options: StartOptions): Promise<never> {
  const folder = dirname(localDataPaths().appDataRoot)
  const isInDoubt = failure instanceof ResetRecoveryHaltError
  const error = isInDoubt ? failure : (writeRefusalOf(folder) ?? failure)
  const reason = error instanceof Error ? error.message : String(error)
  console.error(`Larkspindle cannot use its folder ${folder}: ${reason}`)
  if (isInDoubt)
    logErrorMetadata('[reset-commit] boot recovery halted', failure, { ids: { reason: failure.reason } })
  if (isAnswered(options)) {
    try {
      const browserFolder = mkdtempSync(join(tmpdir(), 'larkspindle-'))
      const host = createHost(options, folder, browserFolder)
      if (isInDoubt) await host.showMessage(resetRecoveryCopy(host.locale))
      else await showStartFailure(host, error)
      await host.close()
      await rm(browserFolder, { recursive: true, force: true, maxRetries: 5 })
    } catch {
      // Then the terminal has to do.
    }
  }
  if (!isInDoubt) await runResetTrashSweep()
  return process.exit(1)
}

function readVersion(): string {
  const { version } = JSON.parse(readFileSync(join(built, '..', 'package.json'), 'utf8')) as {
    version: string
  }
  return version
}
