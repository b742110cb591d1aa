/*
 * Lists the marketplace page by page, with search, language and order, and below it what the
 * author shares. The query belongs to the caller: controls send a changed copy up through
 * `onQuery`, it comes back as a prop, and the read follows it. The author's own shares come from a
 * separate read, which is also used to take them out of the page found. Which rows carry a check
 * mark is decided by the author's skills.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { MARKETPLACE_ORDERS, type MarketplaceSkill } from '../../../../shared/skills/index.ts'
import { Icon } from '../../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  LANGUAGES,
  LoadingState,
  PROJECT_LANGUAGE_OPTIONS,
  quillVane,
  SearchInput,
  Selector,
  SignInRequired,
  useRead,
  useSettled,
  useTranslation,
  WorkspacePagination,
} from '../../../shell/index.ts'
import { useSkills } from '../../../skills/index.ts'
import { SkillGroup } from '../skill-list.tsx'
import { type MarketQuery, useIsSignedIn, useSharedSkills } from './use-market.ts'

interface MarketListProps {
  query: MarketQuery
  onQuery: (query: MarketQuery) => void
  openId: number | undefined
  onOpen: (id: number) => void
}

/** Skills that others share, and what the author shares. */
export function MarketList(props: MarketListProps) {
  // The reads sit in `Market` because hooks can't be skipped: when signed out it isn't mounted,
  // and nothing is asked of the marketplace.
  const { t } = useTranslation()
  const isSignedIn = useIsSignedIn()
  return isSignedIn ? (
    <Market {...props} />
  ) : (
    <SignInRequired message={t('settings.skills.market.signIn')} cta={t('auth.login')} />
  )
}

function Market({ query, onQuery, openId, onOpen }: MarketListProps) {
  const { t } = useTranslation()
  // Only the search text waits to settle; page, language and order reach the read at once. As it
  // is trimmed, a space typed at the end starts no new read, though the field still shows it.
  const wanted = { ...query, search: useSettled(query.search.trim(), 250) }
  // The whole query is in the key, so each combination of search, language, order and page is a
  // read of its own.
  const {
    value: found,
    error,
    refresh,
  } = useRead(`marketplace:${JSON.stringify(wanted)}`, () => quillVane.listMarketplaceSkills(wanted))
  const { value: skills = [] } = useSkills()
  // Skills that don't come from the marketplace may add an empty value to this set, which matches
  // no listing since those have numbers for ids.
  const added = new Set(skills.map(({ marketplaceId }) => marketplaceId))
  const { value: shares = [] } = useSharedSkills()
  const mine = new Set(shares.map(({ skill }) => skill.id))
  // Undefined until a page has been found, which keeps the message of an empty result back while
  // loading. It is an empty list also when all skills of the page are the author's own.
  const others = found?.skills.filter(({ id }) => !mine.has(id))
  // Any new filter goes back to the first page, as the old number may lie beyond the new result: a
  // search typed on page 4 asks for page 1. The pager calls `onQuery` itself for that reason.
  const change = (part: Partial<MarketQuery>) => onQuery({ ...query, page: 1, ...part })
  /** Stays while the next page is on its way, or the pager would go from under the pointer. */
  const [totalPages, setTotalPages] = useState(1)
  // A last page that is only partly filled counts too: 41 skills at 20 a page make 3 pages.
  // Nothing found makes 0, and the pager goes.
  const pagesNow = found ? Math.ceil(found.total / found.size) : totalPages
  // Set while rendering, so React renders again before anything is shown; the numbers are equal
  // then and it stops.
  if (pagesNow !== totalPages) setTotalPages(pagesNow)
  // Both lists use it, so the author's own shares are marked as open or added in the same way as
  // those of others.
  const row = (skill: MarketplaceSkill) => (
    <ListingRow
      key={skill.id}
      skill={skill}
      isAdded={added.has(skill.id)}
      isOpen={skill.id === openId}
      onOpen={() => onOpen(skill.id)}
    />
  )
  // A missing language is shown as "all", and a chosen value that `LANGUAGES` doesn't hold becomes
  // a missing one again. The error and the loading state appear only without a page, while the
  // author's own shares are shown whatever the search gives.
  return (
    <>
      <div className="flex flex-col gap-2 pt-4 pe-4">
        <SearchInput
          size="sm"
          label={t('settings.skills.market.search')}
          placeholder={t('settings.skills.market.search')}
          value={query.search}
          onChange={(search) => change({ search })}
        />
        <div className="grid grid-cols-2 gap-2">
          <Selector
            size="sm"
            width="100%"
            isLabelHidden
            label={t('settings.skills.market.language')}
            value={query.language ?? 'all'}
            options={[
              { value: 'all', label: t('settings.skills.market.allLanguages') },
              ...PROJECT_LANGUAGE_OPTIONS,
            ]}
            onChange={(value) => change({ language: LANGUAGES.find((language) => language === value) })}
          />
          <Selector
            size="sm"
            width="100%"
            isLabelHidden
            label={t('settings.skills.market.sort')}
            value={query.sort}
            options={MARKETPLACE_ORDERS.map((value) => ({
              value,
              label: t(`settings.skills.market.${value}`),
            }))}
            onChange={(value) => change({ sort: MARKETPLACE_ORDERS.find((order) => order === value) })}
          />
        </div>
      </div>
      {error !== undefined && !found && (
        <ErrorState retry={refresh}>{t('settings.skills.market.loadFailed')}</ErrorState>
      )}
      {!found && error === undefined && (
        <Delayed>
          <LoadingState>{t('common.loading')}</LoadingState>
        </Delayed>
      )}
      {others && others.length > 0 && (
        <SkillGroup title={t('settings.skills.market.others')}>{others.map(row)}</SkillGroup>
      )}
      {others?.length === 0 && (
        <p role="status" className="pt-5 pe-4 text-(--color-text-secondary)">
          {t(wanted.search ? 'settings.skills.market.empty' : 'settings.skills.market.nobody')}
        </p>
      )}
      {totalPages > 1 && (
        <WorkspacePagination
          className="me-4"
          page={found?.page ?? query.page}
          totalPages={totalPages}
          onPageChange={(page) => onQuery({ ...query, page })}
        />
      )}
      {shares.length > 0 && (
        <SkillGroup title={t('settings.skills.market.mine')}>
          {shares.map(({ skill }) => row(skill))}
        </SkillGroup>
      )}
    </>
  )
}

interface ListingRowProps {
  skill: MarketplaceSkill
  isAdded: boolean
  isOpen: boolean
  onOpen: () => void
}

/**
 * A closed row must have no `aria-current` at all, hence the undefined: React would write false
 * out as "false", and the highlight asks only whether the attribute is there.
 */
function ListingRow({ skill, isAdded, isOpen, onOpen }: ListingRowProps) {
  const { t } = useTranslation()
  return (
    <li className="border-t border-(--color-border)">
      <button
        type="button"
        aria-current={isOpen || undefined}
        className="flex w-full items-center gap-2 py-2 ps-2 pe-4 text-start -outline-offset-2 aria-[current]:bg-(--color-accent-muted)"
        onClick={onOpen}
      >
        <span className="min-w-0 grow">
          <span className="block truncate">{skill.slug}</span>
          <span className="block truncate text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
            {skill.description}
          </span>
        </span>
        {isAdded && <Icon icon={Check} color="secondary" label={t('settings.skills.market.added')} />}
      </button>
    </li>
  )
}
