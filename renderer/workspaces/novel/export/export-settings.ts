import { parsedRecord } from '../../../../shared/json.ts'
import { type ExportFormat, EXPORT_FORMATS, EXPORT_PRESET_IDS } from '../../../../shared/novel/index.ts'
import type { ExportPresetId } from '../../../../shared/novel/index.ts'
import { accountStorage } from '../../../shell/index.ts'

/** How a novel becomes a file, as its author last wanted it. */
export interface ExportSettings {
  format: ExportFormat
  exportPreset: ExportPresetId
  /** The pen name on the title page. */
  author: string
  includeTitlePage: boolean
  includeChapterTitles: boolean
  includeAuthorNotes: boolean
}

export const EXPORT_PURPOSES = ['serial', 'editor', 'ebook', 'custom'] as const
export type ExportPurpose = (typeof EXPORT_PURPOSES)[number]

type PurposeSettings = Omit<ExportSettings, 'exportPreset' | 'author'>
const titled = { includeChapterTitles: true, includeAuthorNotes: false }
const PURPOSES: Readonly<Record<Exclude<ExportPurpose, 'custom'>, PurposeSettings>> = {
  serial: { ...titled, format: 'txt', includeTitlePage: false },
  editor: { ...titled, format: 'docx', includeTitlePage: true },
  ebook: { ...titled, format: 'epub', includeTitlePage: true },
}

/** "custom" leaves everything as it is. */
export const settingsFor = (purpose: ExportPurpose): Partial<ExportSettings> =>
  purpose === 'custom' ? {} : PURPOSES[purpose]

/** What these settings are good for; "custom" where no purpose has exactly them. */
export function purposeOf(settings: ExportSettings): ExportPurpose {
  const isServed = (purpose: ExportPurpose) =>
    Object.entries(settingsFor(purpose)).every(
      ([name, value]) => settings[name as keyof ExportSettings] === value,
    )
  return EXPORT_PURPOSES.find(isServed) ?? 'custom'
}

export const AUTHOR_MAX_CHARS = 200

/** The settings of a novel's last export, on this computer and for this account. */
export function exportPreferencesStore(projectId: string) {
  const key = `export-preferences:${projectId}`
  return {
    read(): ExportSettings | undefined {
      const stored: unknown = parsedRecord(accountStorage.getItem(key))
      return areSettings(stored) ? stored : undefined
    },
    save: (settings: ExportSettings) => accountStorage.setItem(key, JSON.stringify(settings)),
  }
}

function areSettings(stored: unknown): stored is ExportSettings {
  const { format, exportPreset, author, ...switches } = stored as Record<keyof ExportSettings, unknown>
  return (
    EXPORT_FORMATS.some((known) => known === format) &&
    EXPORT_PRESET_IDS.some((known) => known === exportPreset) &&
    typeof author === 'string' &&
    author.length <= AUTHOR_MAX_CHARS &&
    [switches.includeTitlePage, switches.includeChapterTitles, switches.includeAuthorNotes].every(
      (value) => typeof value === 'boolean',
    )
  )
}
