import { useId } from 'react'
import type { ProjectGenre } from '../../../shared/novel/index.ts'
import { genreOptions, useTranslation } from '../../shell/index.ts'

interface GenreChoiceProps {
  value: ProjectGenre
  onChange: (genre: ProjectGenre) => void
  isDisabled: boolean
}

/** Real radio buttons under the chips bring the arrow keys and one place in the Tab order. */
export function GenreChoice({ value, onChange, isDisabled }: GenreChoiceProps) {
  const { t } = useTranslation()
  const name = useId()
  return (
    <fieldset disabled={isDisabled} className="m-0 min-w-0 border-0 p-0">
      <legend className="mb-1.5 p-0 font-medium">{t('dashboard.createNovel.genreLabel')}</legend>
      <div className="flex flex-wrap gap-1.5">
        {genreOptions.map((option) => (
          <label
            key={option.value}
            // High contrast takes the fill of the chosen one away, and shows its line.
            className="relative flex h-7 items-center rounded-(--radius-element) bg-(--color-neutral) px-2.5 has-checked:bg-(--color-accent-muted) has-checked:text-(--color-text-accent) has-checked:outline-1 has-checked:outline-transparent has-focus-visible:outline-2 has-focus-visible:outline-(--focus-outline-color)"
          >
            <input
              type="radio"
              name={name}
              value={option.value}
              checked={option.value === value}
              aria-label={t(option.labelKey)}
              className="absolute inset-0 size-full appearance-none opacity-0"
              onChange={() => onChange(option.value)}
            />
            {t(option.chipKey)}
          </label>
        ))}
      </div>
    </fieldset>
  )
}
