/*
 * Reads the file system for the save dialog and changes nothing in it. listFolder gives what the
 * dialog shows, lookAt judges the name that the author typed, and documentsFolder finds where to
 * begin. Errors of the file system do not reach the caller: they turn into an empty list, a false
 * or a fallback.
 */
import { access, constants, readdir, readFile, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, extname, join, resolve } from 'node:path'

export interface Entry {
  name: string
  isFolder: boolean
}

/** What stands at the place that an author has named. */
export type Place = { is: 'free' | 'taken' | 'folder' | 'nowhere' | 'locked'; path: string }

/** Folders first, then the files with the wanted extension; hidden ones are left out. */
export async function listFolder(folder: string, extension: string | undefined): Promise<Entry[]> {
  const found = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const entries = await Promise.all(
    found
      .filter(({ name }) => !name.startsWith('.'))
      .map(async (entry) => ({
        name: entry.name,
        isFolder:
          entry.isDirectory() || (entry.isSymbolicLink() && (await isFolder(join(folder, entry.name)))),
      })),
  )
  // Numeric order puts 'Chapter 2' before 'Chapter 10'.
  const order = new Intl.Collator(undefined, { numeric: true }).compare
  return entries
    .filter(({ name, isFolder: isOne }) => isOne || !extension || hasExtension(name, extension))
    .toSorted((one, other) => Number(other.isFolder) - Number(one.isFolder) || order(one.name, other.name))
}

/** A name may also lead elsewhere: '../Old/book', '/media/stick/book' or '~/book'. */
export async function lookAt(folder: string, name: string, extension: string | undefined): Promise<Place> {
  // An absolute name replaces the folder, and '..' climbs from it: '../Old/book' in /home/ann/Docs
  // gives /home/ann/Old/book.
  const named = resolve(
    folder,
    name.replace(/^~(?=$|[\\/])/, () => homedir()),
  )
  // Comes before the extension is added, so that 'Drafts' opens the folder instead of naming a new
  // Drafts.docx.
  if (await isFolder(named)) return { is: 'folder', path: named }
  const path = extension && !hasExtension(named, extension) ? `${named}.${extension}` : named
  if (await isFolder(path)) return { is: 'folder', path }
  const holder = dirname(path)
  if (!(await isFolder(holder))) return { is: 'nowhere', path }
  const isTaken = await may(path, constants.F_OK)
  // An existing file must be writable itself; for a new one its folder must be.
  const isOpen = await may(isTaken ? path : holder, constants.W_OK)
  return { is: isOpen ? (isTaken ? 'taken' : 'free') : 'locked', path }
}

/** Where the author's documents lie; their home when the system names no such folder. */
export async function documentsFolder(): Promise<string> {
  const home = homedir()
  const named = join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs')
  const settings = await readFile(named, 'utf8').catch(() => '')
  // The line XDG_DOCUMENTS_DIR="$HOME/Texts" gives Texts in the home folder.
  const documents = /^XDG_DOCUMENTS_DIR="(.*)"$/m.exec(settings)?.[1]?.replace(/^\$HOME/, () => home)
  const folder = documents ?? join(home, 'Documents')
  return (await isFolder(folder)) ? folder : home
}

function hasExtension(name: string, extension: string): boolean {
  return extname(name).toLowerCase() === `.${extension.toLowerCase()}`
}

/**
 * Follows symbolic links, so a link to a folder counts as one.
 */
async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  )
}

async function may(path: string, mode: number): Promise<boolean> {
  return access(path, mode).then(
    () => true,
    () => false,
  )
}
