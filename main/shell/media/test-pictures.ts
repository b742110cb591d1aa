/*
 * Gives picture tests an account on disk in a fresh temporary folder, and plain images to work on.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { accountRuntime, configureDataProfile, selectAccountDataPaths } from '../../runtime/index.ts'

/** A signed-in account with folders of its own, for the tests of one file. */
export function signInOnDisk(userId: string) {
  const folder = mkdtempSync(join(tmpdir(), 'pictures-'))
  configureDataProfile(false, folder)
  accountRuntime.select(userId)
  const paths = selectAccountDataPaths(userId)
  // Retries help where a file is still held open for a moment, as happens on Windows.
  return { folder, paths, dispose: () => rm(folder, { recursive: true, force: true, maxRetries: 5 }) }
}

export function draw(width: number, height: number) {
  // An unencoded pipeline without alpha; the caller picks the format.
  return sharp({ create: { width, height, channels: 3, background: 'navy' } })
}
