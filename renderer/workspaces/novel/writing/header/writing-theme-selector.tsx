/*
 * Draws an icon-only selector for the theme, which starts from the stored choice. A new choice
 * goes both into local state, which the selector shows, and into the saved setting.
 */
import { useState } from 'react'
import {
  getStoredTheme,
  saveTheme,
  Selector,
  themeOptions,
  Tooltip,
  useTranslation,
} from '../../../../shell/index.ts'

/** Day or night, without leaving the prose. */
export function WritingThemeSelector() {
  const { t } = useTranslation()
  const [theme, setTheme] = useState(getStoredTheme)
  return (
    <Tooltip content={t('settings.theme')} placement="below">
      <Selector
        variant="ghost"
        size="sm"
        label={t('settings.theme')}
        isLabelHidden
        isIconOnly
        value={theme}
        options={themeOptions.map(({ value, translationKey, icon }) => ({
          value,
          label: t(translationKey),
          icon,
        }))}
        onChange={(chosen) => {
          // Finding the choice among the options narrows it to a known theme; anything else gives
          // `undefined` and is neither shown nor saved.
          const next = themeOptions.find(({ value }) => value === chosen)?.value
          if (!next) return
          setTheme(next)
          saveTheme(next)
        }}
      />
    </Tooltip>
  )
}
