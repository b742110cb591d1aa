/*
 * Generates the code anew into a temporary folder and compares it with the stored `gen` folder,
 * leaving the stored one untouched.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, test } from 'vitest'

test('the generated code belongs to these contracts: else `npm run gen`', () => {
  const proto = import.meta.dirname
  const programs = join(proto, '..', 'node_modules', '.bin')
  const folder = mkdtempSync(join(tmpdir(), 'proto-'))
  try {
    // The project's own programs come first in PATH, so what `buf` starts is found there too. On
    // Windows the launchers in `.bin` are scripts that need a shell.
    execFileSync(join(programs, 'buf'), ['generate', '-o', folder], {
      cwd: proto,
      env: { ...process.env, PATH: programs + delimiter + process.env.PATH },
      shell: process.platform === 'win32',
    })
    expect(filesIn(join(proto, 'gen'))).toEqual(filesIn(join(folder, 'gen')))
  } finally {
    rmSync(folder, { recursive: true })
  }
})

/**
 * Maps relative paths to contents, so a missing or surplus file fails the comparison as a changed
 * one does.
 */
function filesIn(folder: string): Record<string, string> {
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.ts'),
  )
  return Object.fromEntries(names.map((name) => [name, readFileSync(join(folder, name), 'utf8')]))
}
