import type { FileChoice, MessageBox, Power, SaveChoice, Updater } from '../../../desktop/index.ts'
import type { FreezeReason } from '../../../shared/device/index.ts'
import { definePorts, type WindowsStoreProfile } from '../../runtime/index.ts'

/** The running program, as a request may use it. What it asks stands over the window that is named. */
export interface Application {
  readonly version: string
  /** The language of the desktop, as a BCP 47 tag. */
  readonly locale: string
  readonly power: Pick<Power, 'isOnBattery' | 'onResume'>
  /** Since when no window has had the focus; 0 while one has it. */
  msWithoutFocus(): number
  /** Hands an address or a folder to the system. */
  openOutside(target: string): Promise<void>
  /** Waits for the words that editors have not handed over yet, in every window. */
  handOverTyped(): Promise<void>
  /**
   * Saves what every window holds; from then on nobody types, no window closes and nothing quits. False, with everything
   * as it was, when a window cannot save.
   */
  freeze(reason: FreezeReason): Promise<boolean>
  /** Absent where the program does not update itself. */
  readonly updater?: Updater
  /** How a package of the Windows Store came here. */
  readonly storeProfile?: WindowsStoreProfile
  /** Closes every window and ends this process. */
  end(): Promise<void>
  /** Closes every window, ends this process and starts the program again. */
  startAnew(): Promise<void>
  zoomWindow(key: '+' | '-' | '0', windowId: string): Promise<void>
  /** Answers the index of the chosen button. */
  ask(question: MessageBox, windowId: string): Promise<number>
  /** Answers the chosen paths, none when the author cancelled. */
  chooseFiles(wish: FileChoice, windowId: string): Promise<string[]>
  /** Answers a path to write to, undefined when the author cancelled; an existing file stays untouched. */
  chooseSavePath(wish: SaveChoice, windowId: string): Promise<string | undefined>
}

/** Without a desktop around the program, as in a test, there is no application: nobody could answer it. */
export const { ports: applicationPorts, connect: connectApplication } = definePorts<{
  application?: Application
}>({})
