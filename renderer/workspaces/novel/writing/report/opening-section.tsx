/*
 * Shows the checkup of a novel's opening chapters as a section that starts folded. The button in
 * its heading opens it, and only then are the rows built. Each row turns the keys of one item into
 * translated text through the two tables below, and adds a dot for its status. Notes follow the
 * rows, one of them only when the checkup names no platform.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import type { OpeningCheckup, OpeningCheckupItem } from '../../../../../shared/review/index.ts'
import { Button } from '../../../../kit/index.ts'
import { cn, type MessageKey, Tooltip, useTranslation } from '../../../../shell/index.ts'
import { ReportNote, ReportSection } from './report-section.tsx'

/**
 * The Record type demands a label for each kind of item, so a new kind in the shared type does not
 * compile until it has one here.
 */
const LABELS: Record<OpeningCheckupItem['key'], MessageKey> = {
  hookAtChapterEnd: 'editor.report.opening.hookAtChapterEnd',
  firstTurnPosition: 'editor.report.opening.firstTurnPosition',
  densityProfile: 'editor.report.density.title',
  totalLengthBand: 'editor.report.opening.totalLengthBand',
}

/**
 * Several findings share a text on purpose of the table: a total length inside the band and one
 * outside it both lead to the same sentence, and the two unannotated cases do as well. Whoever
 * rewords one of these texts changes it for both.
 */
const DETAILS: Record<OpeningCheckupItem['detail']['key'], MessageKey> = {
  'hookAtChapterEnd.unannotated': 'editor.report.opening.hookAtChapterEnd.unannotated',
  'hookAtChapterEnd.unannotatedFlat': 'editor.report.opening.hookAtChapterEnd.unannotatedFlat',
  'hookAtChapterEnd.unannotatedShaped': 'editor.report.opening.hookAtChapterEnd.unannotatedShaped',
  'hookAtChapterEnd.present': 'editor.report.opening.hookAtChapterEnd.present',
  'hookAtChapterEnd.elsewhere': 'editor.report.opening.hookAtChapterEnd.elsewhere',
  'hookAtChapterEnd.absent': 'editor.report.opening.hookAtChapterEnd.absent',
  'firstTurnPosition.unannotated': 'editor.report.opening.hookAtChapterEnd.unannotated',
  'firstTurnPosition.none': 'editor.report.opening.firstTurnPosition.none',
  'firstTurnPosition.found': 'editor.report.opening.firstTurnPosition.found',
  'densityProfile.tooShort': 'editor.report.opening.densityProfile.tooShort',
  'densityProfile.outside': 'editor.report.opening.densityProfile.outside',
  'densityProfile.even': 'editor.report.opening.densityProfile.even',
  'totalLengthBand.neutral': 'editor.report.opening.totalLengthBand.neutral',
  'totalLengthBand.inside': 'editor.report.opening.totalLengthBand.usual',
  'totalLengthBand.outside': 'editor.report.opening.totalLengthBand.usual',
}

/** How the first chapters together win their readers. */
export function OpeningSection({ checkup }: { checkup: OpeningCheckup }) {
  const { t } = useTranslation()
  // Local state, so the section is folded again whenever it is mounted anew.
  const [isOpen, setOpen] = useState(false)
  return (
    <ReportSection
      title={t('editor.report.opening.title')}
      aside={
        <Button
          variant="ghost"
          size="sm"
          icon={isOpen ? ChevronDown : ChevronRight}
          label={t('editor.report.opening.subtitle', { count: checkup.chapterCount })}
          aria-expanded={isOpen}
          className="-me-2.5"
          onClick={() => setOpen(!isOpen)}
        />
      }
    >
      {isOpen && (
        <>
          <ul className="flex flex-col gap-2">
            {checkup.items.map((item) => (
              <CheckupRow key={`${item.key} ${item.chapterId}`} item={item} />
            ))}
          </ul>
          <ReportNote>{t('textLint.card.advisory')}</ReportNote>
          {!checkup.platform && <ReportNote>{t('editor.report.opening.platformNote')}</ReportNote>}
        </>
      )}
    </ReportSection>
  )
}

/**
 * Draws one item as a dot beside its text. The same check may come up for several chapters, which
 * is why the list keys its rows by check and chapter together.
 */
function CheckupRow({ item: { key, orderIndex, status, detail } }: { item: OpeningCheckupItem }) {
  const { t, lang } = useTranslation()
  // Null marks an item that belongs to no single chapter, and its label then stands without a
  // prefix. The comparison is with null itself, so an index of 0 would still be named.
  const chapter = orderIndex === null ? '' : `${t('editor.tree.chapterNumber', { index: orderIndex })} · `
  // Numbers are written the way the interface language does it before they go into the sentence:
  // 12000 becomes "12,000" in English and "12.000" in German. The values have to be numbers or
  // numeric text, as each one passes through Number.
  const params = Object.fromEntries(
    Object.entries(detail.params).map(([name, value]) => [name, Number(value).toLocaleString(lang)]),
  )
  // Colour alone would tell a screen reader nothing, so the dot carries the text of its tooltip as
  // its label too. That text's key is built from the status, so each status needs a translation
  // under that name.
  return (
    <li className="grid grid-cols-[14px_minmax(0,1fr)] gap-1">
      <Tooltip content={t(`editor.report.opening.${status}`)}>
        <span
          role="img"
          aria-label={t(`editor.report.opening.${status}`)}
          className={cn(
            'mt-1.75 ms-1 size-1.5 rounded-full',
            status === 'info' && 'bg-(--color-icon-secondary)',
            status === 'attention' && 'bg-(--color-warning)',
            status === 'unavailable' && 'border border-(--color-border-emphasized)',
          )}
        />
      </Tooltip>
      <div>
        {chapter + t(LABELS[key])}
        <ReportNote>{t(DETAILS[detail.key], params)}</ReportNote>
      </div>
    </li>
  )
}
