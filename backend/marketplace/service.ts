/*
 * Answers the marketplace's remote calls: it finds out who calls, bounds and checks what was
 * asked, leaves the work to the listings and shapes their answers as messages. Each handler asks
 * for the caller before it touches a listing, even where the answer does not depend on the
 * account. Reading and installing go through one check of who may see a listing, while changes
 * rely on the account in the SQL of the listings. Ids are bigints in the messages and numbers in
 * the listings.
 */
import { Code, ConnectError, type ConnectRouter, type HandlerContext } from '@connectrpc/connect'
import { MarketplaceService, SkillTakedownReason } from '../../proto/index.ts'
import type { Listing, Listings, SharedTexts } from './listings.ts'

/**
 * A request for 500 gets 100, and the answer names the size that was used.
 */
const MAX_PAGE_SIZE = 100

interface MarketplaceParts {
  listings: Listings
  callerOf: (context: HandlerContext) => string
}

/** The skill marketplace between the accounts of this backend. It has no official skills. */
export function serveMarketplace(router: ConnectRouter, { listings, callerOf }: MarketplaceParts): void {
  // An author still sees a listing of their own that is pending, rejected or taken down. For
  // anyone else it fails just like an unknown id, so the answer does not tell that it exists.
  function offered(id: bigint, context: HandlerContext): Listing {
    const caller = callerOf(context)
    // The ids are drawn below 2 ** 47, so they fit a number exactly.
    const listing = listings.find(Number(id))
    const isOffered = listing?.review === 'approved' && !listing.isTakenDown
    if (!listing || (!isOffered && listing.accountId !== caller)) throw gone()
    return listing
  }

  router.service(MarketplaceService, {
    listMarketplaceSkills({ category, language, search, sort, ...wanted }, context) {
      callerOf(context)
      const page = Math.max(1, wanted.page)
      // Together with the lower bound on the page, this keeps the offset of the search from being
      // negative.
      const size = Math.min(MAX_PAGE_SIZE, Math.max(1, wanted.size))
      if (category === 'official') return { skills: [], total: 0, page, size }
      const found = listings.search({ language, search, sort, page, size })
      return { skills: found.listings.map(toMessage), total: found.total, page, size }
    },
    getMarketplaceSkill: ({ id }, context) => ({ detail: toDetail(offered(id, context)) }),
    // The listing is read before the download is counted, so the answer to the eighth install
    // still says 7.
    installMarketplaceSkill({ id }, context) {
      const listing = offered(id, context)
      listings.countDownload(listing.id)
      return { detail: toDetail(listing) }
    },

    // What remains after the named fields are the texts. The key lets a client repeat a share
    // whose answer was lost: it meets the same listing again instead of making a second one.
    shareSkill({ slug, language, anonymous, idempotencyKey, ...shared }, context) {
      const caller = callerOf(context)
      if (!slug || !language || !shared.bodyMarkdown || !idempotencyKey)
        throw new ConnectError('a share needs a slug, a language, a text and a key', Code.InvalidArgument)
      const listing = listings.share(caller, {
        key: idempotencyKey,
        slug,
        language,
        isAnonymous: anonymous,
        texts: textsOf(shared),
      })
      return { skill: toMessage(listing) }
    },
    updateSharedSkill({ id, ...shared }, context) {
      const listing = listings.update(callerOf(context), Number(id), textsOf(shared))
      // An unknown id and another account's listing get the same answer.
      if (!listing) throw gone()
      return { skill: toMessage(listing) }
    },
    // Succeeds whether or not a row was deleted, so it can be repeated.
    unshareSkill({ id }, context) {
      listings.withdraw(callerOf(context), Number(id))
      return {}
    },
    listMySharedSkills: (_, context) => ({
      skills: listings.ofAccount(callerOf(context)).map((listing) => ({
        skill: toMessage(listing),
        latestReviewStatus: listing.isTakenDown ? 'rejected' : listing.review,
        rejectReason: listing.rejectReason,
        hasPendingUpdate: false,
      })),
    }),

    checkSkillUpdates({ installed }, context) {
      callerOf(context)
      return {
        statuses: installed.map(({ id, installedVersion }) => {
          // A listing that is gone and one that was taken down both count as removed, but only the
          // second has a reason and a version. With version 2 installed and 3 current there is an
          // update, unless the listing is taken down or not approved.
          const listing = listings.find(Number(id))
          if (!listing) return { id, removed: true }
          const { version, review, isTakenDown } = listing
          return {
            id,
            currentVersion: version,
            hasUpdate: review === 'approved' && !isTakenDown && version > installedVersion,
            removed: isTakenDown,
            takedownReason: isTakenDown ? SkillTakedownReason.TAKEN_DOWN : SkillTakedownReason.UNSPECIFIED,
          }
        }),
      }
    },
  })
}

/**
 * A function, so that each refusal is an error of its own with its own stack.
 */
const gone = () => new ConnectError('there is no such skill', Code.NotFound)

/** Without what only the decoder needs. */
const textsOf = (shared: SharedTexts): SharedTexts => ({
  description: shared.description,
  bodyMarkdown: shared.bodyMarkdown,
  targetAgents: shared.targetAgents,
  canAutoTrigger: shared.canAutoTrigger,
  canCommand: shared.canCommand,
  isStyle: shared.isStyle,
  references: shared.references.map(({ name, description, bodyMarkdown }) => ({
    name,
    description,
    bodyMarkdown,
  })),
})

/**
 * An anonymous author's name is left out here, so no message built from a listing carries it, not
 * even the author's own list. The BigInt fields are those that the messages hold as 64-bit
 * integers.
 */
const toMessage = (listing: Listing) => ({
  id: BigInt(listing.id),
  slug: listing.slug,
  language: listing.language,
  category: 'user',
  description: listing.description,
  authorLabel: listing.isAnonymous ? '' : listing.author,
  authorIsAnonymous: listing.isAnonymous,
  downloadCount: BigInt(listing.downloadCount),
  currentVersion: listing.version,
  targetAgents: listing.targetAgents,
  canAutoTrigger: listing.canAutoTrigger,
  canCommand: listing.canCommand,
  publishedAt: BigInt(listing.publishedAt),
  isStyle: listing.isStyle,
})

const toDetail = (listing: Listing) => ({
  skill: toMessage(listing),
  bodyMarkdown: listing.bodyMarkdown,
  references: listing.references,
})
