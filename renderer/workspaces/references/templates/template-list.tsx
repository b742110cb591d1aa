/*
 * Gives template lists their search, their choice of origin and their paging, all kept in the URL
 * rather than in the components. Changing the origin rebuilds the search parameters, while
 * changing the page only replaces the trail of cursors.
 */
import { useNavigate, useSearch } from '@tanstack/react-router'
import { SearchInput, Selector, useTranslation, WorkspacePagination } from '../../../shell/index.ts'
import { useListQuery } from '../use-list-query.ts'

// What every list of templates has: a search, whose they are, and further pages.

export function TemplateFilters() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { templateOrigin } = useSearch({ from: '/references' })
  const { text, setText } = useListQuery()
  return (
    <div className="flex gap-2">
      <SearchInput
        label={t('templates.list.search')}
        placeholder={t('templates.list.search')}
        value={text}
        onChange={setText}
        onClear={() => setText('')}
        maxLength={300}
        wrapClassName="grow"
      />
      <Selector
        label={t('official.origin')}
        isLabelHidden
        width="auto"
        value={templateOrigin ?? 'mine'}
        options={[
          { value: 'mine', label: t('official.templates.mine') },
          { value: 'official', label: t('official.templates.official') },
        ]}
        onChange={(origin) =>
          void navigate({
            to: '/references',
            // The origin is written only for "official"; its absence means "mine". The cursors are
            // dropped too, so the other list begins at its first page.
            search: ({ view, researchQuery }) => ({
              view,
              researchQuery,
              ...(origin === 'official' && { templateOrigin: origin }),
            }),
            replace: true,
          })
        }
      />
    </div>
  )
}

/** With the cursor of the page after the one that is shown; null on the last one. */
export function TemplatePages({ nextCursor }: { nextCursor: string | null }) {
  const navigate = useNavigate()
  const { templatePages = [] } = useSearch({ from: '/references' })
  // Each cursor in the trail stands for one page after the first: two cursors mean page 3.
  const page = templatePages.length + 1
  const openPage = (wanted: number) => {
    // With cursors [a, b] and next cursor c, page 3 is shown. Page 4 keeps [a, b, c], page 2 keeps
    // [a] and page 1 keeps none.
    const pages = nextCursor ? [...templatePages, nextCursor] : templatePages
    void navigate({
      to: '/references',
      search: (search) => ({ ...search, templatePages: pages.slice(0, wanted - 1) }),
    })
  }
  if (page === 1 && !nextCursor) return null
  // The real total is unknown, so one page more is claimed as long as there is a next cursor.
  return <WorkspacePagination page={page} totalPages={nextCursor ? page + 1 : page} onPageChange={openPage} />
}
