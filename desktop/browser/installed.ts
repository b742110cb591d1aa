/*
 * Picks the program to start as the browser. A path named in the environment wins outright;
 * otherwise the candidate paths of the current system are built as plain strings and the first
 * that passes the access check is returned. Nothing is remembered between calls, while the extra
 * switches for root are settled once, when the module loads.
 */
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import NAMES_ON_PATH from './names-on-path.json' with { type: 'json' }

const MAC_APPLICATIONS = ['Google Chrome', 'Microsoft Edge', 'Chromium', 'Brave Browser']
const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Chromium\\Application\\chrome.exe',
]

/** The browser that the environment names, or the first one found. */
export function findBrowser(environment: NodeJS.ProcessEnv = process.env): string {
  const named = environment.LARKSPINDLE_BROWSER
  if (named) {
    // A named program that cannot be started is an error and not a reason to search on.
    if (isProgram(named)) return named
    throw new Error(`LARKSPINDLE_BROWSER names "${named}", which is not a program that can be started`)
  }
  const found = usualPlaces(environment).find(isProgram)
  if (!found) {
    throw new Error('No Chromium, Chrome or Edge was found. Install one, or name it in LARKSPINDLE_BROWSER')
  }
  return found
}

/** Root cannot have the browser's sandbox; --test-type hides the bar that says so. */
export const SWITCHES_OF_ROOT = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []

function usualPlaces(environment: NodeJS.ProcessEnv): string[] {
  if (process.platform === 'darwin') {
    return MAC_APPLICATIONS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)
  }
  if (process.platform === 'win32') {
    const roots = [environment.PROGRAMFILES, environment['PROGRAMFILES(X86)'], environment.LOCALAPPDATA]
    return roots.flatMap((root) => (root ? WINDOWS_PROGRAMS.map((program) => join(root, program)) : []))
  }
  const folders = (environment.PATH ?? '').split(delimiter).filter(Boolean)
  // The order of names outranks that of folders: names a, b and folders /x, /y give /x/a, /y/a,
  // /x/b, /y/b.
  return NAMES_ON_PATH.flatMap((name) => folders.map((folder) => join(folder, name)))
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
