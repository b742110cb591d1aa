/*
 * Labels the settings page: its search, the appearance, the interface language and the model
 * providers.
 */
import type { settings as source } from '../zh-CN/settings.ts'

/**
 * Each language is named in its own script, so someone who cannot read English still finds theirs;
 * do not translate these names. The keywords carry the English names instead, which lets
 * “Japanese” lead to the entry whose label is 日本語. The scoped label joins two texts: “Language”
 * and “General” give “Language (General)”.
 */
export const settings = {
  'settings.title': 'Settings',
  'settings.tab.general': 'General',
  'settings.search.label': 'Search Settings',
  'settings.search.clear': 'Clear search',
  'settings.search.empty': 'Nothing matches “{query}”.',
  'settings.search.scopedLabel': '{label} ({scope})',
  'settings.theme': 'Appearance',
  'settings.theme.keywords': 'theme color scheme dark mode light mode night',
  'settings.theme.system': 'Match the system',
  'settings.theme.light': 'Light',
  'settings.theme.dark': 'Dark',
  'settings.languageSection': 'Language',
  'settings.language': 'Interface language',
  'settings.languageDescription': 'The language you write in is chosen for each novel.',
  'settings.language.keywords':
    'interface language translation Chinese English Japanese Korean Vietnamese Thai',
  'settings.languageChinese': '简体中文',
  'settings.languageEnglish': 'English',
  'settings.languageJapanese': '日本語',
  'settings.languageKorean': '한국어',
  'settings.languageVietnamese': 'Tiếng Việt',
  'settings.languageThai': 'ไทย',
  'settings.models.textModels': 'Model providers',
  'settings.models.keywords': 'model provider server API key AI assistant connection llm',
} satisfies Record<keyof typeof source, string>
