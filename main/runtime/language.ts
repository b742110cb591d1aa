import { readFileSync } from 'node:fs'
import { isLanguage, type Language, nearestLanguage } from '../../shared/text/index.ts'
import { localDataPaths } from './account/data-paths.ts'
import { writeDurableFile } from './files/durable-file.ts'

export type NarrativeLanguage = 'zh-CN' | 'en-US'

/** The assistant's texts exist in these two languages only. */
export function assistantRuntimeLanguage(language: string | null | undefined): NarrativeLanguage {
  return language === 'zh-CN' ? 'zh-CN' : 'en-US'
}

/** What the author reads on the pages. It belongs to the device, so no account has a say in it. */
let chosen: Language | undefined

/** Keeps the choice in a file of its own: a start that finds no database must still be understood. */
export async function rememberLanguage(language: Language): Promise<void> {
  if (language === chosen) return
  chosen = language
  await writeDurableFile(localDataPaths().configPath, JSON.stringify({ language }))
}

/** Called once, before anything speaks; a device without the file goes by its desktop. */
export function recallLanguage(): void {
  try {
    const { language } = JSON.parse(readFileSync(localDataPaths().configPath, 'utf8')) as {
      language?: unknown
    }
    if (isLanguage(language)) chosen = language
  } catch {
    // Nothing was chosen yet.
  }
}

/** The language of the main process's own dialogs: the one of the pages, else the nearest to the desktop's. */
export const authorLanguage = (locale: string): Language => chosen ?? nearestLanguage(locale)

/** For what is asked about quitting and changing accounts: Chinese, while nothing is chosen and no English spoken. */
export const dialogLanguage = (locale: string): Language =>
  chosen ?? (locale.toLowerCase().startsWith('en') ? 'en-US' : 'zh-CN')
