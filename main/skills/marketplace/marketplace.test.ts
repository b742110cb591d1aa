/*
 * Runs the marketplace handlers against a test backend, with two people who each have their own
 * account and in-memory database. Mei shares and Lin installs; be switches between them by
 * changing the sign-in, the database and the transport together. Requests go through askAsPage, so
 * schemas, handlers, client and storage are all exercised. What is pushed to the windows collects
 * in told, which is emptied before each test, as are both databases. The backend is shared by all
 * tests, so listings from earlier ones are still there.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { setPushTargets } from '../../ipc/index.ts'
import { createProject } from '../../novel/index.ts'
import { accountRuntime, LocalDatabase } from '../../runtime/index.ts'
import {
  activateSkillForProject,
  createAgentSkill,
  getAgentSkillById,
  listAgentSkills,
  listSkillBindings,
  resolveTurnSkills,
  updateAgentSkill,
} from '../index.ts'
import { registerMarketplaceHandlers } from './handlers.ts'
import { startMarketplaceUpdateChecker } from './update-checker.ts'

/** Whoever is signed in here, with their own backend account and database. */
const here = vi.hoisted(() => ({ transport: undefined as unknown }))
// vitest lifts this above the imports, so the factory can only use what vi.hoisted has made. The
// rest of the shell stays real.
vi.mock('../../shell/index.ts', async (original) => ({
  ...(await original<object>()),
  authService: () => ({
    // The transport is read on each call, so that a switch made by be takes effect at once.
    resolveTransports: () => ({ main: here.transport }),
    callProtected: (call: () => Promise<unknown>) => call(),
  }),
}))

/**
 * Complete enough to pass the checks before an installation: it has a description, a body, an
 * agent and a usable reference. Tests override single fields.
 */
const STYLE = {
  name: 'salt',
  description: 'Dry and short.',
  bodyMarkdown: 'No adjectives.',
  targetAgents: ['writing' as const],
  category: 'style',
  references: [{ name: 'examples', description: 'To compare.', bodyMarkdown: 'The boat sank.' }],
}

let cloud: TestCloud
let mei: LocalDatabase
let lin: LocalDatabase
let database: LocalDatabase
/** What every window has heard of withdrawn skills. */
const told: unknown[] = []

beforeAll(async () => {
  cloud = await TestCloud.start()
  accountRuntime.select('somebody')
  // Registered once for both people: the function reads the variable when a request comes, and be
  // decides whose database that is.
  registerMarketplaceHandlers(() => database)
  setPushTargets(() => [
    {
      push(channel, payload) {
        // Other pushes, such as news of changed skills, would only blur the exact comparisons with
        // told.
        if (channel === 'marketplaceTakedownApplied') told.push(payload)
      },
    },
  ])
})
afterAll(() => cloud.stop())
// Fresh databases keep the skills of one test from taking names or room in the next.
beforeEach(() => {
  mei = new LocalDatabase(':memory:')
  lin = new LocalDatabase(':memory:')
  told.length = 0
})

/**
 * All three have to change together. With one left out, a request would pair one person's database
 * with the other's account.
 */
async function be(name: 'Mei' | 'Lin'): Promise<void> {
  await cloud.signIn(name)
  database = name === 'Mei' ? mei : lin
  here.transport = cloud.connect()
}

/**
 * Leaves Mei signed in, so a test that goes on as Lin must call be first. The id is that of Mei's
 * own skill, the listingId that of the shared one.
 */
async function meiShares(draft: object = {}) {
  await be('Mei')
  const { id } = await mei.writeTransaction((db) => createAgentSkill(db, { ...STYLE, ...draft }))
  const { skill } = await askAsPage('marketplaceShare', { id, language: 'en-US', anonymous: false })
  return { id, listingId: skill.id }
}

/**
 * Found by name and not by id, because a skill gets another id when it is detached from its
 * listing. It serves only tests that keep the name 'salt'.
 */
const installed = () => lin.read((db) => listAgentSkills(db)).find(({ name }) => name === STYLE.name)!

test('a novel keeps the style of somebody who has withdrawn it, and its author hears of it', async () => {
  const { id, listingId } = await meiShares()
  await be('Lin')
  // One match at 20 a page makes a single page, so asking for page 3 has to end up with page 1.
  // The search ignores case.
  const { skills } = await askAsPage('marketplaceList', { search: 'SALT', page: 3 })
  expect(skills).toMatchObject([{ id: listingId, slug: 'salt', authorLabel: 'Mei', category: 'user' }])
  const added = await askAsPage('marketplaceDownload', { id: listingId })
  expect(added).toMatchObject({
    budgetDeferred: false,
    installed: { source: 'marketplace', enabled: true, references: [{ name: 'examples' }] },
  })
  const projectId = await lin.writeTransaction((db) => {
    const project = createProject(db, { title: 'Tides' })
    activateSkillForProject(db, { projectId: project.id, skillId: added.installed.id })
    return project.id
  })

  await be('Mei')
  // From here on the backend reports the listing as 'unshared', which Lin's next check turns into
  // a skill of her own.
  await askAsPage('marketplaceUnshare', { sharedMarketplaceId: listingId })
  expect(mei.read((db) => getAgentSkillById(db, id))!.shareStatus).toBe('removed')

  await be('Lin')
  await askAsPage('marketplaceCheckUpdates')
  // Read after the check, since the label carries the new id and not the one that was installed.
  const label = { id: installed().id, name: 'salt', displayName: null }
  expect(told).toEqual([{ quarantined: [], detached: [label], released: [] }])
  expect(installed()).toMatchObject({ source: 'user', enabled: true })
  const { styles } = lin.read((db) =>
    resolveTurnSkills(db, { agent: 'writing', language: 'zh-CN', projectId }),
  )
  // The novel was bound to the marketplace listing. That the style still reaches the turn shows
  // that the binding was moved to the new skill.
  expect(styles).toEqual([{ name: 'salt', body: 'No adjectives.' }])
  // Nothing is left to ask about.
  expect(await askAsPage('marketplaceCheckUpdates')).toEqual([])
})

test('what the marketplace takes down rests until it is back, and each is told once', async () => {
  const { listingId } = await meiShares()
  await be('Lin')
  await askAsPage('marketplaceDownload', { id: listingId })
  const judge = (isTakenDown: boolean) => cloud.backend.listings.judge(listingId, { isTakenDown })
  // The second check has nothing new to apply. splice hands over what was told and empties the
  // list, so a single entry proves that the second check stayed silent.
  const checkTwice = async () => {
    await askAsPage('marketplaceCheckUpdates')
    await askAsPage('marketplaceCheckUpdates')
    return told.splice(0)
  }
  judge(true)
  expect(await checkTwice()).toMatchObject([{ quarantined: [{ name: 'salt' }] }])
  expect(installed()).toMatchObject({ quarantined: true, source: 'marketplace' })
  // Back in the marketplace, the listing has no reason for a takedown any more, and that lifts the
  // quarantine.
  judge(false)
  expect(await checkTwice()).toMatchObject([{ released: [{ name: 'salt' }] }])
  expect(installed().quarantined).toBe(false)
})

test('a style that was taken down has given way to another one when it comes back', async () => {
  const { listingId } = await meiShares()
  await be('Lin')
  const { installed: salt } = await askAsPage('marketplaceDownload', { id: listingId })
  const project = await lin.writeTransaction((db) => createProject(db, { title: 'Tides' }))
  // Takes a skill on for the novel, in place of the given bindings if there are any.
  const takeOn = (skillId: string, replaceBindingIds: string[] = []) =>
    lin.writeTransaction((db) =>
      activateSkillForProject(db, { projectId: project.id, skillId, replaceBindingIds }),
    )
  const first = await takeOn(salt.id)
  cloud.backend.listings.judge(listingId, { isTakenDown: true })
  await askAsPage('marketplaceCheckUpdates')
  const sand = await lin.writeTransaction((db) => createAgentSkill(db, { ...STYLE, name: 'sand' }))
  // Sand takes the place of the binding that salt had while salt was resting.
  expect(await takeOn(sand.id, [first.ok ? first.bindingId : ''])).toMatchObject({ ok: true })
  cloud.backend.listings.judge(listingId, { isTakenDown: false })
  await askAsPage('marketplaceCheckUpdates')
  expect(installed().quarantined).toBe(false)
  // Matching an array also compares its length: sand is the only binding, so the release of salt
  // didn't bring its old one back.
  expect(lin.read((db) => listSkillBindings(db, project.id))).toMatchObject([{ resolvedSkillId: sand.id }])
})

test('what was taken down stays so when its author withdraws it', async () => {
  const { listingId } = await meiShares()
  await be('Lin')
  await askAsPage('marketplaceDownload', { id: listingId })
  const { listings } = cloud.backend
  // Mei withdraws the listing and Lin checks afterwards, which leaves Lin signed in for what
  // follows.
  const withdraw = async () => {
    await be('Mei')
    await askAsPage('marketplaceUnshare', { sharedMarketplaceId: listingId })
    await be('Lin')
    await askAsPage('marketplaceCheckUpdates')
  }
  listings.judge(listingId, { isTakenDown: true })
  // Both happen before Lin's first check, and the takedown outweighs the withdrawal: her copy is
  // quarantined rather than detached.
  await withdraw()
  expect(installed()).toMatchObject({ quarantined: true, source: 'marketplace' })
  // A backend may forget it all the same.
  listings.judge(listingId, { isTakenDown: false })
  // Now the backend reports a plain withdrawal. The local quarantine alone has to keep the skill
  // from becoming Lin's own.
  await withdraw()
  expect(listings.find(listingId)).toBeUndefined()
  expect(installed()).toMatchObject({ quarantined: true, source: 'marketplace' })
})

test('a share whose answer was lost is no second listing, and its review is known in the end', async () => {
  await be('Mei')
  const { id } = await mei.writeTransaction((db) => createAgentSkill(db, { ...STYLE, name: 'lost' }))
  const share = () => askAsPage('marketplaceShare', { id, language: 'ja-JP', anonymous: true })
  const { skill } = await share()
  // As if nothing had come back.
  await mei.writeTransaction((db) =>
    db.exec('UPDATE agent_skills SET shared_marketplace_id = NULL, share_status = NULL'),
  )
  // The local row no longer knows of the share, so the request goes out again and must bring back
  // the same listing, not a second one.
  expect((await share()).skill).toEqual(skill)
  expect(skill).toMatchObject({ authorLabel: '', authorIsAnonymous: true, currentVersion: 1 })
  // This time the answer was kept, so the row itself is enough to refuse another share.
  await expect(share()).rejects.toThrow('already shared')

  await mei.writeTransaction((db) => updateAgentSkill(db, { id, bodyMarkdown: 'No adverbs.' }))
  const updated = await askAsPage('marketplaceUpdateShare', { sharedMarketplaceId: skill.id })
  // A changed text raises the version from 1 to 2 and waits for review again.
  expect(updated).toMatchObject({ skill: { currentVersion: 2 }, latestReviewStatus: 'pending' })
  const status = () => mei.read((db) => getAgentSkillById(db, id))!.shareStatus
  expect(status()).toBe('pending')
  cloud.backend.listings.judge(skill.id, { review: 'rejected', rejectReason: 'Too short.' })
  // Asking for the list also writes the verdict into Mei's own row, which the status below relies
  // on.
  expect(await askAsPage('marketplaceMySkills')).toContainEqual(
    expect.objectContaining({ latestReviewStatus: 'rejected', rejectReason: 'Too short.' }),
  )
  expect(status()).toBe('rejected')

  await askAsPage('marketplaceUnshare', { sharedMarketplaceId: skill.id })
  // Once withdrawn, a listing isn't revived: the same skill and the same choices now make a new
  // one.
  expect((await share()).skill.id).not.toBe(skill.id)
})

test('an update is installed with a full list, too, and leaves a skill off that was off', async () => {
  const { id, listingId } = await meiShares({ name: 'full' })
  await be('Lin')
  const { installed: added } = await askAsPage('marketplaceDownload', { id: listingId })
  await lin.writeTransaction((db) => {
    updateAgentSkill(db, { id: added.id, enabled: false })
    // Fills the list up to 120 skills. The count grows with each pass, so every name is different,
    // and all are off so that they don't compete for the budget.
    while (listAgentSkills(db).length < 120)
      createAgentSkill(db, { ...STYLE, name: `s${listAgentSkills(db).length}-`, enabled: false })
  })
  await be('Mei')
  await mei.writeTransaction((db) => updateAgentSkill(db, { id, bodyMarkdown: 'No adverbs.' }))
  await askAsPage('marketplaceUpdateShare', { sharedMarketplaceId: listingId })
  const other = await meiShares({ name: 'other' })

  await be('Lin')
  expect(await askAsPage('marketplaceCheckUpdates')).toMatchObject([{ id: listingId, hasUpdate: true }])
  // The capacity is checked only for a listing that isn't installed yet, so the update goes
  // through. The skill keeps its id and stays off because its earlier row was off.
  expect((await askAsPage('marketplaceDownload', { id: listingId })).installed).toMatchObject({
    id: added.id,
    bodyMarkdown: 'No adverbs.',
    enabled: false,
  })
  // This listing is new to Lin, so the full list does stop it.
  await expect(askAsPage('marketplaceDownload', { id: other.listingId })).rejects.toThrow('catalogue_full')
})

test('what may be somebody else’s is not shared, and what fits nowhere is not added', async () => {
  await expect(meiShares({ name: 'pasted', containsUserProse: true })).rejects.toThrow('foreign_text')
  const { listingId } = await meiShares({ name: 'broken' })
  const texts = cloud.backend.listings.find(listingId)!
  // Written straight into the backend, since the client would not send such an agent. It isn't in
  // SKILL_AGENTS, so toListing leaves no agents at all and the check before the installation
  // refuses the skill.
  cloud.backend.listings.update(cloud.userId, listingId, { ...texts, targetAgents: ['painting'] })
  await be('Lin')
  await expect(askAsPage('marketplaceDownload', { id: listingId })).rejects.toThrow('listing_unfit')
  // The refusal came after the preview and before the fetch, the only call that counts as a
  // download.
  expect(cloud.backend.listings.find(listingId)!.downloadCount).toBe(0)
})

test('checks come soon after the start, at intervals and with a sign-in, never two at a time', async () => {
  vi.useFakeTimers()
  let end = () => {}
  let signIn = () => {}
  // Each check stays open until end is called, which lets the test hold one while time passes.
  const check = vi.fn(() => new Promise<void>((resolve) => (end = resolve)))
  const stop = startMarketplaceUpdateChecker({
    check,
    onAuthenticated(listener) {
      signIn = listener
      // Giving up the subscription makes signIn do nothing, as it would for a listener that has
      // really been removed.
      return () => (signIn = () => {})
    },
  })
  await vi.advanceTimersByTimeAsync(60_000)
  signIn()
  await vi.advanceTimersByTimeAsync(24 * 3_600_000)
  // The first check began within the minute and is still open, so neither the sign-in nor a whole
  // day of intervals may start another.
  expect(check).toHaveBeenCalledTimes(1)
  end()
  // With the first one ended, six hours are enough for exactly one more.
  await vi.advanceTimersByTimeAsync(6 * 3_600_000)
  expect(check).toHaveBeenCalledTimes(2)
  stop()
  end()
  signIn()
  await vi.advanceTimersByTimeAsync(24 * 3_600_000)
  // After stop, neither the end of the open check nor a sign-in nor another day brings a third.
  expect(check).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
