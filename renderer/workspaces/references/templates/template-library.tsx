import { Link, useNavigate, useSearch } from '@tanstack/react-router'
import type { TemplateSummary } from '../../../../shared/templates/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  formatFriendlyDate,
  GreyLines,
  quillVane,
  SearchInput,
  templateProductKinds,
  TemplateText,
  useClock,
  useRead,
  useTranslation,
  WorkspacePagination,
} from '../../../shell/index.ts'
import { useListQuery } from '../use-list-query.ts'

/** The author's own templates, the one changed last first. */
export function TemplateLibrary() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { templatePages = [] } = useSearch({ from: '/references' })
  const { text, setText, query } = useListQuery()
  const cursor = templatePages.at(-1)
  const { value, error, refresh } = useRead(
    `templates ${cursor} ${query}`,
    () => quillVane.listTemplates({ cursor, query }),
    { shows: ['templates'] },
  )
  const page = templatePages.length + 1
  const isEmpty = value?.items.length === 0
  const openPage = (wanted: number) => {
    const pages = value?.nextCursor ? [...templatePages, value.nextCursor] : templatePages
    void navigate({
      to: '/references',
      search: (search) => ({ ...search, templatePages: pages.slice(0, wanted - 1) }),
    })
  }
  return (
    <>
      {(!isEmpty || text) && (
        <SearchInput
          label={t('templates.list.search')}
          placeholder={t('templates.list.search')}
          value={text}
          onChange={setText}
          onClear={() => setText('')}
          clearLabel={t('common.close')}
          maxLength={300}
        />
      )}
      {error !== undefined && (
        <ErrorState action={<Button size="sm" label={t('common.retry')} clickAction={refresh} />}>
          {t('templates.list.failed')}
        </ErrorState>
      )}
      {!value && error === undefined && (
        <Delayed>
          <GreyLines className="mt-6" />
        </Delayed>
      )}
      {isEmpty && (
        <p className="mt-4 text-(--color-text-secondary)">
          {t(query ? 'templates.list.noMatches' : 'templates.list.empty')}
        </p>
      )}
      <ul className="mt-2 grid gap-x-6 @min-[760px]:grid-cols-2">
        {value?.items.map((template) => (
          <TemplateRow key={template.id} template={template} />
        ))}
      </ul>
      {(page > 1 || value?.nextCursor) && (
        <WorkspacePagination
          page={page}
          totalPages={value?.nextCursor ? page + 1 : page}
          onPageChange={openPage}
        />
      )}
    </>
  )
}

function TemplateRow({
  template: { id, title, summary, parameters, products, updatedAt },
}: {
  template: TemplateSummary
}) {
  const { t } = useTranslation()
  const now = useClock()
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
        <span className="mt-1 block truncate text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {[...contents, formatFriendlyDate(updatedAt, t, now)].join(' · ')}
        </span>
      </Link>
    </li>
  )
}
