/*
 * Lists the research reports linked to a novel, each leading to that report in the library view of
 * the references page. The section appears only when there are reports or the read has failed.
 */
import { Link } from '@tanstack/react-router'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { withoutTime } from '../../../../shared/research/index.ts'
import { Heading } from '../../../kit/index.ts'
import { ErrorState, quillVane, useRead, useTranslation } from '../../../shell/index.ts'

/** The research reports that the assistant has drawn on for this novel. */
export function LinkedReports({ project: { id: projectId } }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const { value, error, refresh } = useRead(
    `linked reports:${projectId}`,
    () => quillVane.listProjectResearchReports({ projectId }),
    { shows: ['reports'], projectId },
  )
  // The value is undefined until the first answer, and counts as an empty list here.
  const reports = value ?? []
  // An error has to keep the section up even without reports, since the button for trying again is
  // in it. While the first read is under way nothing is drawn, so no heading appears for a novel
  // that turns out to have no reports.
  if (reports.length === 0 && error === undefined) return null
  return (
    <section aria-labelledby="linked-reports">
      <Heading level={3} accessibilityLevel={2} id="linked-reports" className="pb-2">
        {t('novel.reports.title')}
      </Heading>
      {error !== undefined && <ErrorState retry={refresh}>{t('novel.reports.loadFailed')}</ErrorState>}
      <ul>
        {reports.map(({ id, title, bookTitle, bookAuthor }) => (
          <li key={id} className="border-t border-(--color-border) py-1">
            <Link
              to="/references"
              search={{ view: 'library', report: id }}
              className="-mx-2 block rounded-(--radius-element) px-2 py-2 hover:bg-(--color-overlay-hover)"
            >
              <span className="manuscript block truncate font-semibold">{withoutTime(title)}</span>
              <span className="block truncate text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
                {[bookTitle, bookAuthor].filter(Boolean).join(' · ')}
              </span>
            </Link>
          </li>
        ))}
      </ul>
    </section>
  )
}
