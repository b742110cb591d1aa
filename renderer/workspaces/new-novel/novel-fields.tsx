/*
 * Lays out the fields shared by creating and editing a novel, with its cover beside them. It holds
 * no form data: each edit goes up through change as a partial form, and the new values come back
 * as props. Without a picture, a cover is drawn from the title, genre and language, so those edits
 * show at once. The dialog around it adds its own text field as children.
 */
import type { ReactNode } from 'react'
import { PROJECT_LANGUAGES, usualNovelLength } from '../../../shared/novel/index.ts'
import { NumberInput } from '../../kit/index.ts'
import {
  BookCover,
  lengthUnit,
  PROJECT_LANGUAGE_OPTIONS,
  RequiredInput,
  Selector,
  StatusMessage,
  useSettled,
  useTranslation,
} from '../../shell/index.ts'
import { ImagePickerPreview } from './cover-picker/image-picker-preview.tsx'
import type { StagedImageChoice } from './cover-picker/use-staged-image.ts'
import { GenreChoice } from './genre-choice.tsx'
import type { NovelForm } from './novel-form.ts'

interface NovelFieldsProps {
  form: NovelForm
  /**
   * Takes only the fields that differ; the owner merges them into the form.
   */
  change: (part: Partial<NovelForm>) => void
  cover: StagedImageChoice
  /** The cover that the novel has already, and how to take it away. */
  storedCover?: { url: string | null; remove: () => void }
  /** What is said of the novel, below its title. */
  children?: ReactNode
  isDisabled: boolean
}

const LONGEST_TITLE = 500
/**
 * Upper end of the length field, which starts at 1. Clearing that field keeps the previous count,
 * so the form always has a number.
 */
const MOST_WORDS = 100_000_000

/** The book as it stands on the shelf, and what decides how it looks. */
export function NovelFields({ form, change, cover, storedCover, children, isDisabled }: NovelFieldsProps) {
  const { t } = useTranslation()
  // Used as the seed of the drawn cover, while its printed title follows the typing directly. The
  // two can differ for a moment.
  const coverTitle = useSettled(form.title.trim(), 400)
  return (
    <div className="flex items-start gap-6">
      <div className="flex w-32 shrink-0 flex-col gap-2">
        <ImagePickerPreview
          variant="identity"
          label={t('media.cover')}
          value={cover.staged}
          persistedUrl={storedCover?.url}
          disabled={isDisabled}
          onChooseUpload={cover.choose}
          onClear={async () => {
            // Removes one layer at a time. With a new picture over a stored one, the first press
            // drops the new one and the stored one shows again; a second press removes that. The
            // check has to come before clear(), which takes the staged picture away.
            if (!cover.staged) storedCover?.remove()
            await cover.clear()
          }}
          className="aspect-17/24 h-auto rounded-[3px] @min-[560px]:h-auto"
          emptyVisual={
            <span aria-hidden="true">
              <BookCover
                size="shelf"
                title={form.title.trim()}
                seed={coverTitle}
                genre={form.genre}
                lang={form.language}
              />
            </span>
          }
        />
        {cover.errorKey && <StatusMessage tone="error">{t(cover.errorKey)}</StatusMessage>}
      </div>
      <div className="flex min-w-0 grow flex-col gap-4">
        <RequiredInput
          label={t('dashboard.createNovel.titleLabel')}
          placeholder={t('dashboard.createNovel.titlePlaceholder')}
          width="100%"
          value={form.title}
          maxLength={LONGEST_TITLE}
          autoComplete="off"
          hasSpellCheck={false}
          hasAutoFocus
          isDisabled={isDisabled}
          onChange={(title) => change({ title })}
        />
        {children}
        <GenreChoice value={form.genre} isDisabled={isDisabled} onChange={(genre) => change({ genre })} />
        <div className="grid grid-cols-2 gap-4">
          <Selector
            label={t('dashboard.createNovel.languageLabel')}
            width="100%"
            value={form.language}
            options={PROJECT_LANGUAGE_OPTIONS}
            isDisabled={isDisabled}
            onChange={(value) => {
              // The selector's value is looked up in the known languages, and an unknown one
              // leaves the language as it was.
              const language = PROJECT_LANGUAGES.find((known) => known === value) ?? form.language
              // Compares with the usual length of the old language, to tell an untouched count
              // from a chosen one. Suppose the usual lengths were 300,000 for the old language and
              // 80,000 for the new: a count of 300,000 becomes 80,000, while 250,000 stays.
              const isUsual = form.estimatedWordCount === usualNovelLength(form.language)
              // Language and length go up in one change, so the owner never holds the new language
              // with the old default. When the count was chosen, spreading false adds nothing.
              change({ language, ...(isUsual && { estimatedWordCount: usualNovelLength(language) }) })
            }}
          />
          <NumberInput
            label={t('dashboard.createNovel.wordCountLabel')}
            width="100%"
            min={1}
            max={MOST_WORDS}
            step={10_000}
            isIntegerOnly
            unit={lengthUnit(t, form.language)}
            value={form.estimatedWordCount}
            isDisabled={isDisabled}
            onChange={(count) => change({ estimatedWordCount: count ?? form.estimatedWordCount })}
          />
        </div>
      </div>
    </div>
  )
}
