import type { PageSource } from './host.ts'

export interface DesktopSettings {
  /** What the system shows as the program's name. */
  name: string
  /** A picture of the program for docks on Linux, which get it in no other way than by its path. */
  icon?: string
  /**
   * Where the pages live: an https origin on a reserved `.invalid` host. It never changes between versions,
   * because the pages keep unsaved notes in its local storage.
   */
  origin: string
  /** A scheme of the program's own for images, styles and sounds, without its colon. */
  mediaScheme: string
  source: PageSource
  /**
   * Runs in every page before the page's own code, as the body of a function that sees the free name
   * `hostConnection`.
   */
  bridgeScript: string
  /** The browser's profile. */
  dataFolder: string
  /**
   * Holds the master key where the system has no key store; apart from everything that is copied or synced.
   */
  secretsFolder: string
  /**
   * Starts this program: itself and its first arguments. Links and `relaunch` use it; left out, it is the way
   * in which this process was started, without what came after the script.
   */
  command?: readonly string[]
  /** Runs without a display, and then leaves the author's key store and links alone. */
  headless?: boolean
  /** Opens a DevTools port for tests and scripts; 0 takes any free one. */
  devtoolsPort?: number
  /**
   * Names the language of the host's own dialogs, as a BCP 47 tag, given the one of the desktop. They speak the
   * desktop's when it is left out.
   */
  language?: (locale: string) => string
  /** What a window shows before its page does. */
  background: { light: string; dark: string }
  /** What pages may use without asking; everything else is refused without asking. */
  permissions?: readonly Permission[]
  /**
   * The content security policy of every page. The host adds the sandbox; requests of the page to its own
   * origin (`connect-src 'self'`) carry its large messages.
   */
  contentPolicy: string
}

export type Permission = 'microphone' | 'clipboard-read' | 'clipboard-write' | 'notifications'
