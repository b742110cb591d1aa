/*
 * Drives the timeline of one project through the program's page: events are dragged, moved by key,
 * edited and shifted between eras, and the order is read back from the rows. A single program is
 * started once and the tests run from top to bottom on what the earlier ones left, so the order,
 * names and eras of one test are the starting point of the next. Setup, and changes meant to come
 * from outside the page, go through `program.ask`, which hands a function the program's api. The
 * locator helpers are functions because `program` has no value until `beforeAll` has run.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
  await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tideline', language: 'en-US' })
    const eras = await api.setStoryEras({ projectId, eras: [{ name: 'Packet' }, { name: 'Winter' }] })
    const names = ['Wren learns to read', 'The notice goes up', 'The light stays on', 'A bag turns up', '2']
    // The index is both the sort value and the choice of era: 0, 1 and 2 go to Packet, 3 and 4 to
    // Winter. The later tests count on this split of three and two.
    for (const [index, name] of names.entries()) {
      await api.createAsset({
        projectId,
        linkedProjectId: projectId,
        scope: 'project',
        type: 'event',
        name,
        importance: 3,
        // Hardly any room between them.
        typedDetail: { type: 'event', detail: { occurredAtSort: index, eraId: eras[index < 3 ? 0 : 1]!.id } },
      })
    }
  })
  // The project was made through the api and not by the page, so the page is loaded afresh before
  // anything is clicked.
  await program.page.reload()
  await openTimeline()
})
afterAll(() => computer.dispose())

const timeline = () => program.page.getByRole('region', { name: 'Timeline' })
/**
 * `hasText` matches any part of the text, so a name must not occur within another row. '2' works
 * because no other event has that digit in its name.
 */
const row = (name: string) => timeline().getByRole('listitem').filter({ hasText: name })
/**
 * Reads what is there at this instant, without waiting, and runs through the eras from top to
 * bottom. After an action it therefore belongs in `expect.poll`.
 */
const order = () => timeline().locator('li button.manuscript').allTextContents()

async function openTimeline(): Promise<void> {
  await program.page.getByRole('main').getByRole('button', { name: 'Tideline' }).first().click()
  await program.page.getByRole('button', { name: 'Assets', exact: true }).click()
  await program.page.getByRole('radio', { name: /^Event/ }).click()
  await row('The notice goes up').waitFor()
}

/** With the mouse, as an author would; the browser does the rest. */
async function drag(from: { x: number; y: number }, to: string): Promise<void> {
  const { mouse } = program.page
  // Measured before the button goes down, so the drop point comes from the layout as it was before
  // the drag.
  const target = (await row(to).boundingBox())!
  await mouse.move(from.x, from.y)
  await mouse.down()
  // A browser starts a drag only once the pointer has moved a little with the button held. These 8
  // pixels begin it before the long way to the target.
  await mouse.move(from.x, from.y + 8, { steps: 4 })
  await mouse.move(target.x + 300, target.y + target.height / 2, { steps: 8 })
  await mouse.up()
}

async function dragEvent(name: string, to: string): Promise<void> {
  const box = (await row(name).boundingBox())!
  await drag({ x: box.x + 300, y: box.y + 12 }, to)
}

test('events are put in order within their era, and stay so', async () => {
  // The dropped event takes the place of the row it lands on. Dragged upwards it ends before that
  // row, as here; dragged downwards it ends after it, as with 'A bag turns up' on '2' below.
  await dragEvent('The light stays on', 'The notice goes up')
  const first = ['Wren learns to read', 'The light stays on', 'The notice goes up']
  await expect.poll(order).toEqual([...first, 'A bag turns up', '2'])
  await dragEvent('A bag turns up', '2')
  const arranged = [...first, '2', 'A bag turns up']
  await expect.poll(order).toEqual(arranged)

  // Neither an event of another era nor a selected text has a place there.
  await dragEvent('A bag turns up', 'Wren learns to read')
  const search = program.page.getByRole('searchbox')
  await search.fill('2')
  // Waiting for the filter matters: the drag below measures the row of '2', which must already
  // stand where the shortened list puts it.
  await expect.poll(order).toEqual(['2'])
  await search.selectText()
  const field = (await search.boundingBox())!
  // The press has to land on the selected character, or the browser would start a new selection
  // instead of dragging the text.
  await drag({ x: field.x + 34, y: field.y + field.height / 2 }, '2')
  await search.fill('')
  await expect.poll(order).toEqual(arranged)

  await row('The notice goes up').getByRole('button', { name: /^Move/ }).press('ArrowUp')
  const final = ['Wren learns to read', 'The notice goes up', 'The light stays on', '2', 'A bag turns up']
  await expect.poll(order).toEqual(final)
  // After a reload the page has nothing left in memory, so the same order again shows that the
  // moves were stored.
  await program.page.reload()
  await program.page.getByRole('radio', { name: /^Event/ }).click()
  await expect.poll(order).toEqual(final)
})

test('events can be moved on while an earlier move is still being written', async () => {
  const before = await order()
  // The stopped main process can't answer a write, while the page goes on taking keys. So the
  // second and third moves are made before the first is confirmed.
  process.kill(program.mainPid, 'SIGSTOP')
  try {
    // A locator is looked up anew for each press, so the second one still finds the row after the
    // first has moved it.
    const handle = row('Wren learns to read').getByRole('button', { name: /^Move/ })
    await handle.press('ArrowDown')
    await handle.press('ArrowDown')
    await row('A bag turns up').getByRole('button', { name: /^Move/ }).press('ArrowUp')
  } finally {
    // In `finally`, because a failed key press would otherwise leave the process frozen for
    // `dispose` and the tests below.
    process.kill(program.mainPid, 'SIGCONT')
  }
  // Two steps down take the first event behind the next two, and one step up swaps the last pair:
  // 0 1 2 | 3 4 becomes 1 2 0 | 4 3.
  const moved = [before[1], before[2], before[0], before[4], before[3]]
  await expect.poll(order).toEqual(moved)
  const stored = () =>
    program.ask(async (api) => {
      const [novel] = await api.listProjects()
      const events = await api.listTimelineEvents({ projectId: novel!.id, orderBy: 'chronology' })
      return events.map(({ name }) => name)
    })
  // Each era is compared by itself, so it doesn't matter which era the stored list gives first. A
  // name that isn't in `moved` has index -1, falls into this group and fails it.
  await expect
    .poll(async () => (await stored()).filter((name) => moved.indexOf(name) < 3))
    .toEqual(moved.slice(0, 3))
  expect((await stored()).filter((name) => moved.indexOf(name) >= 3)).toEqual(moved.slice(3))
  expect(await order()).toEqual(moved)
})

test('an event stands in the timeline as its form was saved', async () => {
  // From here on the event has its new name, and a row with the old one can no longer be found.
  await row('Wren learns to read').getByRole('button', { name: /^Edit/ }).click()
  await program.page.getByRole('textbox', { name: 'Name', exact: true }).fill('Wren learns to write')
  await program.page.getByRole('button', { name: 'Save', exact: true }).click()
  await row('Wren learns to write').waitFor()
})

test('a drag ends also when its event changes the era meanwhile', async () => {
  const name = 'The notice goes up'
  const setEra = async (index: number) => {
    await program.ask(
      async (api, wanted) => {
        const [novel] = await api.listProjects()
        const projectId = novel!.id
        const eras = await api.listStoryEras({ projectId })
        const event = (await api.listAssets({ projectId })).find((asset) => asset.name === wanted.name)!
        const detail = { eraId: eras[wanted.index]!.id }
        await api.updateAsset({ id: event.id, typedDetail: { type: 'event', detail } })
      },
      { name, index },
    )
    // The api call went past the page, so a focus event prompts it to look again. The wait that
    // follows lets `setEra` return only when the button stands in the wanted era.
    await program.page.evaluate(() => window.dispatchEvent(new Event('focus')))
    await timeline()
      .getByRole('region', { name: index === 0 ? 'Packet' : 'Winter' })
      .getByRole('button', { name, exact: true })
      .waitFor()
  }
  const { mouse } = program.page
  const box = (await row(name).boundingBox())!
  await mouse.move(box.x + 300, box.y + 12)
  await mouse.down()
  await mouse.move(box.x + 300, box.y + 20, { steps: 4 })
  // Counts the eras that aren't fully opaque. One is faded as long as the drag lasts, so the count
  // tells from outside whether the drag is over.
  const faded = () =>
    timeline()
      .getByRole('region')
      .evaluateAll((eras) => eras.filter((era) => getComputedStyle(era).opacity !== '1').length)
  await expect.poll(faded).toBe(1)
  // The button is still held while the dragged row moves to the other era's region. The release
  // must end the drag all the same.
  await setEra(1)
  await mouse.up()
  await mouse.move(box.x + 320, box.y + 12, { steps: 2 })
  await expect.poll(faded).toBe(0)
  // Put back, because the next test expects just two events in the second era.
  await setEra(0)
})

test('an era gets another name and place, its events go with it, and no era of another window is lost', async () => {
  await program.page.getByRole('button', { name: 'Eras' }).click()
  // The form is already open with two eras when a third is added behind it. Saving the form must
  // not drop the one it hasn't shown.
  await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    const projectId = novel!.id
    const eras = await api.listStoryEras({ projectId })
    await api.setStoryEras({ projectId, eras: [...eras, { name: 'Summer' }] })
  })
  const names = program.page.getByRole('textbox', { name: 'Name of the era' })
  await names.nth(1).fill('This winter')
  await program.page.getByRole('button', { name: 'Move up' }).nth(1).click()
  await program.page.getByRole('button', { name: 'Save' }).click()
  await expect
    .poll(() => timeline().getByRole('heading').allTextContents())
    .toEqual(['This winter', 'Packet'])
  // Sorted, because only the era of the two events counts here and not their order. The digit
  // sorts before the letter.
  expect((await order()).slice(0, 2).toSorted()).toEqual(['2', 'A bag turns up'])
  await program.page.getByText('This winter · Packet · Summer').waitFor()
})

test('two events cannot each come before the other', async () => {
  const add = async (first: string, then: string) => {
    await program.page.getByRole('button', { name: 'Add', exact: true }).click()
    for (const [label, name] of [
      ['First', first],
      ['Then', then],
    ] as const) {
      await program.page.getByRole('combobox', { name: label }).click()
      await program.page.getByRole('option', { name }).click()
    }
    await program.page.getByRole('button', { name: 'Add', exact: true }).click()
  }
  await add('The notice goes up', 'A bag turns up')
  await program.page.getByText('The notice goes up before A bag turns up').waitFor()
  // The reverse pair closes a circle. The message must name the events along it, with an arrow
  // after each of the first two.
  await add('A bag turns up', 'The notice goes up')
  await program.page.getByText(/happen before themselves: .* → .* → /).waitFor()
})
