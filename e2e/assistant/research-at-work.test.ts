/*
 * Breaks into a run at two awkward moments: the program is killed after a template was approved,
 * and a report is deleted while the run that published it is still answering. Both tests script
 * the model through one `Conversation`, and both end in a slow answer that leaves time to act. The
 * first test starts the program anew, so `talk.page` and `talk.program` are read again afterwards.
 * The second goes on with what that program has stored, including the earlier runs.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, messageField, openAssistant, YES } from '../conversation.ts'
import { linkReport, storeReports } from '../research/store-reports.ts'
import { wholeReports } from '../research/whole-reports.ts'
import { bookOf } from './made-book.ts'

const talk = new Conversation()
beforeAll(async () => {
  // The reports are put into the computer's storage before the program first starts.
  storeReports(talk.computer, wholeReports())
  await talk.begin()
})
afterAll(() => talk.end())

/** Time to end the program in, or to act. Where a book may be quoted, whole paragraphs show. */
const slowly = (first: string) => ({
  text: [`${first}\n\n`, ...Array.from({ length: 400 }, () => ' And on.')],
  pauseMs: 100,
})
/**
 * A function, so that it looks at the present page, also after a restart.
 */
const approval = () => log(talk.page).getByRole('button', { name: YES, exact: true })

test('a template that was approved before a crash goes on when it is approved again', async () => {
  // Sent in both runs, since the continued one has to ask for the approval again.
  const authorize = {
    name: 'authorize_research_template',
    args: { name: 'The Last Ferry: holding back a letter', templateTitle: 'A letter held back' },
  }
  const component = (kind: string, value: object) => ({
    name: 'manage_template_components',
    args: { action: 'upsert', kind, component: value },
  })
  // The asset below is named `{{hero}}`, after the key of this parameter.
  const hero = { key: 'hero', label: 'Who holds it back?', description: '', defaultValue: 'Odile' }
  await talk.page.emulateMedia({ colorScheme: 'dark' })
  await openAssistant(talk.page)
  await talk.send(
    '/extract-template The Last Ferry',
    { calls: [authorize] },
    { calls: [component('parameter', hero), component('asset', { type: 'character', name: '{{hero}}' })] },
    slowly('It has a heroine.'),
  )
  await approval().waitFor()
  expect(await accessibilityFaultsOf(talk.page, '[role=log]')).toEqual([])
  await approval().click()
  // The first words are there while 400 pieces at 100 ms, some 40 seconds, are still to come, so
  // the kill lands inside the run.
  await log(talk.page).getByText('It has a heroine.').waitFor()
  await talk.program.kill()

  await talk.start()
  await openAssistant(talk.page)
  const publish = { name: 'manage_template', args: { action: 'publish' } }
  // The components aren't sent again: what is published rests on those saved before the crash.
  talk.answers = [{ calls: [authorize] }, { calls: [publish] }, { text: ['It is in your library.'] }]
  await talk.page.getByRole('button', { name: 'Continue', exact: true }).click()
  await approval().click()
  await log(talk.page).getByText('It is in your library.').waitFor()
  const { items } = await talk.program.ask((api) => api.listTemplates({}))
  // The array has to match in length as well, so a second copy of the template would fail here.
  expect(items).toMatchObject([{ title: 'A letter held back' }])
})

test('a report goes while its run still works, and the novel made from it stays', async () => {
  const { page, program } = talk
  const read = (number: number) => ({
    name: 'read_research_source',
    args: { name: 'Quay', filter: { number } },
  })
  const analysis = { positioning: 'It waits.', cast: [{ name: 'Odile' }] }
  const report = (args: object) => ({ name: 'write_deconstruction_report', args })
  await page.getByRole('button', { name: 'New conversation' }).first().click()
  // Typed key by key instead of filled in at once, so that the field sees the command being
  // written.
  await messageField(page).pressSequentially('/deconstruct ')
  const chapters = ['Salt', 'Rope'].map((title) => ({
    title,
    text: `Odile counts the ${title} on the quay. `.repeat(9),
  }))
  const file = { name: 'Quay.epub', mimeType: 'application/epub+zip', buffer: bookOf(chapters) }
  await page.locator('[data-assistant-composer-area] input[type=file]').setInputFiles(file)
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  await messageField(page).getByRole('button', { name: 'Quay' }).waitFor()
  // Has to be set before Enter sends the question, or the run would begin without these steps.
  talk.answers = [
    { calls: [read(1), read(2)] },
    { calls: [report({ action: 'save_draft', title: 'Quay: why it waits', analysis })] },
    { calls: [report({ action: 'publish' })] },
    slowly('It is published.'),
  ]
  await page.keyboard.press('Enter')
  await log(page).getByText('It is published.').waitFor()

  const reports = (await program.ask((api) => api.listResearchCatalog({ kind: 'report' }))).items
  // The catalogue also holds the reports stored at the start, so this one is found by its label.
  const made = reports.find(({ label }) => label.startsWith('Quay')) as unknown as {
    reference: { reportId: string }
  }
  const novel = await program.ask((api) => api.createProject({ title: 'Tides' }))
  // Ties the novel to the report directly in storage, so that the deletion below meets a report
  // with a novel made from it.
  linkReport(talk.computer, made.reference.reportId, novel.id)
  await page.getByRole('link', { name: 'References', exact: true }).click()
  await page.getByRole('link', { name: 'Quay' }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  // Another entry has to show first. On a list that is still loading, a missing Quay would prove
  // nothing.
  await page.getByRole('link', { name: '盐路' }).waitFor()
  await page.getByRole('link', { name: 'Quay' }).waitFor({ state: 'detached' })
  const after = await program.ask(async (api) => ({
    runs: (await api.listAiAssistantRunSummaries()).map(({ status }) => status),
    novels: (await api.listProjects()).map(({ title }) => title),
  }))
  // Runs of the first test are listed too, so one cancelled run among them is enough, while the
  // novels have to match exactly.
  expect(after).toMatchObject({ runs: expect.arrayContaining(['cancelled']), novels: ['Tides'] })
  expect(after.runs).not.toContain('running')
})
