import { resolve } from 'node:path'
import { chooseFiles, chooseSavePath, showMessage } from './dialogs/index.ts'
import { HiddenBrowser } from './hidden/index.ts'
import type { DesktopHost, Secrets } from './host.ts'
import type { DesktopSettings } from './settings.ts'
import {
  openOutside,
  openSecrets,
  registerLinkScheme,
  relaunch,
  SystemEnd,
  systemKeyStore,
  watchPower,
} from './system/index.ts'
import { ChromiumShell } from './windows/index.ts'

export interface ChromiumDesktopHost extends DesktopHost {
  /**
   * Where tests and scripts reach the windows, once the first one is open; only when a port was asked for.
   */
  readonly devtoolsAddress: string | undefined
}

/** The desktop host over the Chromium, Chrome or Edge that the author has installed. */
export function createDesktopHost(settings: DesktopSettings): ChromiumDesktopHost {
  const { name, icon, secretsFolder, headless = false, language = String, command = startedBy() } = settings
  const shell = new ChromiumShell(settings)
  const hidden = new HiddenBrowser(settings, shell.locale)
  const systemEnd = new SystemEnd()
  let secrets: Secrets | undefined
  return {
    locale: shell.locale,
    get windows() {
      return shell.windows
    },
    get devtoolsAddress() {
      return shell.devtoolsAddress
    },
    // Opened by whoever asks first: a damaged key throws, and by then there is a host to show what went wrong.
    get secrets() {
      return (secrets ??= openSecrets(secretsFolder, systemKeyStore(name), { mayUseStore: !headless }))
    },
    power: watchPower(),

    openWindow(wanted) {
      hidden.clearOnce()
      return shell.openWindow(wanted)
    },
    showMessage: (message, over) => shell.standing(over, (window) => showMessage(window, message)),
    chooseFiles: (wish, over) => shell.standing(over, (window) => chooseFiles(window, wish)),
    chooseSavePath: (wish, over) =>
      shell.standing(over, (window) => chooseSavePath(window, wish, language(shell.locale))),
    openHiddenPage: (wanted) => hidden.open(wanted),
    closeHiddenPages: () => hidden.close(),
    userAgent: () => shell.userAgent(),
    openOutside,
    registerLinkScheme: async (scheme) => {
      if (!headless) await registerLinkScheme(scheme, { name, icon, command })
    },

    onAllWindowsClosed: (listener) => shell.allWindowsClosed.add(listener),
    onSystemEnd: (listener) => systemEnd.add(listener),

    relaunch: (args = process.argv.slice(2)) => relaunch(command, args),
    async close() {
      await Promise.all([shell.close(), hidden.close()])
    },
  }
}

function startedBy(): string[] {
  return [process.execPath, ...process.execArgv, resolve(process.argv[1] ?? '')]
}
