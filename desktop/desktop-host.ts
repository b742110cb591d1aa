import { ChromiumShell } from './chromium/shell.ts'
import { chooseFiles } from './dialogs/file-choice.ts'
import { showMessage } from './dialogs/message-box.ts'
import { chooseSavePath } from './dialogs/save-path.ts'
import type { DesktopHost, Secrets } from './host.ts'
import type { DesktopSettings } from './settings.ts'
import { openOutside } from './system/outside.ts'

export interface ChromiumDesktopHost extends DesktopHost {
  /** Where tests and scripts reach the windows, once the first one is open; only when a port was asked for. */
  readonly devtoolsAddress: string | undefined
}

export function createDesktopHost(settings: DesktopSettings): ChromiumDesktopHost {
  const shell = new ChromiumShell(settings)
  const unbuilt = () => Promise.reject(new Error('Not built yet'))
  return {
    locale: shell.locale,
    get windows() {
      return shell.windows
    },
    get devtoolsAddress() {
      return shell.devtoolsAddress
    },
    get secrets(): Secrets {
      throw new Error('Not built yet')
    },
    power: { isOnBattery: false, onSuspend: () => () => {}, onResume: () => () => {} },
    openWindow: (wanted) => shell.openWindow(wanted),
    showMessage: (message, over) => shell.standing(over, (window) => showMessage(window, message)),
    chooseFiles: (wish, over) => shell.standing(over, (window) => chooseFiles(window, wish)),
    chooseSavePath: (wish, over) =>
      shell.standing(over, (window) => chooseSavePath(window, wish, shell.locale)),
    openOutside,
    registerLinkScheme: unbuilt,
    onAllWindowsClosed: (listener) => shell.allWindowsClosed.add(listener),
    onSystemEnd: () => () => {},
    relaunch() {
      throw new Error('Not built yet')
    },
    close: () => shell.close(),
  }
}
