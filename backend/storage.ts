import { existsSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'

/** Where every service keeps an account's files: what lies here counts as its storage and goes with it. */
export function accountFolder(folder: string, accountId: string): string {
  return join(folder, 'files', accountId)
}

export function storedBytes(folder: string, accountId: string, isCounted: (name: string) => boolean): number {
  const own = accountFolder(folder, accountId)
  if (!existsSync(own)) return 0
  return readdirSync(own, { recursive: true, encoding: 'utf8' })
    .filter(isCounted)
    .map((name) => statSync(join(own, name)))
    .reduce((sum, file) => (file.isFile() ? sum + file.size : sum), 0)
}

export function removeStoredFiles(folder: string, accountId: string): void {
  rmSync(accountFolder(folder, accountId), { recursive: true, force: true })
}
