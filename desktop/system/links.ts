import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { run } from './run.ts'

interface LinkProgram {
  /** Also the class of its windows, by which a dock finds out whose they are. */
  name: string
  /** A picture of any size. */
  icon?: string
  /** The program and its first arguments; the link follows them. */
  command: readonly string[]
}

/**
 * Makes the system start a program for `scheme:` links. It asks for no rights and changes only this author's
 * settings.
 */
export async function registerLinkScheme(scheme: string, program: LinkProgram): Promise<void> {
  if (process.platform === 'win32') return registerOnWindows(scheme, program)
  if (process.platform === 'darwin') {
    throw new Error(`macOS opens "${scheme}:" links only with an installed application bundle`)
  }
  await registerOnLinux(scheme, program)
}

async function registerOnLinux(scheme: string, { name, icon, command }: LinkProgram) {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications')
  const file = `${scheme}.desktop`
  await mkdir(folder, { recursive: true })
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    `Exec=${await plainCommand(command, join(folder, `${scheme}.sh`))} %u`,
    ...(icon ? [`Icon=${icon}`] : []),
    `StartupWMClass=${name}`,
    'NoDisplay=true',
    'Terminal=false',
    `MimeType=x-scheme-handler/${scheme};`,
    '',
  ].join('\n')
  const path = join(folder, file)
  const known = await readFile(path, 'utf8').catch(() => undefined)
  if (known === entry) return
  await writeFile(path, entry)
  try {
    const isDefault = await runIfInstalled('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`])
    const isListed = await runIfInstalled('update-desktop-database', [folder])
    if (!isDefault && !isListed) throw new Error('Neither xdg-mime nor update-desktop-database is installed')
  } catch (error) {
    // An entry that is there says that the system knows it.
    await rm(path, { force: true })
    throw error
  }
}

async function runIfInstalled(program: string, args: readonly string[]): Promise<boolean> {
  try {
    await run(program, args)
    return true
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return false
    throw error
  }
}

/**
 * Outside the large desktops `xdg-open` takes quotes for a part of the name, so a command that needs some is
 * put into a script at a place that needs none.
 */
async function plainCommand(command: readonly string[], script: string): Promise<string> {
  if (command.every((part) => /^[\w@+=:,./-]+$/.test(part))) return command.join(' ')
  const quoted = command.map((part) => `'${part.replaceAll("'", `'\\''`)}'`)
  await writeFile(script, `exec ${quoted.join(' ')} "$@"\n`)
  return `sh ${script}`
}

async function registerOnWindows(scheme: string, { name, command }: LinkProgram) {
  const key = `HKCU\\Software\\Classes\\${scheme}`
  const start = [...command, '%1'].map((part) => `"${part}"`).join(' ')
  await run('reg', ['add', key, '/ve', '/d', name, '/f'])
  await run('reg', ['add', key, '/v', 'URL Protocol', '/d', '', '/f'])
  await run('reg', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', start, '/f'])
}
