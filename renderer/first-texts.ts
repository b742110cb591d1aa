import { getLanguage } from './shell/i18n/languages.ts'
import { loadLanguage } from './shell/i18n/translate.ts'

// Imported before everything else: the texts are on their way while the rest of the page begins.
void loadLanguage(getLanguage())
