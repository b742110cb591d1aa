/*
 * Answers the pages' requests about the marketplace. Looking at listings goes straight to the
 * client, while installing, sharing and checking for updates also need the database. No
 * transaction is held open while the backend is asked in a download: the network calls lie between
 * separate uses of the database.
 */
import { z } from 'zod'
import { MARKETPLACE_ORDERS, type SkillRequests } from '../../../shared/skills/index.ts'
import { LANGUAGES } from '../../../shared/text/index.ts'
import { answer, noInput } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { fetchMarketplaceSkill, getMarketplaceSkill, listMarketplaceSkills } from './client.ts'
import { assertMarketplaceInstallPreflight, installMarketplaceSkill } from './installed-skills.ts'
import { listOwnShares, shareOwnSkill, updateOwnShare, withdrawOwnShare } from './shares.ts'
import { checkAndApplyMarketplaceUpdates } from './update-checker.ts'

/**
 * Listing ids are positive whole numbers, which BigInt in the client accepts, unlike the string
 * ids of local skills.
 */
const listingId = z.number().int().positive()
const language = z.enum(LANGUAGES)
/** Of the page, whose author shares the texts that they see. */
const locale = z.enum(['zh-CN', 'en-US']).optional()

const searchInput = z
  .object({
    category: z.enum(['official', 'user']).optional(),
    language: language.optional(),
    search: z.string().max(200).optional(),
    sort: z.enum(MARKETPLACE_ORDERS).optional(),
    page: z.number().int().min(1).optional(),
    size: z.number().int().min(1).max(100).optional(),
  })
  .or(z.undefined()) satisfies z.ZodType<SkillRequests['marketplaceList']['input']>

export function registerMarketplaceHandlers(getDatabase: DatabaseAccessor): void {
  answer('marketplaceList', searchInput, (input) => listMarketplaceSkills(input ?? undefined))
  answer('marketplaceGet', z.object({ id: listingId }), ({ id }) => getMarketplaceSkill(id))
  // The order matters. The preview is free, the check refuses a skill that can't be used here, and
  // only then does the fetch count as a download. installMarketplaceSkill checks once more inside
  // its transaction, since the listing or the local list may have changed in between.
  answer('marketplaceDownload', z.object({ id: listingId }), async ({ id }) => {
    const preview = await getMarketplaceSkill(id)
    getDatabase().read((connection) => assertMarketplaceInstallPreflight(connection, preview))
    const listing = await fetchMarketplaceSkill(id)
    return getDatabase().writeTransaction((connection) => installMarketplaceSkill(connection, listing))
  })
  answer(
    'marketplaceShare',
    z.object({ id: z.string().min(1).max(200), language, anonymous: z.boolean(), locale }),
    (input) => shareOwnSkill(getDatabase, input),
  )
  answer('marketplaceUpdateShare', z.object({ sharedMarketplaceId: listingId, locale }), (input) =>
    updateOwnShare(getDatabase, input),
  )
  answer('marketplaceUnshare', z.object({ sharedMarketplaceId: listingId }), async (input) => {
    await withdrawOwnShare(getDatabase, input.sharedMarketplaceId)
    return { ok: true as const }
  })
  answer('marketplaceMySkills', noInput, () => listOwnShares(getDatabase))
  answer('marketplaceCheckUpdates', noInput, () => checkAndApplyMarketplaceUpdates(getDatabase))
}
