/*
 * Follows one novel across the home page, from an idea typed while signed out to its deletion. The
 * tests build on one another: the novel made in the first is looked up in the second, third and
 * last, and the words typed in the third are counted in the fourth. The locators are functions
 * that read `program` when called, so they still work after the restart has replaced it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'

const computer = new Computer()
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

/**
 * Without `exact`, a name also matches as part of a longer one and in any case of letters.
 */
const button = (name: string) => program.page.getByRole('button', { name, exact: true })
const ideaSheet = () => program.page.getByRole('textbox', { name: 'Story idea' })
const novel = (title: string) =>
  program.page.getByRole('main').getByRole('listitem').filter({ hasText: title })

test('an idea of somebody who looks around becomes a novel on their own shelf, and stays there', async () => {
  await button('Look around first').click()
  await ideaSheet().fill('A lighthouse that answers letters')
  await ideaSheet().press('Enter')
  await program.page.getByRole('dialog').getByText('Sign in to Larkspindle').waitFor()

  await program.signIn('lin')
  // The text is not filled in again after signing in, so this Enter works with the idea as it was
  // kept.
  await ideaSheet().press('Enter')
  await program.page.getByText('No model can answer yet.').waitFor()
  await button('New novel').click()
  const title = program.page.getByRole('textbox', { name: 'Title' })
  await title.fill('Letters from the Tide')
  await program.page.getByRole('radio', { name: 'Suspense and thriller' }).check()
  await title.press('Enter')
  await button('Write the first chapter').waitFor()

  await program.quit()
  program = await computer.start()
  await novel('Letters from the Tide')
    .getByText(/Writing · today/)
    .waitFor()
  await program.page.getByText('A lighthouse that answers letters').waitFor()
})

test('an idea from before signing in waits beside a filled shelf for the next novel, and for nobody else', async () => {
  await program.ask((api) => api.authLogOut())
  await button('Look around first').click()
  await ideaSheet().fill('A tide that never comes in')
  await program.signIn('lin')
  await novel('Letters from the Tide').waitFor()
  await button('New novel').click()
  const idea = program.page.getByRole('textbox', { name: 'Your idea' })
  await idea.waitFor()
  expect(await idea.inputValue()).toBe('A tide that never comes in')

  await program.signIn('shen')
  // `inputValue` and `count` are compared once, without a retry. Waiting for the sheet first keeps
  // the count of 0 from merely meaning that the page was not drawn yet.
  await ideaSheet().waitFor()
  expect(await ideaSheet().inputValue()).toBe('')
  expect(await novel('Letters from the Tide').count()).toBe(0)
  await program.signIn('lin')
  await novel('Letters from the Tide').waitFor()
})

test('the card goes on in the chapter that was open last, and has its newest words at once', async () => {
  await program.ask(async (api) => {
    const [project] = await api.listProjects()
    const chapters = []
    for (const title of ['The Lamp', 'The Keeper']) {
      chapters.push(await api.createChapter({ projectId: project!.id, title }))
    }
    // The chapter recorded as open is 'The Lamp', the first of the two created, so a card that
    // went by the newest chapter would show 'The Keeper' and fail.
    await api.updateProjectOpenState({ projectId: project!.id, lastOpenChapterId: chapters[0]!.id })
  })
  await program.page.reload()
  await program.page.getByRole('heading', { name: 'The Lamp' }).waitFor()
  await button('Keep writing').click()
  await program.page.waitForURL(/#\/projects\//)
  await program.page.getByRole('heading', { name: 'The Lamp', level: 2 }).waitFor()
  const prose = program.page.getByRole('textbox', { name: 'Chapter prose' })
  // The keys below go to whatever has the focus, and nothing here clicks into the editor; typing
  // before it is editable would lose words.
  await expect.poll(() => prose.getAttribute('contenteditable')).toBe('true')
  await program.page.keyboard.type('The lamp went out.')
  await button('Bookshelf').click()
  await program.page.getByText('The lamp went out.').waitFor()
  // 'The lamp went out.' makes the four words, and the next test counts on them still being there.
  await program.page.getByText('4 / 2,000 words').waitFor()
})

test('the daily goal is set where it stands, and every window measures by it', async () => {
  // Matched by a part of its name, unlike `button`, because the count of written words stands
  // before the slash.
  await program.page.getByRole('button', { name: '/ 2,000 words' }).click()
  await program.page.getByRole('spinbutton', { name: 'Daily word goal' }).fill('750')
  await program.page.keyboard.press('Enter')
  await program.page.getByText('4 / 750 words').waitFor()
  await program.page.getByRole('dialog').waitFor({ state: 'hidden' })
})

test('a deleted novel leaves the shelf', async () => {
  await novel('Letters from the Tide').hover()
  await button('Letters from the Tide · More actions').click()
  await program.page.getByRole('menuitem', { name: 'Delete novel' }).click()
  await program.page.getByRole('alertdialog').getByRole('button', { name: 'Delete', exact: true }).click()
  // This account had just the one novel, so the sheet for a first idea is the sign that the shelf
  // is empty again.
  await ideaSheet().waitFor()
})
