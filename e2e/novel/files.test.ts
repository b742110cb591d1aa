/*
 * Imports and exports novels through the API and checks that each result is whole or absent, also
 * when the program is killed on the way. An import has two steps: a preview that keeps the text
 * under a source id, and a commit that makes the novel from it. To kill at the right moment, the
 * tests watch the files in the data folder. Each killed program is replaced by a new one on the
 * same computer, which the following code then uses.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

const chaptersOf = (projectId: string) =>
  program.ask(
    async (api, id) =>
      (await api.listChapters({ projectId: id })).map(({ title, wordCount }) => [title, wordCount]),
    projectId,
  )

test('a manuscript is sent once, divided as its author wants, and becomes a novel', async () => {
  const { sourceId, titles } = await program.ask(async (api) => {
    const source = { format: 'txt', text: 'Before.\r\nTide 1\r\nRain and wind.\r\nTide 2\r\nSea.' } as const
    // The usual rules find no headings here and give a single chapter. The second preview sends
    // only the id and a pattern, and divides the same text into three.
    const usual = await api.importPreview({ source, language: 'en-US' })
    const again = await api.importPreview({
      sourceId: usual.sourceId,
      language: 'en-US',
      patternSource: '^Tide',
    })
    const divisions = [usual, again].map(({ chapters }) => chapters.map(({ title }) => title))
    return { sourceId: usual.sourceId, titles: divisions }
  })
  expect(titles).toEqual([['Opening'], ['Opening', 'Tide 1', 'Tide 2']])

  const division = { sourceId, language: 'en-US', patternSource: '^Tide' } as const
  const chapterEdits = [
    { title: 'Foreword', mergeWithPrevious: false },
    { title: 'One', mergeWithPrevious: false },
    { title: 'Two', mergeWithPrevious: true },
  ]
  // Three chapters were found, so two edits no longer fit and the commit is refused. The refusal
  // must leave the source in place, because the next commit uses the same id.
  const refusal = await program.ask(
    (api, input) => api.importCommit(input).catch(({ code, details }) => ({ code, details })),
    { ...division, title: 'Tides', chapterEdits: chapterEdits.slice(1) },
  )
  expect(refusal).toEqual({ code: 'VALIDATION_FAILED', details: { reason: 'outdated_preview' } })

  const novel = await program.ask((api, input) => api.importCommit(input), {
    ...division,
    title: 'Tides',
    chapterEdits,
  })
  // The chapter Two is joined to One and its title stays as text: three words of rain and wind,
  // then Two and Sea, make 5.
  expect(await chaptersOf(novel.projectId)).toEqual([
    ['Foreword', 1],
    ['One', 5],
  ])
  // The commit has used up the source, so its id is no longer known.
  const isForgotten = await program.ask(
    (api, input) => api.importPreview(input).catch(({ details }) => details),
    division,
  )
  expect(isForgotten).toEqual({ reason: 'outdated_preview' })
})

const walFiles = () =>
  readdirSync(computer.dataFolder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('app.sqlite-wal'))
    .map((name) => join(computer.dataFolder, name))

test('a program that is killed during an import has the novel whole or not at all', async () => {
  const chapters = 3000
  // What is written lies beside the database until all of it is there.
  const written = () => Math.max(...walFiles().map((file) => statSync(file).size))
  // The log may already hold earlier writes, so only its growth counts below.
  const before = written()
  // The answer never comes, because the program is gone.
  void program
    .ask(async (api, count) => {
      const text = Array.from(
        { length: count },
        (_, at) => `Chapter ${at + 1}\n${'Rain. '.repeat(200)}`,
      ).join('\n')
      const { sourceId, chapters: found } = await api.importPreview({
        source: { format: 'txt', text },
        language: 'en-US',
      })
      const chapterEdits = found.map(({ title }) => ({ title, mergeWithPrevious: false }))
      // Tells the test that the preview is over and the commit comes next.
      document.title = 'importing'
      await api.importCommit({ sourceId, language: 'en-US', title: 'The long one', chapterEdits })
    }, chapters)
    .catch(() => {})
  await program.page.waitForFunction(() => document.title === 'importing')
  // The chapters hold about 3.6 million characters of rain, so a growth of two million bytes shows
  // that much is written while more may still be to come.
  while (written() < before + 2_000_000) await new Promise((resolve) => setTimeout(resolve, 5))
  await program.kill()

  program = await computer.start()
  const counts = await program.ask(async (api) => {
    const found = (await api.listProjects()).filter(({ title }) => title === 'The long one')
    return Promise.all(found.map(async ({ id }) => (await api.listChapters({ projectId: id })).length))
  })
  // The list is empty if there is no such novel, and holds 3000 if it is whole. A novel with fewer
  // chapters matches neither.
  expect([[], [chapters]]).toContainEqual(counts)
})

/**
 * Node sets the exit code when a process ends by itself and the signal code when it is killed, so
 * both are null only while it runs.
 */
const isRunning = () => program.process.exitCode === null && program.process.signalCode === null

/** Exports the novel to the given file, as its author would, and answers what the page hears. */
async function exportTo(path: string, input: { projectId: string; format: 'txt' | 'docx' }) {
  // Not awaited, since the export cannot go on before the dialog below has been answered.
  const outcome = program.ask((api, wanted) => api.exportNovel(wanted), input)
  // The program may be killed meanwhile.
  outcome.catch(() => {})
  const dialog = program.page.getByRole('dialog')
  await dialog.getByRole('textbox', { name: 'Name' }).fill(path)
  await dialog.getByRole('button', { name: 'Save' }).click()
  const replace = dialog.getByRole('button', { name: 'Replace' })
  // The question about replacing comes only if the file exists. Without it the dialog just goes
  // away, so either one ends the wait.
  await replace.or(program.page.locator('html:not(:has(> host-dialog))')).first().waitFor()
  if (await replace.isVisible()) await replace.click()
  // Wrapped in an object, because an async function that returned the bare promise would make its
  // caller wait for the export itself.
  return { outcome }
}

test('an exported novel takes the place of an older file only when it is whole, and leaves nothing beside it', async () => {
  const projectId = await program.ask(async (api) => {
    const text = `${'Chapter\n'}${'Rain and wind. '.repeat(60)}\n`.repeat(4000)
    const division = { language: 'en-US', patternSource: '^Chapter$' } as const
    const { sourceId, chapters } = await api.importPreview({ source: { format: 'txt', text }, ...division })
    const chapterEdits = chapters.map(({ title }) => ({ title, mergeWithPrevious: false }))
    return (await api.importCommit({ sourceId, ...division, title: 'Weather', chapterEdits })).projectId
  })
  const path = join(computer.dataFolder, 'weather.txt')
  const { outcome } = await exportTo(path, { projectId, format: 'txt' })
  expect(await outcome).toEqual({ status: 'exported', filePath: path, chapterCount: 4000, format: 'txt' })
  const whole = readFileSync(path, 'utf8')
  // 4000 chapters with 60 sentences each.
  expect(whole.match(/Rain and wind/g)).toHaveLength(240_000)

  writeFileSync(path, 'older')
  const again = await exportTo(path, { projectId, format: 'txt' })
  let answer: unknown
  const note = (given: unknown) => void (answer = given)
  again.outcome.then(note, note)
  const isUnderWay = () => readdirSync(computer.dataFolder).some((name) => name.endsWith('.tmp'))
  // Looks every millisecond for the first sign of writing: a temporary file, a changed target or
  // an ended program. An answer without any of these means that there is nothing left to
  // interrupt.
  while (isRunning() && !isUnderWay() && readFileSync(path, 'utf8') === 'older') {
    if (answer) throw new Error('The export has ended without a file', { cause: answer })
    await new Promise((resolve) => setTimeout(resolve, 1))
  }
  await program.kill()
  expect(['older', whole]).toContain(readFileSync(path, 'utf8'))
  program = await computer.start()
  // A temporary file left by the kill has to be gone soon after the next start.
  await expect.poll(isUnderWay).toBe(false)
})
