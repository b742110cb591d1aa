// Where a build finds its sources. The bundler takes "#" and "?" in a path for the end of it, so a clone that lies in such a
// folder is read by way of a link with a plain name.

import { createHash } from 'node:crypto'
import { lstatSync, readlinkSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const root = join(import.meta.dirname, '..')

export const isLinked = /[#?]/.test(root)
export const sourceRoot = isLinked ? linkTo(root) : root

function linkTo(folder: string): string {
  const name = createHash('sha256').update(folder).digest('hex').slice(0, 16)
  const link = join(tmpdir(), `larkspindle-source-${name}`)
  if (lstatSync(link, { throwIfNoEntry: false })?.isSymbolicLink() && readlinkSync(link) === folder)
    return link
  rmSync(link, { recursive: true, force: true })
  symlinkSync(folder, link, 'junction')
  return link
}
