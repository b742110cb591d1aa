/*
 * Follows deletions, and the sync state around them, across two signed-in computers and one cloud.
 * The programs are started once and the tests build on each other: the novel that survives the
 * first is used by the second and expected on the shelf in the third, which also needs the
 * settings page that the second left open. Most steps go through the page or the api. Conditions
 * that are hard to bring about that way are set on `pair.cloud`, or written straight into the
 * desk's database in the last test.
 */
import Database from 'better-sqlite3'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import type { Program } from '../program.ts'
import { TwoComputers } from './two-computers.ts'

const pair = new TwoComputers()
let atDesk: Program
let inTrain: Program

beforeAll(async () => {
  ;[atDesk, inTrain] = await pair.startInSync()
})
afterAll(() => pair.dispose())

/**
 * Sorted, so that the comparison doesn't depend on the order in which a program lists its novels.
 */
const shelf = (program: Program) =>
  program.ask(async (api) => (await api.listProjects()).map(({ title }) => title).toSorted())
/** What stands on the shelves once both have synced. */
async function shelves(): Promise<string[][]> {
  // The desk is asked first and the train after it, so something the train sends may reach the
  // desk only in a later round. That is why callers poll this.
  for (const program of [atDesk, inTrain]) await program.ask((api) => api.retrySyncNow())
  return [await shelf(atDesk), await shelf(inTrain)]
}
/**
 * Each try makes both programs sync, hence a full second between tries.
 */
const SOON = { interval: 1000 }
const openTrash = ({ page }: Program) => page.getByRole('link', { name: 'Trash' }).click()

test('a novel that is deleted for good is gone everywhere, although the program is killed meanwhile', async () => {
  await atDesk.ask(async (api) => {
    for (const title of ['Tides', 'Ebb']) {
      const { id } = await api.createProject({ title, language: 'en-US' })
      await api.createChapter({ projectId: id, title: 'One' })
    }
  })
  const both = ['Ebb', 'Tides']
  await expect.poll(shelves, SOON).toEqual([both, both])

  // The cloud does its work, and nobody hears of it.
  pair.cloud.losesAnswer = (method) => method === 'StartContentDeletion'
  await atDesk.ask(async (api) => {
    const tides = (await api.listProjects()).find(({ title }) => title === 'Tides')!
    await api.deleteProject({ id: tides.id })
  })
  await openTrash(atDesk)
  const { page } = atDesk
  const row = page.getByRole('listitem').filter({ hasText: 'Tides' }).last()
  expect(await row.innerText()).toMatch(/\n30\n/)
  await row.hover()
  await row.getByRole('button', { name: 'Delete forever' }).click()
  const question = page.getByRole('alertdialog')
  await question.getByText('the same happens on your other computers').waitFor()
  await question.getByRole('button', { name: 'Delete forever' }).click()
  // The kill has to wait until the request has reached the cloud. Earlier, the test would only
  // show that an unsent deletion is sent later.
  await expect.poll(() => pair.cloud.calls.get('StartContentDeletion') ?? 0, SOON).toBeGreaterThan(0)
  await atDesk.kill()
  // Answers get through again before the restart, so the new program can learn how its deletion
  // ended.
  pair.cloud.losesAnswer = () => false

  // The same `Computer` is started again with the addresses of the same cloud. The variable must
  // be replaced, since the old `Program` is dead and the helpers take whatever stands here.
  atDesk = await pair.desk.start(pair.env)
  await expect.poll(shelves, SOON).toEqual([['Ebb'], ['Ebb']])
  // An empty list shows that the novel didn't merely move to the trash of the other computer.
  expect(await inTrain.ask((api) => api.listDeletedProjects())).toEqual([])
})

test('settings say how sync stands and how much room there is, and a full cloud is told there', async () => {
  const { page } = inTrain
  await inTrain.ask((api) => api.retrySyncNow())
  await page.evaluate("location.hash = '#/settings?tab=account'")
  await page.reload() // it may have begun before sync was chosen
  await page.getByText('Everything is synced.').first().waitFor()
  await page.getByRole('progressbar', { name: 'Cloud storage' }).waitFor()
  expect(await accessibilityFaultsOf(page, 'main')).toEqual([])

  // With a limit of one byte, the chapter made below is certain not to fit.
  pair.cloud.storageLimitBytes = 1
  await inTrain.ask(async (api) => {
    const [novel] = await api.listProjects()
    await api.createChapter({ projectId: novel!.id, title: 'Two' })
    await api.retrySyncNow()
  })
  await page.getByRole('main').getByText('Cloud storage is full.').waitFor()
  // 1024 ** 3 is 1,073,741,824 bytes, or 1 GiB, which is ample for these few chapters. Room alone
  // isn't enough for the test; the Retry button has to bring sync back.
  pair.cloud.storageLimitBytes = 1024 ** 3
  await page.getByRole('main').getByRole('button', { name: 'Retry' }).click()
  await page.getByText('Everything is synced.').first().waitFor()
})

test('whoever has sync switched off can bring everything back from the cloud', async () => {
  const { page } = inTrain
  // The switch is on the account tab, where the test before this one left the page.
  await page.getByRole('switch', { name: 'Cloud sync' }).click()
  await atDesk.ask((api) => api.createProject({ title: 'Flood', language: 'en-US' }))
  await atDesk.ask((api) => api.retrySyncNow())
  // The desk's new novel may not be in the cloud at the first press, so the button is pressed
  // again on each try until the shelf is complete.
  await expect
    .poll(async () => {
      await page.getByRole('button', { name: 'Bring back' }).click()
      await page.getByText('Every novel in your account is on this computer.').waitFor()
      return shelf(inTrain)
    }, SOON)
    .toEqual(['Ebb', 'Flood'])
})

test('the trash can be read by everybody, with all that it may hold, in Vietnamese', async () => {
  // Leaves one deleted novel and one deleted chapter for the trash, and a living chapter that the
  // conflict below can refer to.
  const { projectId, chapterId } = await atDesk.ask(async (api) => {
    await api.deleteProject({ id: (await api.createProject({ title: 'Old', language: 'en-US' })).id })
    const { id: projectId } = await api.createProject({ title: 'Letters', language: 'en-US' })
    await api.deleteChapter({ id: (await api.createChapter({ projectId, title: 'Two' })).id })
    return { projectId, chapterId: (await api.createChapter({ projectId, title: 'The lamp' })).id }
  })
  // Nobody waits a minute for a deletion that does not go through.
  const database = new Database(pair.desk.databasePath, { timeout: 10_000 })
  // `->>` takes the bare value out of the stored JSON, and `pluck` returns that value instead of a
  // row object. The recovery entry and the owed deletion are filed under this owner.
  const owner = database
    .prepare("SELECT value_json ->> '$' FROM user_settings WHERE key = 'sync.vaultOwner'")
    .pluck()
    .get()
  // As long as the cloud has yet to hear of the chapter, no other computer can have changed it.
  const owed = database.prepare('SELECT 1 FROM sync_operations WHERE entity_id = ?')
  // `get` gives undefined once no row for the chapter is left, which means that nothing about it
  // is waiting to be sent.
  await expect.poll(() => owed.get(chapterId), SOON).toBeUndefined()
  const row = (title: string) => JSON.stringify({ id: chapterId, title, version: 1, deleted_at: null })
  // Both sides have the same chapter id and version but different titles, as if each computer had
  // changed it from the same state.
  database
    .prepare(
      `INSERT INTO sync_conflicts (
         id, entity_table, entity_id, conflict_type, local_payload_json, remote_payload_json, created_at
       ) VALUES ('c', 'chapters', ?, 'content-hash', ?, ?, 1)`,
    )
    .run(chapterId, row('The lamp'), row('Never again'))
  database
    .prepare(
      `INSERT INTO sync_recovery_entries (
         id, owner_user_id, entity_type, source_id, reason, payload_json, snapshot_hash, created_at
       ) VALUES ('r', ?, 'user_memories', 'm', 'recover-edited', '{"content":"Anna fears water."}', 'h', 1)`,
    )
    .run(owner)
  // The next attempt lies 200,000 ms, a little over three minutes, ahead. The entry is thus not
  // due while the page is being looked at.
  database
    .prepare(
      `INSERT INTO cloud_deletion_outbox (
         id, owner_user_id, kind, dedupe_key, display_title, created_at, next_attempt_at, last_error_code
       ) VALUES ('d', ?, 'chapter', 'gone', 'The tide', 1, ?, 'unknown')`,
    )
    .run(owner, Date.now() + 200_000)
  // The expiry is 86,400,000 ms, one day, ahead, so the volume still counts as recoverable.
  database
    .prepare(
      `INSERT INTO volume_recovery_packages (
         id, source_volume_id, project_id, title, volume_json, chapter_ids_json, captured_at, expires_at
       ) VALUES ('v', 'v', ?, 'Low water', '{}', '[]', 1, ?)`,
    )
    .run(projectId, Date.now() + 86_400_000)
  database.close()

  const { page } = atDesk
  await page.evaluate("location.hash = '#/settings'")
  await page.getByRole('combobox', { name: 'Interface language' }).click()
  await page.getByRole('option', { name: 'Tiếng Việt' }).click()
  // From here on the page is in Vietnamese, so its parts have to be found by their Vietnamese
  // names. This one is the trash.
  await page.getByRole('link', { name: 'Thùng rác' }).click()
  // "Still to be deleted in the cloud", the group for the outbox row.
  await page.getByRole('heading', { name: 'Còn phải xóa trên đám mây' }).waitFor()
  // Novels, chapters, volumes, edited differently on two computers, and replaced during sync: one
  // heading for each of the other kinds of entry prepared above.
  for (const name of ['Tác phẩm', 'Chương', 'Quyển', 'Sửa khác nhau trên hai máy', 'Bị thay khi đồng bộ'])
    await page.getByRole('heading', { name, exact: true }).waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
})
