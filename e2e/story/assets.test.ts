/*
 * Takes the asset library of one novel through a long session, from the first character to one who
 * leaves the novel. The tests share one program and its database and build on one another, so they
 * have to run in this order: Hobb and Wren come from the first and are needed almost to the end.
 * What the author does goes through the page, while program.ask calls the api directly and often
 * plays another window that changes the same data. Several tests go back to the library or clear
 * the search at their end, because the next one starts from there.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { placeOfNumber } from '../../main/novel/index.ts'
import { readRelationsForAssetAtOrder } from '../../main/story/index.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
  await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({
      title: 'Letters from the Tideline',
      language: 'en-US',
    })
    // There are 21 chapters because a relationship runs from chapter 12 to chapter 20 later on,
    // and a place after its end is needed, too.
    for (let count = 1; count <= 21; count++) await api.createChapter({ projectId, title: `Tide ${count}` })
  })
  await program.page.reload()
  await openLibrary()
})
afterAll(() => computer.dispose())

const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true })
const dialog = () => program.page.getByRole('dialog')
const field = (name: string) => dialog().getByRole('textbox', { name, exact: true })
const details = (name: string) => program.page.getByRole('complementary', { name })

/**
 * Has to start where the novels are listed, which is where a restart or a press on Bookshelf
 * leads.
 */
async function openLibrary(novel = 'Letters from the Tideline'): Promise<void> {
  await program.page.getByRole('main').getByRole('button', { name: novel }).first().click()
  await button('Assets').click()
}

/**
 * Leaves the form open with nothing but the name in it, for the caller to fill in, save or cancel.
 */
async function newCharacter(name: string): Promise<void> {
  await button('New asset').click()
  await program.page.getByRole('menuitem', { name: 'Character' }).click()
  await field('Name').fill(name)
}

/**
 * The selector is looked up in the dialog, but its options in the whole page, so that a list drawn
 * outside the dialog is found as well.
 */
async function choose(selector: string, option: string | RegExp): Promise<void> {
  await dialog().getByRole('combobox', { name: selector }).click()
  await program.page.getByRole('option', { name: option }).click()
}

test('characters get a picture, tags and a relationship, and are found by a word of their setting', async () => {
  await newCharacter('Hobb')
  await dialog().getByRole('button', { name: 'Create' }).click()
  await details('Hobb').waitFor()

  const picture = join(computer.folder, 'wren.png')
  await sharp({ create: { width: 300, height: 300, channels: 3, background: 'navy' } })
    .png()
    .toFile(picture)
  const choosePicture = async () => {
    // The wait begins before the click and is finished after it. Begun later, it could miss the
    // event.
    const chosen = program.page.waitForEvent('filechooser').then((chooser) => chooser.setFiles(picture))
    await dialog().getByRole('button', { name: 'Picture' }).click()
    await chosen
    await dialog().locator('img').waitFor()
  }
  // The dot at the end of the pattern asks for one more character: 'staged-media/a.png' counts,
  // while the empty folder 'staged-media' does not.
  const staged = () =>
    readdirSync(computer.dataFolder, { recursive: true, encoding: 'utf8' }).filter((name) =>
      /staged-media./.test(name),
    )
  await newCharacter('Nobody')
  await choosePicture()
  // The picture is on disk while the form is open, and has to go with the form once that is
  // discarded. Without this check, the empty list further down would prove nothing.
  expect(staged()).not.toEqual([])
  await dialog().getByRole('button', { name: 'Cancel' }).click()
  await button('Discard').click()
  await expect.poll(staged).toEqual([])

  await newCharacter('Wren')
  await choosePicture()
  // Both the plain comma and the full-width one separate tags, and a second spelling of courier is
  // no tag of its own, so courier and protagonist remain.
  await dialog().getByRole('combobox', { name: 'Tags' }).fill('courier, Courier，protagonist')
  // Twenty sentences of 21 characters put 420 characters before the last one, so the search has to
  // read past the beginning of the text to find the turnkey.
  await field('Core setting').fill(`${'She carries letters. '.repeat(20)}Nobody knows of the turnkey.`)
  await dialog().getByRole('button', { name: 'Add' }).click()
  const relationship = dialog().getByRole('combobox', { name: 'Relationship' })
  await relationship.click()
  const suggestion = program.page.getByRole('option', { name: 'enemy of' })
  await suggestion.waitFor()
  // It closes the suggestions, not the dialog.
  await program.page.keyboard.press('Escape')
  await suggestion.waitFor({ state: 'detached' })
  await relationship.fill('sister of')
  await dialog().getByRole('button', { name: 'Create' }).click()

  await details('Wren').getByText('sister of').waitFor()
  await expect.poll(() => details('Wren').locator('img').count()).toBe(1)
  expect(await details('Wren').getByRole('listitem').allTextContents()).toEqual(
    expect.arrayContaining(['courier', 'protagonist']),
  )
  const rows = program.page.getByRole('region', { name: /^Character/ }).getByRole('listitem')
  await program.page.getByRole('searchbox').fill('turnkey')
  await expect.poll(() => rows.count()).toBe(1)
  // The tests below press on rows that this search would hide.
  await program.page.getByRole('searchbox').fill('')
})

test('a mention leads to its own place, though an earlier paragraph has the same name', async () => {
  await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    const projectId = novel!.id
    const [chapter] = await api.listChapters({ projectId })
    const hobb = (await api.listAssets({ projectId })).find(({ name }) => name === 'Hobb')
    const text = 'Hobb saw the boat first.\n\nNothing came.\n\nThen Hobb lit the lamp.'
    // The last Hobb, not the first: the paragraphs before it take 24 and 13 characters and the two
    // blank lines two each, and with 'Then ' the range starts at 46 and ends at 50. The same words
    // are typed into the chapter only afterwards, so both texts have to stay alike.
    const start = text.lastIndexOf('Hobb')
    await api.createAssetMention({
      projectId,
      chapterId: chapter!.id,
      assetId: hobb!.id,
      mentionText: 'Hobb',
      textRangeStart: start,
      textRangeEnd: start + 4,
    })
  })
  await button('Writing').click()
  await program.page.locator('[contenteditable=true]').click()
  for (const line of ['Hobb saw the boat first.', 'Nothing came.']) {
    await program.page.keyboard.type(line)
    await program.page.keyboard.press('Enter')
  }
  await program.page.keyboard.type('Then Hobb lit the lamp.')
  await button('Assets').click()
  await button('Hobb').first().click()
  await details('Hobb')
    .getByRole('button', { name: /Tide|Chapter/ })
    .first()
    .click()
  const shown = program.page.locator('.quillvane-mention-highlight')
  // The first paragraph would be here as well, or instead, if the name alone decided and not the
  // range.
  await expect.poll(() => shown.allTextContents()).toEqual(['Then Hobb lit the lamp.'])
  await button('Assets').click()
})

test('the open notes of a chapter name who is in it as they are called by now', async () => {
  await button('Writing').click()
  await button('Chapter notes').click()
  // Renames by way of the api and then sends the window a focus event, as it gets when the author
  // comes back to it. The names are handed over as an argument, because the function runs in the
  // page and does not see the variables of the test.
  const rename = (from: string, to: string) =>
    program.ask(
      async (api, { from, to }) => {
        const { id } = (await api.listAssets({})).find(({ name }) => name === from)!
        await api.updateAsset({ id, name: to })
        window.dispatchEvent(new Event('focus'))
      },
      { from, to },
    )
  await button('Hobb').waitFor()
  await rename('Hobb', 'Old Hobb')
  await button('Old Hobb').waitFor()
  // The tests below look for Hobb by his first name, so he has to get it back.
  await rename('Old Hobb', 'Hobb')
  await program.page.keyboard.press('Escape')
  await button('Assets').click()
})

/** A press on the chosen row closes it again. */
async function show(name: string): Promise<void> {
  if ((await details(name).count()) === 0) await button(name).first().click()
}

test('two characters are enemies from chapter 12 to chapter 20, also after a restart', async () => {
  await show('Wren')
  await details('Wren').getByRole('button', { name: 'New relationship' }).click()
  await choose('To whom', 'Hobb')
  await dialog().getByRole('combobox', { name: 'Relationship' }).fill('hates')
  await choose('Since', /^Chapter 12/)
  await dialog().getByRole('button', { name: 'Create' }).click()
  const hates = () => details('Wren').getByRole('button', { name: /hates/ })
  // She is his sister, too: each further press on the line between them takes the next relationship.
  await expect
    .poll(async () => {
      await hates().click()
      return details('Wren').getByText('— hates →').count()
    })
    .toBe(1)

  // The graph has read the novel anew since the line was made, and the line can still be chosen.
  await details('Wren').getByRole('button', { name: 'Show the relationship graph' }).click()
  const line = dialog().locator('button[aria-pressed]', { hasText: 'hates' })
  await line.focus()
  await expect
    .poll(async () => {
      // Pressed again and again until the graph shows a count of two, for sister of and hates.
      // Either of them may be the one that is chosen.
      await program.page.keyboard.press('Enter')
      return dialog()
        .getByText(/[12] of 2/)
        .count()
    })
    .toBe(1)
  await dialog().getByRole('button', { name: 'Next relationship' }).click()
  // Both relationships lie on the same line, so going on to the next one leaves that line pressed.
  expect(await line.getAttribute('aria-pressed')).toBe('true')
  await program.page.keyboard.press('Escape')

  await details('Wren').getByRole('button', { name: 'Edit the relationship' }).click()
  // A change, not a correction: the enmity ends with chapter 20 and stays true for the chapters
  // before it, which the queries of the database confirm below.
  await dialog().getByRole('radio', { name: 'Has changed' }).click()
  await choose('Since', /^Chapter 20/)
  await dialog().getByRole('button', { name: 'End', exact: true }).click()
  await program.page.getByRole('alertdialog').getByRole('button', { name: 'End' }).click()
  await hates().waitFor({ state: 'detached' })

  await program.quit()
  program = await computer.start()
  await openLibrary()
  await show('Wren')
  await details('Wren').getByText('sister of').waitFor()
  expect(await hates().count()).toBe(0)
  await details('Wren').getByRole('button', { name: 'Show the relationship graph' }).click()
  await dialog().locator('button[aria-pressed]', { hasText: 'sister of' }).waitFor()
  expect(await dialog().getByText('hates').count()).toBe(0)
  await program.page.keyboard.press('Escape')

  // A second connection beside the running program, which can read but not write.
  const database = new Database(computer.databasePath, { readonly: true })
  const { id, projectId } = database
    .prepare("SELECT id, project_id AS projectId FROM assets WHERE name = 'Wren'")
    .get() as { id: string; projectId: string }
  // Asks at the place of the following chapter. For 11 that is chapter 12, where what begins there
  // does not count yet, so nothing is found. For 15 it is chapter 16, and hates is found. For 21
  // it is chapter 22, long after the end in chapter 20.
  const toldBy = (chapter: number) =>
    readRelationsForAssetAtOrder(database, projectId, id, placeOfNumber(chapter + 1))
      .map(({ relationType }) => relationType)
      .filter((type) => type === 'hates')
  expect([11, 15, 21].map(toldBy)).toEqual([[], ['hates'], []])
  database.close()
})

test('a save keeps what another window has recorded since the form opened', async () => {
  // Reads everything anew at each call. An entry becomes one line, such as 'Mood: calm', to be
  // compared easily, and scene holds the two ids that the calls below need.
  const state = () =>
    program.ask(async (api) => {
      const [novel] = await api.listProjects()
      const wren = (await api.listAssets({ projectId: novel!.id })).find(({ name }) => name === 'Wren')!
      const scene = { projectId: novel!.id, assetId: wren.id }
      const { entries } = await api.getAssetStateProjection(scene)
      return { scene, tags: wren.tags, states: entries.map(({ facet, value }) => `${facet}: ${value}`) }
    })
  const { scene } = await state()
  // Both facts are there before the form opens, so that it can correct them: a mistyped mood, and
  // a belief that is worded too briefly.
  const known = await program.ask(async (api, { projectId, assetId }) => {
    const entries = [{ facet: 'Mood', value: 'sda' }]
    await api.applyAssetStateEdits({ projectId, assetId, entries })
    const knowledge = { projectId, knowerAssetId: assetId, fact: 'He drowned.', stance: 'believes' } as const
    return api.createKnowledgeEntry(knowledge)
  }, scene)
  await button('Edit Wren').click()
  await field('Mood').fill('sad')
  await dialog().getByPlaceholder('One thing').fill('He drowned at sea.')
  // The form rewrites only the wording, while this changes only the stance. Both have to survive,
  // so the entry ends as 'He drowned at sea.' with rejects.
  await program.ask((api, { id }) => api.updateKnowledgeEntry({ id, stance: 'rejects' }), known)
  // Adds a place that the form knows nothing of, and records calm as the mood while the form is
  // correcting sda to sad. The save must not put the correction in place of what was recorded
  // later, so the mood remains calm.
  await program.ask(
    (api, scene) =>
      api.applyAssetStateEdits({
        ...scene,
        entries: [
          { facet: 'Place', value: 'Third landing' },
          { facet: 'Mood', value: 'calm', verb: 'record' },
        ],
      }),
    scene,
  )
  await dialog().getByRole('combobox', { name: 'Tags' }).fill('keeper')
  await dialog().getByRole('button', { name: 'Save' }).click()
  await dialog().waitFor({ state: 'detached' })
  expect(await state()).toMatchObject({
    tags: ['courier', 'protagonist', 'keeper'],
    states: ['Mood: calm', 'Place: Third landing'],
  })
  await details('Wren').getByText('Third landing').first().waitFor()
  const knowledge = await program.ask((api, wren) => api.listCharacterKnowledge(wren), scene)
  expect(knowledge).toMatchObject([{ fact: 'He drowned at sea.', stance: 'rejects' }])

  await details('Wren').getByText('sister of').click()
  await details('Wren').getByRole('button', { name: 'Edit the relationship' }).click()
  const kinship = dialog().getByRole('combobox', { name: 'Relationship', exact: true })
  await kinship.fill('half-sister of')
  // Records a change for the first chapter while the form rewrites the same relationship. The
  // first edge is the kinship, since the enmity with Hobb has ended. After the save the details
  // show estranged from, and say that a later chapter contradicts what the form has set.
  await program.ask(async (api, { projectId, assetId }) => {
    const { edges } = await api.getAssetRelationshipGraph({ projectId, centerAssetId: assetId, depth: 1 })
    const { id: relationRef, sourceAssetId, targetAssetId } = edges[0]!
    const [chapter] = await api.listChapters({ projectId })
    await api.recordAssetRelationChange({
      projectId,
      action: 'set',
      relationRef,
      sourceAssetId,
      targetAssetId,
      relationType: 'estranged from',
      sourceChapterId: chapter!.id,
    })
  }, scene)
  await dialog().getByRole('button', { name: 'Save' }).click()
  await details('Wren').getByText('A later chapter says otherwise').waitFor()
  await details('Wren').getByText('estranged from').first().waitFor()
})

test('whoever corrects the name of a relationship keeps what another window says of it', async () => {
  await details('Wren').getByText('estranged from').first().click()
  await details('Wren').getByRole('button', { name: 'Edit the relationship' }).click()
  await dialog().getByRole('combobox', { name: 'Relationship', exact: true }).fill('hiding from')
  const relations = () =>
    program.ask(async (api) => {
      const wren = (await api.listAssets({})).find(({ name }) => name === 'Wren')!
      return (await api.getAsset({ id: wren.id }))!.relations
    })
  const relationRef = (await relations())[0]!.id
  await program.ask(async (api, ref) => {
    const projectId = (await api.listProjects())[0]!.id
    // Changes only the description, while the open form changes only the name. As the two do not
    // touch, one press on Save is enough and both are kept.
    await api.reviseAssetRelation({ projectId, relationRef: ref, description: 'Since the storm.' })
  }, relationRef)
  await dialog().getByRole('button', { name: 'Save' }).click()
  await details('Wren').getByText('hiding from').first().waitFor()
  expect(await relations()).toMatchObject([{ relationType: 'hiding from', description: 'Since the storm.' }])

  // Of a text that both have rewritten, the author sees the other one before theirs replaces it.
  await details('Wren').getByRole('button', { name: 'Edit the relationship' }).click()
  await field('Description').fill('Since she read his letter.')
  await program.ask(async (api, ref) => {
    const projectId = (await api.listProjects())[0]!.id
    await api.reviseAssetRelation({ projectId, relationRef: ref, description: 'Since the fire.' })
  }, relationRef)
  await dialog().getByRole('button', { name: 'Save' }).click()
  await dialog().getByText('Since the fire.').first().waitFor()
  // The first press on Save has written nothing, and only brought the other text into view. The
  // second one replaces it.
  expect(await relations()).toMatchObject([{ description: 'Since the fire.' }])
  await dialog().getByRole('button', { name: 'Save' }).click()
  await dialog().waitFor({ state: 'detached' })
  expect(await relations()).toMatchObject([{ description: 'Since she read his letter.' }])
})

test('a text that was saved elsewhere while the author rewrote it is shown before it is replaced', async () => {
  // Plays the other window: it writes another setting, and adds its tags to those that Wren has,
  // because the update is given the whole list.
  const elsewhere = (coreSetting: string, ...tags: string[]) =>
    program.ask(
      async (api, given) => {
        const wren = (await api.listAssets({})).find(({ name }) => name === 'Wren')!
        await api.updateAsset({ id: wren.id, ...given, tags: [...wren.tags, ...given.tags] })
      },
      { coreSetting, tags },
    )
  await button('Edit Wren').click()
  await field('Core setting').fill('She carries letters, and reads them.')
  await elsewhere('She has burnt a letter.', 'arsonist')
  await dialog().getByRole('button', { name: 'Save' }).click()
  await dialog().getByText('She has burnt a letter.').first().waitFor()
  await dialog().getByRole('button', { name: 'Save' }).click()
  await dialog().waitFor({ state: 'detached' })
  await details('Wren').getByText('She carries letters, and reads them.').waitFor()
  // The form did not touch the tags, so the one from the other window stays, even though its
  // setting was replaced.
  await details('Wren').getByText('arsonist').waitFor()
})

test('a plotline that was deleted since it was chosen keeps nothing else from being saved', async () => {
  const lines = await program.ask(async (api) => {
    const projectId = (await api.listProjects())[0]!.id
    const make = (name: string) => api.createPlotline({ projectId, name })
    // Whole plotlines are brought back, not only their ids, since deleting one also takes the
    // version it is expected to have.
    return [await make('The letter'), await make('The storm')]
  })
  await button('Edit Wren').click()
  await choose('Plotlines', /The letter/)
  await program.page.getByRole('option', { name: /The storm/ }).click()
  await program.page.keyboard.press('Escape')
  await field('Would never').fill('Burn a second one.')
  // The storm is deleted after it was ticked in the open form. The save has to do without it, and
  // still keep The letter and the new text.
  await program.ask(
    (api, { id, version }) => api.deletePlotline({ plotlineId: id, expectedVersion: version }),
    lines[1]!,
  )
  await dialog().getByRole('button', { name: 'Save' }).click()
  await dialog().waitFor({ state: 'detached' })
  await details('Wren').getByText('Burn a second one.').waitFor()
  await details('Wren').getByText('The letter').waitFor()
})

test('what is written in a form goes to whom the form shows, however late the answers come', async () => {
  // SIGSTOP halts the main process, so that the requests for Hobb and for Wren both stay
  // unanswered until SIGCONT. The form must then show Wren, who was pressed last, whichever answer
  // comes first. These signals need a POSIX system.
  process.kill(program.mainPid, 'SIGSTOP')
  await button('Edit Hobb').click()
  await button('Edit Wren').click()
  process.kill(program.mainPid, 'SIGCONT')
  await expect.poll(() => field('Name').inputValue()).toBe('Wren')
  await dialog().getByRole('button', { name: 'Cancel' }).click()

  process.kill(program.mainPid, 'SIGSTOP')
  await button('Edit Hobb').click()
  // Here a new form is opened while the answer about Hobb is still due. If that answer took over
  // the form, Create would not make Turnkey, or Hobb would lose his name. Later tests need both of
  // them.
  await newCharacter('Turnkey')
  process.kill(program.mainPid, 'SIGCONT')
  await dialog().getByRole('button', { name: 'Create' }).click()
  await details('Turnkey').waitFor()
  await button('Hobb').first().waitFor()
  await show('Wren')
})

test('a character joins a second novel from the library, and each novel shows its own facts', async () => {
  await program.ask((api) => api.createProject({ title: 'Dunes', language: 'en-US' }))
  await button('Bookshelf').click()
  await openLibrary('Dunes')
  await button('Add from the library').click()
  await dialog().getByRole('checkbox', { name: /Wren/ }).check()
  await dialog().getByRole('button', { name: 'Add' }).click()
  await details('Wren').waitFor()
  // Wren is one asset in two novels. Dunes gets a place, a belief and a hunter for her, and the
  // first novel a belief of its own, so that each side has something that the other must not show.
  await program.ask(async (api) => {
    const novels = await api.listProjects()
    const novel = novels.find(({ title }) => title !== 'Dunes')
    const projectId = novels.find(({ title }) => title === 'Dunes')!.id
    const assets = await api.listAssets({ projectId: novel!.id })
    const wren = assets.find(({ name }) => name === 'Wren')!.id
    const { id: khan } = await api.createAsset({ projectId, type: 'character', name: 'Khan' })
    const state = { facet: 'Place', value: 'Desert camp' }
    await api.applyAssetStateEdits({ projectId, assetId: wren, entries: [state] })
    await api.createKnowledgeEntry({
      projectId,
      knowerAssetId: wren,
      fact: 'Sand sings.',
      stance: 'believes',
    })
    const ends = { sourceAssetId: khan, targetAssetId: wren, relationType: 'hunts' }
    await api.recordAssetRelationChange({ projectId, action: 'set', ...ends })
    await api.createKnowledgeEntry({
      projectId: novel!.id,
      knowerAssetId: wren,
      fact: 'The lamp is out.',
      stance: 'believes',
    })
  })
  await details('Wren').getByText('Desert camp').first().waitFor()
  // Checked only after Desert camp has appeared. Before that, the missing words could simply mean
  // that the new facts had not been read yet.
  expect(await details('Wren').innerText()).not.toContain('The lamp is out.')
  await button('Bookshelf').click()
  await openLibrary()
  await show('Wren')
  await details('Wren').getByText('The lamp is out.').first().waitFor()
  const shown = await details('Wren').innerText()
  for (const other of ['Desert camp', 'Sand sings.', 'hunts', 'Khan']) expect(shown).not.toContain(other)
})

test('what was ticked in the table is not deleted from the list, where nothing shows it', async () => {
  await program.page.getByRole('radio', { name: 'Table' }).click()
  await program.page.getByRole('checkbox', { name: 'Select “Wren”' }).check()
  await program.page.getByText('1 selected').waitFor()
  await program.page.getByRole('radio', { name: 'List' }).click()
  await program.page.getByText('1 selected').waitFor({ state: 'detached' })
})

test('in a small window the details cover no button above the list, and Escape closes them', async () => {
  await program.page.setViewportSize({ width: 1000, height: 700 })
  await show('Wren')
  await button('New asset').click()
  await program.page.getByRole('menuitem', { name: 'Character' }).waitFor()
  // Takes away the menu alone, and the details have to be there still. Only the second press
  // closes these.
  await program.page.keyboard.press('Escape')
  await details('Wren').waitFor()
  await program.page.keyboard.press('Escape')
  await details('Wren').waitFor({ state: 'detached' })
  // All tests use the same page, so the window has to be wide again for the ones that follow.
  await program.page.setViewportSize({ width: 1440, height: 860 })
  await show('Wren')
})

test('a search shows whoever is called so before those of whom it is only told', async () => {
  await program.ask(async (api) => {
    const wren = (await api.listAssets({})).find(({ name }) => name === 'Wren')!
    // Wren's setting has been rewritten above and no longer speaks of the turnkey. This tag makes
    // her match again, next to the character of that name.
    await api.updateAsset({ id: wren.id, tags: [...wren.tags, 'friend of the turnkey'] })
    window.dispatchEvent(new Event('focus'))
  })
  const rows = program.page.getByRole('region', { name: /^Character/ }).getByRole('listitem')
  await program.page.getByRole('searchbox').fill('turnkey')
  await expect.poll(() => rows.count()).toBe(2)
  // Wren was changed last.
  expect(await rows.first().textContent()).toContain('Turnkey')
  await program.page.getByRole('searchbox').fill('')
})

test('what was written in a form is there again after a crash', async () => {
  // Forty times 48 characters make 1,920. The whole text is compared after the crash, so that one
  // that came back only in part is noticed.
  const setting = 'The light has been dark since the mail stopped. '.repeat(40)
  await button('Edit Hobb').click()
  await field('Core setting').fill(setting)
  await expect.poll(program.unsavedTexts).toContain('The light has been dark')
  await program.kill()
  // A new program on the same data folder, so what the form shows can only come from what had been
  // handed over before the kill.
  program = await computer.start()
  await openLibrary()
  await button('Edit Hobb').click()
  await expect.poll(() => field('Core setting').inputValue()).toBe(setting)
  await dialog().getByRole('button', { name: 'Discard it' }).click()
  expect(await field('Core setting').inputValue()).toBe('')
})

test('a form whose asset somebody else has deleted says so, and makes it once more with all that it holds', async () => {
  // Hobb gets a mood before his form opens. It lets the test see that the asset made once more has
  // the recorded states as well as the typed text. The title is asked for since Dunes is in the
  // list, too.
  const hobb = await program.ask(async (api) => {
    const { id: projectId } = (await api.listProjects()).find(({ title }) => title.startsWith('Letters'))!
    const { id: assetId } = (await api.listAssets({ projectId })).find(({ name }) => name === 'Hobb')!
    const entries = [{ facet: 'Mood', value: 'sleepless' }]
    await api.applyAssetStateEdits({ projectId, assetId, entries })
    return assetId
  })
  // Closes the form that the test before has left open after discarding its draft.
  await dialog().getByRole('button', { name: 'Cancel' }).click()
  await button('Edit Hobb').click()
  await field('Supplementary setting').fill('He counts the ships.')
  await program.ask((api, id) => api.deleteAsset({ id }), hobb)
  await dialog().getByRole('button', { name: 'Save' }).click()
  await dialog().getByText('This asset was deleted while you were writing.').waitFor()
  // The failed save leaves the form as it was. Nothing is made until the author asks for it with
  // Create again.
  expect(await field('Supplementary setting').inputValue()).toBe('He counts the ships.')
  await dialog().getByRole('button', { name: 'Create again' }).click()
  await details('Hobb').getByText('He counts the ships.').waitFor()
  await details('Hobb').getByText('sleepless').first().waitFor()
})

test('a relationship with somebody who was deleted meanwhile says why it is not saved', async () => {
  await details('Hobb').getByRole('button', { name: 'New relationship' }).click()
  await choose('To whom', 'Turnkey')
  await dialog().getByRole('combobox', { name: 'Relationship', exact: true }).fill('owes money to')
  // Turnkey goes after being chosen and before Create is pressed, so the form still points to
  // somebody who is gone. It stays open with the reason, and is cancelled by hand.
  await program.ask(async (api) => {
    const turnkey = (await api.listAssets({})).find(({ name }) => name === 'Turnkey')!
    await api.deleteAsset({ id: turnkey.id })
  })
  await dialog().getByRole('button', { name: 'Create' }).click()
  await dialog().getByText('was deleted elsewhere').waitFor()
  await dialog().getByRole('button', { name: 'Cancel' }).click()
})

test('whoever leaves the novel is still in the library of all novels', async () => {
  await button('Edit Hobb').click()
  await dialog()
    .getByRole('checkbox', { name: /^Belongs to/ })
    .click()
  await dialog().getByRole('button', { name: 'Save' }).click()
  await dialog().waitFor({ state: 'detached' })
  const names = () =>
    program.ask(async (api) => {
      const { id: projectId } = (await api.listProjects()).find(({ title }) => title.startsWith('Letters'))!
      // The same question with a novel and without one: the first list is that of the novel, the
      // second that of the whole library. The expected [false, true] means that Hobb has left the
      // one and is still in the other.
      const [ofNovel, all] = await Promise.all([api.listAssets({ projectId }), api.listAssets({})])
      return [ofNovel, all].map((assets) => assets.some(({ name }) => name === 'Hobb'))
    })
  expect(await names()).toEqual([false, true])
})
