import { Link, useSearch } from '@tanstack/react-router'
import type { OfficialTemplateSummary } from '../../../../shared/templates/index.ts'
import {
  Delayed,
  ErrorState,
  GreyLines,
  quillVane,
  SignInRequired,
  toContentLocale,
  useAuthStore,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { CATALOGUE_NEWS } from '../rankings/use-charts.ts'
import { TemplatePages } from '../templates/template-list.tsx'

/** Templates that the program's maker has published. */
export function OfficialTemplateLibrary() {
  const { t, lang } = useTranslation()
  const isSignedIn = useAuthStore((auth) => auth.isAuthenticated)
  const { templatePages = [], researchQuery: query } = useSearch({ from: '/references' })
  const request = { locale: toContentLocale(lang), cursor: templatePages.at(-1), query }
  const { value, error, refresh } = useRead(
    `official-templates:${JSON.stringify(request)}`,
    () => quillVane.listOfficialTemplates(request),
    { refetchOn: CATALOGUE_NEWS, isEnabled: isSignedIn },
  )
  if (!isSignedIn) return <SignInRequired message={t('official.templates.signIn')} cta={t('auth.login')} />
  const hasFailed = error !== undefined || value?.status === 'unavailable' || value?.status === 'error'
  return (
    <>
      {value?.status === 'available' ? (
        <ul className="mt-2 grid grid-cols-1 gap-x-6 @min-[760px]:grid-cols-2">
          {value.items.map((template) => (
            <OfficialTemplateRow key={template.id} template={template} />
          ))}
        </ul>
      ) : hasFailed ? (
        <ErrorState retry={refresh} className="mt-4">
          {t('official.templates.unavailable')}
        </ErrorState>
      ) : value ? (
        <p className="mt-4 text-(--color-text-secondary)">
          {t(query ? 'templates.list.noMatches' : 'official.templates.empty')}
        </p>
      ) : (
        <Delayed>
          <GreyLines className="mt-6" />
        </Delayed>
      )}
      <TemplatePages nextCursor={value?.status === 'available' ? value.nextCursor : null} />
    </>
  )
}

const OfficialTemplateRow = ({
  template: { id, title, description, sourceDisplay, language },
}: {
  template: OfficialTemplateSummary
}) => (
  <li className="border-b border-(--color-border)">
    <Link
      to="/references"
      search={{ view: 'templates', templateOrigin: 'official', template: id }}
      state={{ cameFromList: true }}
      className="block py-4 -outline-offset-2"
    >
      <span lang={language} className="manuscript block truncate text-[17px] leading-6 font-semibold">
        {title}
      </span>
      <span lang={language} className="mt-0.5 line-clamp-2 wrap-anywhere">
        {description}
      </span>
      <span className="mt-1 block truncate text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {sourceDisplay}
      </span>
    </Link>
  </li>
)
