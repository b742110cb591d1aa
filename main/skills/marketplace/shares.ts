/*
 * Shares the author's own skills through the marketplace client and keeps, in the local skill row,
 * a link to the listing: its id, version and status. Sharing, updating and withdrawing call the
 * marketplace first and write the link in a transaction afterwards, so a failed call leaves the
 * row as it was. Listing the shares compares the marketplace's answer with the stored links and
 * corrects the statuses that differ. A withdrawn skill keeps its link with the status 'removed',
 * which is what lets it be shared again.
 */
import type { SharedSkill, SkillDetail, SkillRequests, SkillSummary } from '../../../shared/skills/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type DatabaseAccessor, noteChange, statement } from '../../runtime/index.ts'
import { refuse } from '../store/checks.ts'
import { getAgentSkillById, listAgentSkills } from '../store/read-skills.ts'
import { listMySharedSkills, shareSkill, unshareSkill, updateSharedSkill } from './client.ts'

// What the author shares. Which of their skills belongs to which listing stays on this computer.

type ShareStatus = NonNullable<SkillSummary['shareStatus']>

/**
 * Turns a review status into the one stored locally, so 'approved' is kept as 'published'.
 * 'removed' has no entry because no review gives it: it comes from withdrawing, or from a listing
 * that is absent from the author's shares.
 */
const STATUSES = { approved: 'published', rejected: 'rejected', pending: 'pending' } as const

interface ShareLink {
  listingId: number
  version: number
  status: ShareStatus
}

function linkSharedSkill(
  connection: Connection,
  id: string,
  { listingId, version, status }: ShareLink,
): void {
  // The three columns change together, so version and status belong to the listing beside them.
  // The condition on source keeps a link off built-in skills; if no row matches, nothing is
  // updated.
  statement(
    connection,
    `UPDATE agent_skills SET shared_marketplace_id = ?, shared_version = ?, share_status = ?
     WHERE id = ? AND source = 'user'`,
  ).run(listingId, version, status, id)
  noteChange(connection, null, 'skills')
}

const findShared = (connection: Connection, listingId: number): SkillSummary | undefined =>
  listAgentSkills(connection).find(({ sharedMarketplaceId }) => sharedMarketplaceId === listingId)

/**
 * Runs before a share and before an update, so a marked text is refused before anything is sent.
 */
function assertShareableSkill({ containsUserProse }: SkillDetail): void {
  if (containsUserProse)
    throw refuse(
      'CONFLICT',
      '这条技能的正文里可能含有你从别处复制的范本原文，默认不可分享到技能市场。若你确认正文中没有他人的文字，可在分享对话框里解除该标记后重试。',
      'foreign_text',
    )
}

export async function shareOwnSkill(
  getDatabase: DatabaseAccessor,
  { id, locale, ...how }: SkillRequests['marketplaceShare']['input'],
): Promise<SharedSkill> {
  const skill = getDatabase().read((connection) => getAgentSkillById(connection, id, locale))
  if (!skill) throw new AppIpcError('NOT_FOUND', 'Skill not found.')
  if (skill.source !== 'user') throw new AppIpcError('CONFLICT', 'Only your own skills can be shared.')
  const { sharedMarketplaceId: earlierId = '', shareStatus } = skill
  // A skill whose listing 42 was withdrawn passes here, and its idempotency key then ends in
  // ':42'.
  if (earlierId && shareStatus !== 'removed')
    throw new AppIpcError('CONFLICT', 'This local skill is already shared.')
  assertShareableSkill(skill)
  // The same until a share has come back, from another computer, too; another one after it was withdrawn.
  const listing = await shareSkill(skill, { ...how, idempotencyKey: `${id}:${earlierId}` })
  // The review status is read from the author's list of shares. If the new listing isn't in it,
  // the error leaves the link unwritten, so a retry sends the same idempotency key.
  const shared = (await listMySharedSkills()).find((item) => item.skill.id === listing.id)
  if (!shared) throw new AppIpcError('UNKNOWN', 'Shared skill was not found after submission.')
  const status = STATUSES[shared.latestReviewStatus]
  await getDatabase().writeTransaction((connection) =>
    linkSharedSkill(connection, id, { listingId: listing.id, version: listing.currentVersion, status }),
  )
  return shared
}

export async function updateOwnShare(
  getDatabase: DatabaseAccessor,
  { sharedMarketplaceId: listingId, locale }: SkillRequests['marketplaceUpdateShare']['input'],
): Promise<SharedSkill> {
  // Finding the link gives only a summary; the second lookup loads the detail that is checked and
  // sent.
  const skill = getDatabase().read((connection) => {
    const shared = findShared(connection, listingId)
    return shared && getAgentSkillById(connection, shared.id, locale)
  })
  if (!skill) throw new AppIpcError('NOT_FOUND', 'This shared skill no longer exists locally.')
  assertShareableSkill(skill)
  const listing = await updateSharedSkill(listingId, skill)
  // An update counts as pending without asking the marketplace again; listOwnShares later replaces
  // that with the outcome of the review.
  const link = { listingId, version: listing.currentVersion, status: 'pending' } as const
  await getDatabase().writeTransaction((connection) => linkSharedSkill(connection, skill.id, link))
  return { skill: listing, latestReviewStatus: 'pending', rejectReason: '', hasPendingUpdate: true }
}

export async function withdrawOwnShare(getDatabase: DatabaseAccessor, listingId: number): Promise<void> {
  await unshareSkill(listingId)
  await getDatabase().writeTransaction((connection) => {
    // Looked up after the withdrawal, so a skill deleted locally doesn't stop its listing from
    // being withdrawn; there is just no link left to mark.
    const skill = findShared(connection, listingId)
    const version = skill?.sharedVersion ?? 0
    if (skill) linkSharedSkill(connection, skill.id, { listingId, version, status: 'removed' })
  })
}

/** Also keeps how their reviews have ended, and that one was withdrawn on another computer. */
export async function listOwnShares(getDatabase: DatabaseAccessor): Promise<SharedSkill[]> {
  // Before the question: what is shared while it is on its way stands in no answer.
  const before = getDatabase().read((connection) => listAgentSkills(connection))
  const shares = await listMySharedSkills()
  // Collects only the links whose status has moved. Stored 'pending' with a review now 'approved'
  // gives 'published'; a listing missing from the answer gives 'removed', and one already marked
  // so gives no change.
  const changes = before.flatMap(({ id, sharedMarketplaceId: listingId, shareStatus }) => {
    if (listingId === undefined) return []
    const share = shares.find(({ skill }) => skill.id === listingId)
    const status: ShareStatus = share ? STATUSES[share.latestReviewStatus] : 'removed'
    return status === shareStatus ? [] : [{ id, listingId, status }]
  })
  // Without this, opening the list would start a write transaction each time, even with nothing to
  // correct.
  if (changes.length === 0) return shares
  await getDatabase().writeTransaction((connection) => {
    for (const { id, listingId, status } of changes) {
      // The link may have changed while the request was out, so it is read again, and the status
      // is written only if the listing still belongs to the same skill. The version comes from
      // this fresh row too.
      const skill = findShared(connection, listingId)
      const version = skill?.sharedVersion ?? 0
      if (skill?.id === id) linkSharedSkill(connection, id, { listingId, version, status })
    }
  })
  return shares
}
