/*
 * Shows the library of templates under a shared filter bar, either the official ones or the
 * author's own. The URL holds the whole state of the list: origin, search text and the cursors of
 * the pages gone through. OwnTemplates turns these into one read and draws the rows, and
 * TemplatePages moves on by changing the URL, which leads to the next read.
 */
import { Link, useNavigate, useSearch } from '@tanstack/react-router'
import type { TemplateSummary } from '../../../../shared/templates/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  formatFriendlyDate,
  GreyLines,
  quillVane,
  useClock,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { templateProductKinds, TemplateText } from '../../../templates/index.ts'
import { OfficialTemplateLibrary } from '../official/official-template-library.tsx'
import { TemplateFilters, TemplatePages } from './template-list.tsx'

export function TemplateLibrary() {
  const { templateOrigin } = useSearch({ from: '/references' })
  return (
    <>
      <TemplateFilters />
      <div className="@container">
        {templateOrigin === 'official' ? <OfficialTemplateLibrary /> : <OwnTemplates />}
      </div>
    </>
  )
}

/** The author's own templates, the one changed last first. */
function OwnTemplates() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { templatePages = [], researchQuery: query = '' } = useSearch({ from: '/references' })
  // The last cursor in the URL belongs to the page shown. On the first page the list is empty and
  // the cursor undefined.
  const cursor = templatePages.at(-1)
  // Cursor and query are both part of the key, so each page of each search is a read of its own.
  // Leaving one out would let different lists share a key.
  const { value, error, refresh } = useRead(
    `templates ${cursor} ${query}`,
    () => quillVane.listTemplates({ cursor, query }),
    { shows: ['templates'] },
  )
  return (
    <>
      {error !== undefined && <ErrorState retry={refresh}>{t('templates.list.failed')}</ErrorState>}
      {!value && error === undefined && (
        <Delayed>
          <GreyLines className="mt-6" />
        </Delayed>
      )}
      {value?.items.length === 0 && (
        <p className="mt-4 text-(--color-text-secondary)">
          {t(query ? 'templates.list.noMatches' : 'templates.list.empty')}{' '}
          <Button
            variant="link"
            label={t('official.templates.official')}
            onClick={() =>
              void navigate({
                to: '/references',
                // Keeps the search text but leaves out templatePages, since those cursors were
                // handed out for the author's own list.
                search: ({ view, researchQuery }) => ({ view, researchQuery, templateOrigin: 'official' }),
              })
            }
          />
        </p>
      )}
      <ul className="mt-2 grid grid-cols-1 gap-x-6 @min-[760px]:grid-cols-2">
        {value?.items.map((template) => (
          <TemplateRow key={template.id} template={template} />
        ))}
      </ul>
      <TemplatePages nextCursor={value?.nextCursor ?? null} />
    </>
  )
}

/**
 * One row, linking to the template's page. Title and summary are drawn with the parameters,
 * because their text may refer to them.
 */
function TemplateRow({
  template: { id, title, summary, parameters, products, updatedAt },
}: {
  template: TemplateSummary
}) {
  const { t } = useTranslation()
  const now = useClock()
  // One entry for each kind of product, its label followed by its count, such as "Rules 3". They
  // are joined below after the date, with " · " between them.
  const contents = products.map(({ kind, count }) => `${t(templateProductKinds[kind].labelKey)} ${count}`)
  return (
    <li className="border-b border-(--color-border)">
      <Link
        to="/references"
        search={{ view: 'templates', template: id }}
        className="block py-4 -outline-offset-2"
      >
        <span className="manuscript block truncate text-[17px] leading-6 font-semibold">
          <TemplateText text={title} parameters={parameters} />
        </span>
        {summary && (
          <span className="mt-0.5 line-clamp-2 wrap-anywhere">
            <TemplateText text={summary} parameters={parameters} />
          </span>
        )}
        <span className="mt-1 line-clamp-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {[formatFriendlyDate(updatedAt, t, now), ...contents].join(' · ')}
        </span>
      </Link>
    </li>
  )
}
