export type NarrativeLanguage = 'zh-CN' | 'en-US'

/** The assistant's texts and the volume made for a first chapter exist in these two languages only. */
export function assistantRuntimeLanguage(language: string | null | undefined): NarrativeLanguage {
  return language === 'zh-CN' ? 'zh-CN' : 'en-US'
}

/** The main process's own dialogs speak English where the desktop does, and Chinese everywhere else. */
export function dialogLanguage(locale: string): NarrativeLanguage {
  return locale.toLowerCase().startsWith('en') ? 'en-US' : 'zh-CN'
}
