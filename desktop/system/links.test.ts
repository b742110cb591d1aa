/*
 * Registers link schemes and opens addresses with the system's own programs, or with small shell
 * scripts in their place. Before each test a new temporary folder becomes the home and the XDG
 * folders, so whatever registration writes lands there and is removed with it. The tests judge by
 * what is left behind: a file that the started program writes, or the error that comes back.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { registerLinkScheme } from './links.ts'
import { openOutside } from './outside.ts'

/**
 * Only a program that cannot be started sets `error`; one that exits with a failure still counts
 * as there.
 */
const isThere = (program: string) => spawnSync(program, ['--version']).error === undefined

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'links-'))
  for (const name of ['HOME', 'XDG_DATA_HOME', 'XDG_CONFIG_HOME']) vi.stubEnv(name, folder)
  // Without a desktop of its own, the system's opener reads what was registered and nothing else.
  for (const name of ['XDG_CURRENT_DESKTOP', 'DESKTOP_SESSION']) vi.stubEnv(name, '')
  vi.stubEnv('DISPLAY', ':0')
  // Nor does it try one browser after another, which takes longer than anyone waits for an answer.
  vi.stubEnv('BROWSER', 'false')
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  })
})

test.runIf(isThere('xdg-open') && isThere('xdg-mime'))(
  'a link starts the program with the link as it is, and no shell reads it',
  async () => {
    // The apostrophe and the spaces keep the command from being plain, so registration must go
    // through its script with quoted parts.
    const program = join(folder, "it's my program.mjs")
    const heard = join(folder, 'heard.json')
    writeFileSync(
      program,
      `import { writeFileSync } from 'node:fs'; writeFileSync('${heard}', JSON.stringify(process.argv.slice(2)))`,
    )
    await registerLinkScheme('larkspindle-test', { name: 'Test', command: [process.execPath, program] })
    // A shell that read the link would run the `touch` and leave a file named `shell`, which is
    // looked for below.
    const link = `larkspindle-test://auth?code=7&state=$(touch ${folder}/shell)`
    await openOutside(link)
    await expect.poll(() => existsSync(heard) && readFileSync(heard, 'utf8')).toBe(JSON.stringify([link]))
    expect(existsSync(join(folder, 'shell'))).toBe(false)
    await expect(openOutside('larkspindle-unknown:x')).rejects.toThrow('no program')
  },
)

test.runIf(process.platform === 'linux')(
  'where the system opens no web pages, the browser of the windows does',
  async () => {
    const opened = join(folder, 'opened')
    writeFileSync(join(folder, 'xdg-open'), '#!/bin/sh\nexit 4\n', { mode: 0o755 })
    writeFileSync(join(folder, 'browser'), `#!/bin/sh\nprintf '%s\\n' "$@" > '${opened}'\n`, { mode: 0o755 })
    // With nothing else on the path, the `xdg-open` above is the one found, and its exit code 4
    // counts as not taken.
    vi.stubEnv('PATH', folder)
    vi.stubEnv('LARKSPINDLE_BROWSER', join(folder, 'browser'))
    await openOutside('https://help.example/?a=1&b=2')
    // Switches may come before the address, one argument to a line, so only the last line is
    // compared.
    expect(readFileSync(opened, 'utf8').trim().split('\n').at(-1)).toBe('https://help.example/?a=1&b=2')
    await expect(openOutside('mailto:us@help.example')).rejects.toThrow('no program')
  },
)

test.runIf(process.platform === 'linux')(
  'a system that takes no schemes says so, and is asked again',
  async () => {
    vi.stubEnv('PATH', folder)
    const program = { name: 'Test', command: ['/opt/my program/run "it"', '50%'] }
    // An entry left by the first failure would make the second round return early as already
    // known, without an error.
    for (let start = 0; start < 2; start++) {
      await expect(registerLinkScheme('larkspindle-test', program)).rejects.toThrow('xdg-mime')
    }
  },
)
