import type { MarketplaceSearch, SkillSummary } from '../../../../shared/skills/index.ts'
import { type Language, quillVane, useAuthStore, useRead } from '../../../shell/index.ts'

/** What the author looks for; without a language, in all of them. */
export interface MarketQuery {
  search: string
  language: Language | undefined
  sort: NonNullable<MarketplaceSearch['sort']>
  page: number
}

export const useIsSignedIn = () => useAuthStore((auth) => auth.isAuthenticated)

/** What the author shares. Asking also brings home how reviews have ended. */
export const useSharedSkills = (isWanted = true) =>
  useRead('shared skills', () => quillVane.listMySharedSkills(), {
    shows: ['skills'],
    isEnabled: useIsSignedIn() && isWanted,
  })

/** What has become of the listings from which skills were added. */
export const useListingUpdates = () =>
  useRead('marketplace updates', () => quillVane.checkMarketplaceUpdates(), { isEnabled: useIsSignedIn() })

/** The listing under which others find a skill of the author, while there is one. */
export const sharedListingOf = ({ sharedMarketplaceId, shareStatus }: SkillSummary): number | undefined =>
  shareStatus === 'removed' ? undefined : sharedMarketplaceId
