import { PROJECT_LANGUAGES, type ProjectLanguage } from '../../../shared/novel/options.ts'

/** Each by its own name, whatever language the page speaks. */
const NAMES: Record<ProjectLanguage, string> = {
  'zh-CN': '简体中文',
  'en-US': 'English',
  'ja-JP': '日本語',
  'ko-KR': '한국어',
  'vi-VN': 'Tiếng Việt',
  'th-TH': 'ไทย',
}

/** The languages that a manuscript can be written in, for selectors. */
export const PROJECT_LANGUAGE_OPTIONS = PROJECT_LANGUAGES.map((value) => ({ value, label: NAMES[value] }))
