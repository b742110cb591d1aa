/*
 * Talks to the marketplace service and turns its messages into the program's own types. Every call
 * goes through ask, which supplies the client, the sign-in and the time limit; the answers then
 * pass through toListing, which decides what this version can show. Lists quietly leave out a
 * listing in an unknown language, whereas a request for a single one fails. Ids are bigint on the
 * wire and number everywhere else, so they are converted on the way in and out. Nothing here
 * touches the database.
 */
import { type CallOptions, type Client, createClient } from '@connectrpc/connect'
import {
  type MarketplaceSkillDetailMessage,
  type MarketplaceSkillMessage,
  MarketplaceService,
  SkillTakedownReason,
} from '../../../proto/index.ts'
import {
  type MarketplacePage,
  type MarketplaceSearch,
  type MarketplaceSkill,
  type MarketplaceSkillDetail,
  type SharedSkill,
  SKILL_AGENTS,
  type SkillDetail,
  type SkillUpdateStatus,
} from '../../../shared/skills/index.ts'
import { isLanguage, type Language } from '../../../shared/text/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { authService } from '../../shell/index.ts'

// The marketplace as the backend offers it to whoever is signed in.

const CALL_MS = 30_000

/**
 * Makes a new client for each call, from the transport that the auth service gives at that moment,
 * so that none outlives a change of account. Errors reach the caller unchanged.
 */
function ask<T>(
  call: (marketplace: Client<typeof MarketplaceService>, options: CallOptions) => Promise<T>,
): Promise<T> {
  const auth = authService()
  const marketplace = createClient(MarketplaceService, auth.resolveTransports().main)
  return auth.callProtected(() => call(marketplace, { timeoutMs: CALL_MS }))
}

/** Nothing for a skill in a language that this version doesn't know. */
function toListing(message: MarketplaceSkillMessage | undefined): MarketplaceSkill[] {
  // The answer is a list of none or one, so that flatMap can drop a listing without a separate
  // filter. The check also narrows the language from a plain string to Language.
  if (!message || !isLanguage(message.language)) return []
  return [
    {
      id: Number(message.id),
      slug: message.slug.trim(),
      language: message.language,
      category: message.category === 'user' ? 'user' : 'official',
      description: message.description,
      authorLabel: message.authorLabel,
      authorIsAnonymous: message.authorIsAnonymous,
      downloadCount: Number(message.downloadCount),
      currentVersion: message.currentVersion,
      targetAgents: SKILL_AGENTS.filter((agent) => message.targetAgents.includes(agent)),
      canAutoTrigger: message.canAutoTrigger,
      canCommand: message.canCommand,
      publishedAt: Number(message.publishedAt),
      isStyle: message.isStyle,
    },
  ]
}

/**
 * For answers that must hold exactly one listing. A missing message fails with the same error as
 * an unknown language.
 */
function requireListing(message: MarketplaceSkillMessage | undefined): MarketplaceSkill {
  const [listing] = toListing(message)
  if (!listing) throw new AppIpcError('VALIDATION_FAILED', 'Unsupported marketplace skill language')
  return listing
}

/**
 * requireListing comes first and throws if there is no detail, so the fallbacks below never
 * produce an empty skill. A reference without a name or a body is dropped, but one without a
 * description stays.
 */
const toDetail = (message: MarketplaceSkillDetailMessage | undefined): MarketplaceSkillDetail => ({
  ...requireListing(message?.skill),
  bodyMarkdown: message?.bodyMarkdown ?? '',
  references: (message?.references ?? [])
    .map(({ name, description, bodyMarkdown }) => ({ name, description, bodyMarkdown }))
    .filter(({ name, bodyMarkdown }) => name && bodyMarkdown),
})

/** A page that is no longer there gives way to the last one. */
export async function listMarketplaceSkills(wanted: MarketplaceSearch = {}): Promise<MarketplacePage> {
  const { category = '', language = '', search = '', sort = 'downloads', page = 1, size = 20 } = wanted
  const { skills, total } = await ask((marketplace, options) =>
    marketplace.listMarketplaceSkills({ category, language, search, sort, page, size }, options),
  )
  // 45 skills at 20 a page make 3 pages. With none at all it is still 1, so that page 1 is never
  // asked for again.
  const lastPage = Math.max(1, Math.ceil(total / size))
  // The page must come after the spread to override the one wanted. If the list shrinks again
  // between the two calls, this repeats with a lower page and ends at 1 at the latest.
  if (page > lastPage) return listMarketplaceSkills({ ...wanted, page: lastPage })
  // The total is the backend's count and includes listings that toListing drops, so a page can
  // hold fewer skills than its size suggests.
  return { skills: skills.flatMap(toListing), total, page, size }
}

/**
 * For looking only; an installation needs fetchMarketplaceSkill. BigInt throws on a fraction, so
 * the id must be a whole number.
 */
export const getMarketplaceSkill = async (id: number): Promise<MarketplaceSkillDetail> =>
  toDetail(
    (await ask((marketplace, options) => marketplace.getMarketplaceSkill({ id: BigInt(id) }, options)))
      .detail,
  )

/** Counts as a download. */
export const fetchMarketplaceSkill = async (id: number): Promise<MarketplaceSkillDetail> =>
  toDetail(
    (await ask((marketplace, options) => marketplace.installMarketplaceSkill({ id: BigInt(id) }, options)))
      .detail,
  )

/**
 * Names each field that leaves this computer, so that a field added to SkillDetail isn't shared
 * until it is listed here. The category itself stays behind, and only whether it is 'style' goes
 * out.
 */
const sharedTexts = (skill: SkillDetail) => ({
  description: skill.description,
  bodyMarkdown: skill.bodyMarkdown,
  targetAgents: skill.targetAgents,
  canAutoTrigger: skill.canAutoTrigger,
  canCommand: skill.canCommand,
  isStyle: skill.category === 'style',
  references: skill.references.map(({ name, description, bodyMarkdown }) => ({
    name,
    description,
    bodyMarkdown,
  })),
})

/**
 * The skill's name becomes the slug. The key goes along so that a repeated request can be matched
 * to the first one: a caller who retries must send the same key.
 */
export async function shareSkill(
  skill: SkillDetail,
  how: { language: Language; anonymous: boolean; idempotencyKey: string },
): Promise<MarketplaceSkill> {
  const request = { ...sharedTexts(skill), ...how, slug: skill.name }
  return requireListing((await ask((marketplace, options) => marketplace.shareSkill(request, options))).skill)
}

/**
 * Sends the texts only. Slug, language and anonymity are not in the request, so a skill renamed
 * here doesn't rename its listing.
 */
export async function updateSharedSkill(id: number, skill: SkillDetail): Promise<MarketplaceSkill> {
  const request = { ...sharedTexts(skill), id: BigInt(id) }
  return requireListing(
    (await ask((marketplace, options) => marketplace.updateSharedSkill(request, options))).skill,
  )
}

export async function unshareSkill(id: number): Promise<void> {
  await ask((marketplace, options) => marketplace.unshareSkill({ id: BigInt(id) }, options))
}

export async function listMySharedSkills(): Promise<SharedSkill[]> {
  const { skills } = await ask((marketplace, options) => marketplace.listMySharedSkills({}, options))
  // A share in a language that this version doesn't know drops out together with its review. A
  // status other than 'approved' or 'rejected' counts as 'pending'.
  return skills.flatMap(({ skill, latestReviewStatus: status, rejectReason, hasPendingUpdate }) =>
    toListing(skill).map((listing) => ({
      skill: listing,
      latestReviewStatus: status === 'approved' || status === 'rejected' ? status : 'pending',
      rejectReason,
      hasPendingUpdate,
    })),
  )
}

export async function checkSkillUpdates(
  installed: readonly { id: number; installedVersion: number }[],
): Promise<SkillUpdateStatus[]> {
  // The bigint id must follow the spread, or the number would overwrite it.
  const request = { installed: installed.map((skill) => ({ ...skill, id: BigInt(skill.id) })) }
  const { statuses } = await ask((marketplace, options) => marketplace.checkSkillUpdates(request, options))
  return statuses.map(({ id, currentVersion, hasUpdate, removed, takedownReason }) => {
    // Whatever else is said keeps the author's copy.
    const reason = takedownReason === SkillTakedownReason.TAKEN_DOWN ? 'taken_down' : 'unshared'
    // The reason decides what applyMarketplaceTakedowns does: 'unshared' makes the skill the
    // author's own, 'taken_down' puts it in quarantine, and null lifts a quarantine. A reason
    // given for a listing that isn't removed therefore has to be ignored.
    return { id: Number(id), currentVersion, hasUpdate, removed, takedownReason: removed ? reason : null }
  })
}
