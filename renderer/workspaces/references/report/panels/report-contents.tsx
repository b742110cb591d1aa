/*
 * Draws two navigations over the same sections, both grouped by act: a rail that marks the active
 * section, and an index that puts the thesis of a section before its name. Neither scrolls by
 * itself; a click goes through jumpTo to the onJump of the owner.
 */
import { Fragment, type MouseEvent } from 'react'
import type { ReportSectionKey } from '../../../../../shared/research/index.ts'
import { Heading } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { useReportDocument } from '../markdown/report-document.ts'
import { actsOf, type SectionEntry } from '../structure/report-structure.ts'

interface ContentsProps {
  sections: readonly SectionEntry[]
  onJump: (key: ReportSectionKey) => void
}

/**
 * Takes the target first and returns the handler, so each link in both lists can bind its own key
 * while rendering.
 */
const jumpTo = (onJump: ContentsProps['onJump'], key: ReportSectionKey) => (event: MouseEvent) => {
  // The part of the address behind "#" says which page is open.
  event.preventDefault()
  // With the default prevented nothing moves by itself, so onJump has to do the scrolling and the
  // focus.
  onJump(key)
}

/** The contents beside the text. */
export function ReportRail({
  sections,
  active,
  onJump,
}: ContentsProps & { active: ReportSectionKey | undefined }) {
  const { t } = useTranslation()
  return (
    <nav className="report-rail" aria-label={t('reportReader.contents')}>
      {actsOf(sections).map(({ act, entries }) => (
        <Fragment key={act.key}>
          <p>
            <span>{act.numeral}</span>
            {t(`reportReader.act.${act.key}`)}
          </p>
          <ol>
            {entries.map(({ key, number }) => (
              <li key={key}>
                <a
                  href={`#${key}`}
                  aria-current={key === active ? 'location' : undefined}
                  onClick={jumpTo(onJump, key)}
                >
                  <span className="report-number">{number}</span>
                  {t(`reportReader.${key}`)}
                </a>
              </li>
            ))}
          </ol>
        </Fragment>
      ))}
    </nav>
  )
}

/**
 * Counts theses, not sections: with seven sections and two theses there is no index.
 */
const FEWEST_ANSWERS = 3

/** The whole report in one sentence for each section. */
export function ReportAnswerIndex({ sections, onJump }: ContentsProps) {
  const { t } = useTranslation()
  // Theses are in the language of the report, the labels around them in that of the interface,
  // hence the separate lang on the thesis.
  const { language } = useReportDocument()
  const count = sections.filter(({ thesis }) => thesis).length
  if (count < FEWEST_ANSWERS) return null
  // The number in the title covers the sections with a thesis, while the list below holds the
  // others too, with their name in place of the thesis.
  const title = t('reportReader.answers', { count })
  return (
    <nav className="report-answers" aria-label={title}>
      <Heading level={2} className="report-heading">
        {title}
      </Heading>
      {actsOf(sections).map(({ act, entries }) => (
        <Fragment key={act.key}>
          <h3>
            <span>{act.numeral}</span>
            {t(`reportReader.act.${act.key}`)}
          </h3>
          <ol>
            {entries.map(({ key, number, thesis }) => (
              <li key={key}>
                <a href={`#${key}`} onClick={jumpTo(onJump, key)}>
                  <span className="report-number">{number}</span>
                  <span lang={thesis && language}>{thesis ?? t(`reportReader.${key}`)}</span>
                  <span className="report-supporting">{t(`reportReader.${key}`)}</span>
                </a>
              </li>
            ))}
          </ol>
        </Fragment>
      ))}
    </nav>
  )
}
