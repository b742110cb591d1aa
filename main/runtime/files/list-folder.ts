import { readdir } from 'node:fs/promises'
import { isMissing } from './missing.ts'

/** The names in a folder; none when there is no such folder. */
export async function listFolder(path: string): Promise<string[]> {
  try {
    return await readdir(path)
  } catch (error) {
    if (isMissing(error)) return []
    throw error
  }
}
