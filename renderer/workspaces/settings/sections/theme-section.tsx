/*
 * Offers the themes as a group of radio buttons, each hidden visually behind a preview that its
 * label makes clickable. A choice passes the account check, then goes into local state and into
 * storage.
 */
import { useId, useState } from 'react'
import { Icon } from '../../../kit/index.ts'
import {
  getStoredTheme,
  requireSignedInAccount,
  saveTheme,
  type ThemeChoice,
  themeOptions,
  useTranslation,
} from '../../../shell/index.ts'
import { ThemePreview } from './theme-preview.tsx'

export function ThemeSection() {
  const { t } = useTranslation()
  // A generated name ties these radios together without joining those of another group on the
  // page.
  const name = useId()
  // Passed as a function, so the stored theme is read on the first render only.
  const [theme, setTheme] = useState(getStoredTheme)
  const choose = (choice: ThemeChoice) => {
    // Leaving before setTheme keeps the old radio checked, since checked follows the state.
    if (!requireSignedInAccount()) return
    setTheme(choice)
    saveTheme(choice)
  }
  return (
    <div role="radiogroup" aria-label={t('settings.theme')} className="grid gap-4 @min-[480px]:grid-cols-3">
      {themeOptions.map(({ value, translationKey, icon }) => (
        <label
          key={value}
          // High contrast takes the rings away, and shows the line of the chosen one.
          className={
            'theme-choice relative flex flex-col gap-2 rounded-(--radius-container) p-1.5 pb-2 ' +
            'ring-1 ring-(--color-border) has-checked:ring-2 has-checked:ring-(--color-accent) ' +
            'has-checked:outline-2 has-checked:outline-transparent ' +
            'has-focus-visible:outline-2 has-focus-visible:outline-offset-3 has-focus-visible:outline-(--color-accent)'
          }
        >
          <input
            type="radio"
            name={name}
            className="sr-only"
            checked={theme === value}
            onChange={() => choose(value)}
          />
          <ThemePreview theme={value} />
          <span className="flex items-center gap-2 px-1.5">
            <Icon icon={icon} />
            {t(translationKey)}
          </span>
        </label>
      ))}
    </div>
  )
}
