/*
 * Takes a writing template from its first field to a saved draft, a crash and a refused removal.
 * The tests build on each other: the first creates the only template there is, the second changes
 * it from two sides, and the third adds another and moves its beats. They look at the page for
 * what the author sees and ask the program's API for what was really saved. `program` is replaced
 * after the crash, so each test takes its page from it anew.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TemplateContent } from '../../shared/templates/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Computer } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Awaited<ReturnType<Computer['start']>>
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

const listed = () =>
  program.ask((api) => api.listTemplates({}).then(({ items }) => items.map(({ title }) => title)))

test('an author designs a template, is led to what is missing, and makes a novel of it', async () => {
  const { page } = program
  await page.getByRole('link', { name: 'References' }).click()
  await page.getByRole('tab', { name: 'Writing templates' }).click()
  await page.getByRole('button', { name: 'New template' }).click()
  const kinds = page.getByRole('navigation', { name: 'What the template holds' })
  // Without `exact`, a name would also match any longer label that contains it, in upper or lower
  // case.
  const field = (name: string) => page.getByRole('textbox', { name, exact: true })

  await page.getByRole('button', { name: 'What changes from novel to novel' }).click()
  await page.getByRole('button', { name: 'Add · Variables' }).click()
  await field('Name').fill('Hero')
  await field('Default').fill('Wren')

  await kinds.getByRole('button', { name: 'Plotlines' }).click()
  await page.getByRole('button', { name: 'Add · Plotlines' }).click()
  // Nothing is clicked before typing: the test relies on the new plotline having the focus in its
  // name.
  await page.keyboard.type('The missing part')
  await field('What it is after').click()
  await page.keyboard.type('Dear {{variable_1}}, where does it go?')
  // The same placeholder reads differently in two places: `{{variable_1}}` is shown by its name,
  // “Hero”, in the field and by its default, “Wren”, in the preview.
  expect(await field('What it is after').textContent()).toBe('Dear Hero, where does it go?')
  await page
    .getByRole('complementary', { name: 'Preview' })
    .getByText('Dear Wren, where does it go?')
    .waitFor()

  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await page.getByText('Fill this in first.').first().waitFor()
  // Typed without a click again. The words can become the title only if the failed “Create” has
  // moved the focus to the missing field.
  await page.keyboard.type('A craft nobody wants')
  expect(await accessibilityFaultsOf(page)).toEqual([])
  // The double click must make one template, not two, as the list below proves.
  await page.getByRole('button', { name: 'Create', exact: true }).dblclick()
  await page.getByRole('button', { name: 'Write a new novel' }).waitFor()
  expect(await listed()).toEqual(['A craft nobody wants'])
})

test('what the assistant saves meanwhile stands beside what the author writes, and a crash takes neither', async () => {
  const { page } = program
  const field = (name: string) => page.getByRole('textbox', { name, exact: true })
  // Saves through the API, past the open page. It starts from what is stored now and replaces only
  // the summary and the intent of the plotlines, so that one change meets the author's own and the
  // other doesn't.
  const saveElsewhere = (summary: string, intentSummary: string) =>
    program.ask(
      async (api, [text, intent]) => {
        const { items } = await api.listTemplates({})
        const { id, title, sections, structure, contentHash } = (await api.getTemplate({ id: items[0]!.id }))!
        const plotlinesTemplate = structure!.plotlinesTemplate!.map((one) => ({
          ...one,
          intentSummary: intent,
        }))
        const changed = { ...structure!, summary: text!, plotlinesTemplate }
        // The hash just read goes along, to say which content this change is based on.
        await api.saveTemplate({ id, title, sections, structure: changed, expectedContentHash: contentHash })
      },
      [summary, intentSummary],
    )
  await page.getByRole('button', { name: /^Plotlines/ }).click()
  await page.getByRole('button', { name: 'The missing part main plot' }).click()
  await field('What it is after').click()
  // Selects what the field holds, so that the typing replaces it instead of adding to it.
  await page.keyboard.press('Control+A')
  await page.keyboard.type('Mine.')
  await saveElsewhere('Of the assistant.', 'Theirs.')
  await page.getByText('Written elsewhere: Theirs.').first().waitFor()
  expect(await field('What it is after').textContent()).toBe('Mine.')
  // The crash may come only once the text has been put away. Without this wait, the kill could be
  // faster and the test would fail by chance.
  await expect.poll(program.unsavedTexts).toContain('Mine.')
  await program.killAll()
  program = await computer.start()
  // `page` still belongs to the program that was killed, so the rest needs the new one.
  const again = program.page
  await again.getByRole('link', { name: 'References' }).click()
  await again.getByRole('tab', { name: 'Writing templates' }).click()
  await again.getByRole('link', { name: /A craft nobody wants/ }).click()
  await again.getByText(/but not saved/).waitFor()
  await again.getByRole('button', { name: 'Save', exact: true }).click()
  await again.getByRole('button', { name: 'Write a new novel' }).waitFor()
  const saved = await program.ask(async (api) => {
    const { items } = await api.listTemplates({})
    const { structure } = (await api.getTemplate({ id: items[0]!.id }))!
    return [structure!.summary, structure!.plotlinesTemplate![0]!.intentSummary]
  })
  // Each side keeps what it alone wrote. Where both changed the same intent, the author's “Mine.”
  // wins over “Theirs.” because the author saved last.
  expect(saved).toEqual(['Of the assistant.', 'Mine.'])
})

test('a beat that is moved to and fro is back where it was, and a variable in use is not removed', async () => {
  const { page } = program
  const file = join(import.meta.dirname, '../../templates/official/en-US/last-boat.json')
  // Added as a template of the author's own, with a fresh id for the request, since the beats to
  // be moved are in it.
  await program.ask(
    (api, content) => api.createTemplate({ intentId: crypto.randomUUID(), ...content! }),
    JSON.parse(readFileSync(file, 'utf8')) as TemplateContent,
  )
  await page.getByRole('button', { name: 'Writing templates' }).click()
  await page.getByRole('link', { name: /The last boat/ }).click()
  await page.getByRole('button', { name: /^Course/ }).click()
  // Only the beginning of the name is matched. The rest holds the position, which changes with
  // each move, and the beat must be found before and after.
  const beat = page.getByRole('button', { name: /^The rope is cut/ })
  await beat.focus()
  await page.keyboard.press('Shift+ArrowRight')
  await page.getByRole('button', { name: 'Save', exact: true }).waitFor()
  expect(await beat.getAttribute('aria-label')).toContain('49% — 53%')
  await page.keyboard.press('Shift+ArrowLeft')
  // This button stands where “Save” was as long as there is nothing to save. Its return shows that
  // the move back left no change behind.
  await page.getByRole('button', { name: 'Write a new novel' }).waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  await page.getByRole('button', { name: /^Variables, choices/ }).click()
  await page.getByRole('button', { name: 'Remove · Hero' }).click()
  await page.getByText('It is still used elsewhere.').first().waitFor()
  // The refused removal must not count as a change either, or “Save” would be offered here.
  await page.getByRole('button', { name: 'Write a new novel' }).waitFor()
})
