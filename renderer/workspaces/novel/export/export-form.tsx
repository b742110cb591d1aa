/*
 * Draws the choices for exporting a novel and reports each one upward. It keeps no state, so a
 * choice shows only once the new settings, purpose or range come back as props. A purpose
 * overwrites the settings that it decides; deciding one of those by hand turns the purpose to
 * `custom`. Ranges are places in `chapters`, while the selectors work with chapter ids, and
 * RangeChoice translates between the two.
 */
import {
  buildPlatformExportPlan,
  type ChapterSummary,
  EXPORT_FORMATS,
  type ProjectLanguage,
} from '../../../../shared/novel/index.ts'
import {
  CheckboxInput,
  RadioList,
  RadioListItem,
  SegmentedControl,
  SegmentedControlItem,
  TextInput,
} from '../../../kit/index.ts'
import { chapterName, Selector, useTranslation } from '../../../shell/index.ts'
import { PlatformChoice } from '../platform-choice.tsx'
import {
  AUTHOR_MAX_CHARS,
  EXPORT_PURPOSES,
  type ExportPurpose,
  type ExportSettings,
  settingsFor,
} from './export-settings.ts'

/** From one chapter to another, by their places in the novel. */
export interface ChapterRange {
  /**
   * Both ends count from zero and both are included: from 2 to 4 means three chapters, the third
   * to the fifth. `from` must not exceed `to`.
   */
  from: number
  to: number
}

interface ExportFormProps {
  settings: ExportSettings
  purpose: ExportPurpose
  /**
   * Gets the complete settings, not just the part that changed, together with the purpose, because
   * one choice can change both.
   */
  onChange: (settings: ExportSettings, purpose: ExportPurpose) => void
  chapters: readonly ChapterSummary[]
  language: ProjectLanguage
  /** Undefined for the whole novel. */
  range: ChapterRange | undefined
  onRangeChange: (range: ChapterRange | undefined) => void
  /** What a range begins with. */
  currentChapter: number
  /**
   * Locks every control of the form. The choice between whole and part is locked without chapters
   * too, as a range would have nothing to begin with.
   */
  isDisabled: boolean
}

export function ExportForm({
  settings,
  purpose,
  onChange,
  chapters,
  language,
  range,
  onRangeChange,
  currentChapter,
  isDisabled,
}: ExportFormProps) {
  const { t } = useTranslation()
  const { format, exportPreset, author, includeTitlePage, includeChapterTitles, includeAuthorNotes } =
    settings
  // Leaves the purpose as it is, which suits the platform and the author's name. The part is laid
  // over the settings of this render, so of two calls before the next render the later one would
  // undo the earlier.
  const change = (part: Partial<ExportSettings>) => onChange({ ...settings, ...part }, purpose)
  /** Whoever decides by hand what a purpose would decide has one of their own. */
  const decide = (part: Partial<ExportSettings>) => onChange({ ...settings, ...part }, 'custom')
  // The platform and the author's notes are offered for plain text only. Choosing another format
  // hides them but leaves their values in the settings, so they are there again on the way back.
  const isPlainText = format === 'txt'
  // slice leaves out its end, hence the + 1: from 2 to 4 becomes slice(2, 5) and gives the
  // chapters at 2, 3 and 4. Only these count for the platform's notices.
  const exported = range ? chapters.slice(range.from, range.to + 1) : chapters

  return (
    <div className="flex flex-col gap-4">
      <SegmentedControl
        label={t('novel.export.purpose')}
        layout="fill"
        value={purpose}
        isDisabled={isDisabled}
        onChange={(value) => {
          // Looking the value up among the known purposes gives it its type, and an unknown one
          // changes nothing. Settings that settingsFor doesn't name keep their values, because its
          // result is laid over the current ones.
          const chosen = EXPORT_PURPOSES.find((known) => known === value)
          if (chosen) onChange({ ...settings, ...settingsFor(chosen) }, chosen)
        }}
      >
        {EXPORT_PURPOSES.map((each) => (
          <SegmentedControlItem
            key={each}
            value={each}
            label={t(`novel.export.purpose.${each}`)}
            // Each takes what its word needs: in equal parts the longest would be cut.
            className="basis-auto px-1.5"
          />
        ))}
      </SegmentedControl>
      {isPlainText && (
        <PlatformChoice
          value={exportPreset}
          notices={noticesFor(exported, exportPreset)}
          isDisabled={isDisabled}
          onChange={(value) => change({ exportPreset: value })}
        />
      )}
      <Selector
        label={t('novel.export.format')}
        width="100%"
        value={format}
        options={EXPORT_FORMATS.map((value) => ({ value, label: t(`novel.export.format.${value}`) }))}
        isDisabled={isDisabled}
        onChange={(value) => decide({ format: EXPORT_FORMATS.find((known) => known === value) ?? format })}
      />
      <RadioList
        label={t('novel.export.range')}
        value={range ? 'part' : 'whole'}
        isDisabled={isDisabled || chapters.length === 0}
        onChange={(value) =>
          onRangeChange(value === 'part' ? { from: currentChapter, to: currentChapter } : undefined)
        }
      >
        <RadioListItem value="whole" label={t('novel.export.range.whole')} />
        <RadioListItem value="part" label={t('novel.export.range.part')} />
      </RadioList>
      {range && (
        <RangeChoice
          chapters={chapters}
          language={language}
          range={range}
          isDisabled={isDisabled}
          onChange={onRangeChange}
        />
      )}
      <fieldset className="m-0 min-w-0 border-0 p-0">
        <legend className="mb-2 p-0 font-medium">{t('novel.export.include')}</legend>
        <div className="flex flex-wrap gap-x-5 gap-y-2">
          <CheckboxInput
            label={t('novel.export.chapterTitles')}
            value={includeChapterTitles}
            isDisabled={isDisabled}
            onChange={(value) => decide({ includeChapterTitles: value })}
          />
          <CheckboxInput
            label={t('novel.export.titlePage')}
            value={includeTitlePage}
            isDisabled={isDisabled}
            onChange={(value) => decide({ includeTitlePage: value })}
          />
          {isPlainText && (
            <CheckboxInput
              label={t('novel.export.authorNotes')}
              value={includeAuthorNotes}
              isDisabled={isDisabled}
              onChange={(value) => decide({ includeAuthorNotes: value })}
            />
          )}
        </div>
      </fieldset>
      {includeTitlePage && (
        <TextInput
          label={t('novel.export.author')}
          width="100%"
          maxLength={AUTHOR_MAX_CHARS}
          value={author}
          isDisabled={isDisabled}
          hasSpellCheck={false}
          autoComplete="off"
          onChange={(value) => change({ author: value })}
        />
      )}
    </div>
  )
}

/**
 * Joins the notices about the whole export with those about single chapters. As a set it holds
 * each notice once, even if ten chapters give rise to the same one.
 */
function noticesFor(chapters: readonly ChapterSummary[], preset: ExportSettings['exportPreset']) {
  // The summaries are passed on with empty paragraphs, since the plan is built here only for its
  // notices. A notice that depends on the text of a chapter therefore can't be expected from it.
  const plan = buildPlatformExportPlan(
    chapters.map((chapter) => ({ ...chapter, paragraphs: [] })),
    preset,
  )
  return new Set([...plan.notices, ...plan.chapters.flatMap((chapter) => chapter.notices)])
}

/**
 * Unlike in the form, the range is required here and onChange never hands back undefined: this
 * part is drawn only while there is a range.
 */
interface RangeChoiceProps {
  chapters: readonly ChapterSummary[]
  language: ProjectLanguage
  range: ChapterRange
  isDisabled: boolean
  onChange: (range: ChapterRange) => void
}

/**
 * Two selectors that push each other along, so that the range never runs backwards. With 2 to 4
 * chosen, a start of 6 moves the end to max(6, 4) = 6, and an end of 1 moves the start to min(2,
 * 1) = 1. A choice that keeps the order leaves the other end alone.
 */
function RangeChoice({ chapters, language, range, isDisabled, onChange }: RangeChoiceProps) {
  const { t } = useTranslation()
  // The id is the value, so chapters with the same name can still be told apart.
  const options = chapters.map((chapter) => ({ value: chapter.id, label: chapterName(chapter, t) }))
  // Turns a place into an id for the selector and the chosen id back into a place. The options
  // come from the same `chapters`, so an id chosen among them is found. A place beyond the end of
  // the list leaves the selector without a value instead of failing.
  const choice = (label: string, place: number, choose: (place: number) => void) => (
    <Selector
      label={label}
      isLabelHidden
      width="100%"
      value={chapters[place]?.id}
      options={options}
      hasSearch={chapters.length > 20}
      isDisabled={isDisabled}
      onChange={(id) => choose(chapters.findIndex((chapter) => chapter.id === id))}
    />
  )
  // The chapter names are in the novel's language, which may differ from that of the interface,
  // and `lang` tells the browser so.
  return (
    <div
      lang={language}
      className="-mt-2 grid grid-cols-[minmax(0,1fr)_auto_minmax(0,1fr)] items-center gap-2"
    >
      {choice(t('novel.export.range.from'), range.from, (from) =>
        onChange({ from, to: Math.max(from, range.to) }),
      )}
      <span aria-hidden="true" className="text-(--color-text-secondary)">
        {t('novel.export.range.to')}
      </span>
      {choice(t('novel.export.range.to'), range.to, (to) => onChange({ from: Math.min(range.from, to), to }))}
    </div>
  )
}
