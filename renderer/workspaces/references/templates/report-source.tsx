/*
 * Draws the footer that says which report on a book a template was made from, as a link into the
 * library once that report has been read and as plain words until then or without it. Book, author
 * and limitation come from the stored provenance, so the words do not depend on the read.
 */
import { Link } from '@tanstack/react-router'
import type { TemplateProvenance } from '../../../../shared/templates/index.ts'
import { quillVane, useRead, useTranslation } from '../../../shell/index.ts'

const quiet = 'text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)'

/** Of which report on a book a template was made. The report may have been deleted since. */
export function ReportSource({ source }: { source: TemplateProvenance }) {
  const { t } = useTranslation()
  const { reportRevisionId: id, bookTitle, bookAuthor, limitation } = source
  const { value: report } = useRead(`report:${id}`, () => quillVane.getDeconstructionReport({ id }), {
    shows: ['reports', 'templates'],
  })
  // An empty part drops out with its separator: a title without an author gives "Title", not
  // "Title · ".
  const book = [bookTitle, bookAuthor].filter(Boolean).join(' · ')
  return (
    <footer className="mt-6 border-t border-(--color-border) pt-3 wrap-anywhere">
      <p className={quiet}>
        {t('templates.edit.source')}{' '}
        {report ? (
          <Link
            to="/references"
            search={{ view: 'library', report: id }}
            className="text-(--color-text-primary) underline decoration-(--color-border-emphasized) underline-offset-3"
          >
            {book}
          </Link>
        ) : (
          book
        )}
      </p>
      {limitation && <p className={quiet}>{limitation}</p>}
    </footer>
  )
}
