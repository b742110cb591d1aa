/*
 * Draws the language selector and applies a choice at once through setLang, provided that the
 * account check passes.
 */
import {
  type Language,
  LANGUAGES,
  type MessageKey,
  requireSignedInAccount,
  Selector,
  useTranslation,
} from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

/** Each language by its own name, so that whoever ended up in the wrong one finds the way back. */
const LABEL_KEYS: Record<Language, MessageKey> = {
  'zh-CN': 'settings.languageChinese',
  'en-US': 'settings.languageEnglish',
  'ja-JP': 'settings.languageJapanese',
  'ko-KR': 'settings.languageKorean',
  'vi-VN': 'settings.languageVietnamese',
  'th-TH': 'settings.languageThai',
}

export function LanguageSection() {
  const { t, lang, setLang } = useTranslation()
  const choose = (value: string) => {
    // The selector hands back a plain string. Looking it up narrows it to a known Language;
    // anything else gives undefined and changes nothing.
    const language = LANGUAGES.find((known) => known === value)
    // The lookup is tested first, so an unknown value never reaches the account check. When that
    // check fails, the selector stays on lang.
    if (language && requireSignedInAccount()) void setLang(language)
  }
  return (
    <SettingsRow
      label={t('settings.language')}
      description={t('settings.languageDescription')}
      control={
        <div className="w-40 @max-[520px]:w-full">
          <Selector
            label={t('settings.language')}
            isLabelHidden
            width="100%"
            value={lang}
            options={LANGUAGES.map((value) => ({ value, label: t(LABEL_KEYS[value]) }))}
            onChange={choose}
          />
        </div>
      }
    />
  )
}
