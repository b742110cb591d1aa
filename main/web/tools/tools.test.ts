/*
 * Drives the web tools from end to end: scripted model answers call them in a real conversation,
 * while a fake browser supplies the pages. The tests change a page by changing a variable that the
 * browser reads at every visit, then look at the tool results, the database or the requests that
 * the model was sent. They cover reading on in long pages, stopping fruitless repeats, reports
 * that rest on web pages, and helpers that read for the assistant. The conversation in `talk` is
 * shared state, started anew before each test and ended after it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Answer, callOf, type ChatMessage, resultOf } from '../../../backend/models/index.ts'
import type { HiddenPage } from '../../../desktop/index.ts'
import type { PushedEvent } from '../../../shared/assistant/index.ts'
import { setPushTargets } from '../../ipc/index.ts'
import { fetchPublicUrl } from '../../network/index.ts'
import { createProject, upsertProjectInstructions } from '../../novel/index.ts'
import { getResearchReport, readPersonalReports } from '../../research/index.ts'
import { resetAccountCaches, runtimeShutdownRegistry } from '../../runtime/index.ts'
import { insertRows } from '../../runtime/migrations/database-at.ts'
import { skillsSubsystem } from '../../skills/index.ts'
import { subagentsSubsystem } from '../../subagents/index.ts'
import { ScriptedConversation } from '../../tools/scripted-conversation.ts'
import { connectWebBrowser, webSubsystem } from '../index.ts'

// Vitest lifts `vi.mock` above the imports, so the modules imported above already get these
// replacements, although the calls stand below them.
vi.mock(
  '../../research/measure/measure-in-thread.ts',
  () => import('../../research/measure/measured-here.ts'),
)

vi.mock('../pages/page-thread.ts', () => import('../pages/page-read-here.ts'))

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
})
afterEach(() => talk.end())

/** A browser for which the whole web is one page. */
function browserThatSees(read: () => string) {
  // Holds the last address visited. One page object serves every visit, so this is what tells the
  // answers for different addresses apart.
  let url = ''
  const page: HiddenPage = {
    status: 200,
    isQuiet: true,
    // Keeps the address exactly as asked for, so this browser never seems to be led elsewhere.
    // `void` turns the assignment into the undefined that the type wants.
    visit: async (address) => void (url = address),
    // `read` runs at each evaluation, not once, which is how a test can alter the page between two
    // calls.
    evaluate: async () => ({ url, html: read() }),
    close: async () => {},
  }
  const browser = {
    openHiddenPage: async () => page,
    closeHiddenPages: async () => {},
    userAgent: async () => '',
  }
  // Connecting returns the function that disconnects. Handing it to `onTestFinished` keeps this
  // browser from reaching the next test, even when an assertion fails.
  onTestFinished(connectWebBrowser({ browser }))
}

/**
 * `useBrowser` is on by default, so that the pages come from the fake browser; `args` is spread
 * after it and could override it.
 */
const fetch = (args: object) => [{ name: 'web_fetch', args: { useBrowser: true, ...args } }]
type Found = { pages: Record<string, unknown>[]; totalFetched: number }

test('a long page is read on from where it ended, as long as it is the same page', async () => {
  const stages: string[] = []
  // Collects the stage of the rows from each push of news, joined into one string per push, so
  // that the order of the stages can be checked afterwards.
  setPushTargets(() => [
    {
      push(_channel, payload) {
        // A push may come without a payload, hence the empty object; the cast proves nothing, so
        // the type is tested before the value is used.
        const { type, value } = (payload ?? {}) as Extract<PushedEvent, { type: 'news' }>
        if (type === 'news')
          stages.push((value as { rows: { stage: string }[] }).rows.map(({ stage }) => stage).join())
      },
    },
  ])
  // The push targets are set for the whole process, so they are emptied again when the test ends.
  onTestFinished(() => setPushTargets(() => []))
  // One thousand characters more than a single read returns here, so that exactly one continuation
  // is needed.
  let text = '灯'.repeat(7000)
  browserThatSees(() => `<title>Lamps</title><p>${text}`)
  const urls = ['https://lamps.com/']
  const [first] = (await talk.call(fetch({ urls }))) as unknown as Found[]
  const [page] = first!.pages
  expect(page).toMatchObject({
    status: 'success',
    title: 'Lamps',
    start: 0,
    totalChars: 7000,
    nextOffset: 6000,
  })
  expect(page!.text).toHaveLength(6000)
  // Only the first and the last stage are fixed; what is pushed between them is left open.
  expect([stages[0], stages.at(-1)]).toEqual(['queued', 'success'])
  const cursor = page!.nextCursor
  // The cursor alone says where to go on: no offset is passed, and the read starts at 6000 and
  // covers the last 1000 characters.
  const [rest] = (await talk.call(fetch({ urls, cursor }))) as unknown as Found[]
  expect(rest!.pages[0]).toMatchObject({ start: 6000, hasMore: false, nextCursor: null })
  // The same cursor is used again, but the text it was made for is gone. The tool must refuse it,
  // as position 6000 would mean nothing in the new page.
  text = 'Another page'
  const [stale] = (await talk.call(fetch({ urls, cursor }))) as unknown as Found[]
  expect(stale!.pages[0]).toMatchObject({
    errorCode: 'invalid-input',
    error: 'Continuation no longer matches this page. Read it again from offset 0.',
  })
})

test('eight pages in Chinese reach the model as they are', async () => {
  browserThatSees(() => `<p>${'灯'.repeat(7000)}`)
  const urls = Array.from({ length: 8 }, (_, index) => `https://lamps-${index}.com/`)
  const [found] = (await talk.call(fetch({ urls }))) as unknown as Found[]
  // Each page has 7000 characters, but eight of them share one answer, so each is cut to the same
  // 1920, or 15360 together. Equal lengths show that no page is shortened at the cost of another.
  expect(found!.pages.map(({ text }) => (text as string).length)).toEqual(urls.map(() => 1920))
})

test('a model that goes on asking for what cannot be read is stopped, whichever place of the page it names', async () => {
  // The four addresses differ only in a fragment or a space at the end, so they all name the same
  // page. If they counted as different calls, the model could go on for ever by changing the
  // fragment.
  const calls = ['', '#pay', ' ', '#oil'].map((end) => [
    { name: 'web_fetch', args: { urls: [`http://192.168.0.1/${end}`] } },
  ])
  const answers = await talk.call(...calls)
  // The first refusal is an error of one page inside a normal answer; after repeats the last call
  // as a whole gets an error code instead.
  expect(answers[0]).toMatchObject({ pages: [{ errorCode: 'blocked-url' }], totalFetched: 0 })
  expect(answers.at(-1)).toMatchObject({ code: 'tool_progress_blocked' })
  browserThatSees(() => '<p>Fifty pounds a year.')
  // This page can be read, and still the fifth request for it is stopped; the four before it carry
  // no error code.
  const places = ['', '#pay', '#oil', '#wicks', '#boats'].map((end) =>
    fetch({ urls: [`https://lamps.com/${end}`] }),
  )
  const again = await talk.call(...places)
  expect(again.map(({ code }) => code)).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
    'tool_progress_blocked',
  ])
})

test('that holds, too, where nothing of a book may be stored', async () => {
  await talk.database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
  // A private address, which is refused before anything is loaded, so this test needs no browser.
  const lost = { calls: [{ name: 'web_fetch', args: { urls: ['http://192.168.0.1/1'] } }] }
  // The same call is made four times and the fourth must be blocked, as in an ordinary
  // conversation. The text after it lets the turn end normally.
  await talk.send('/deconstruct https://tides.com/1', lost, lost, lost, lost, { text: ['Lost.'] })
  expect(await talk.settled()).toBe('completed')
  expect(talk.results().at(-1)).toMatchObject({ code: 'tool_progress_blocked' })
})

test('after a change of accounts the web can be read again', async () => {
  const closeHiddenPages = vi.fn(async () => {})
  const browser = { openHiddenPage: vi.fn(), closeHiddenPages, userAgent: async () => '' }
  onTestFinished(connectWebBrowser({ browser }))
  // A private address serves as a probe that needs no network: the error code alone tells whether
  // the reader is closed or is judging addresses again.
  const asking = () => fetchPublicUrl('http://192.168.0.1/')
  await webSubsystem.closePublicWebReader!()
  expect(closeHiddenPages).toHaveBeenCalled()
  // While the reader is closed the request fails as a network error, before the address itself is
  // judged.
  await expect(asking()).rejects.toMatchObject({ code: 'NETWORK_FAILED' })
  webSubsystem.renewPublicWebTransport!()
  // The address is still refused, but now for what it is, which shows that the reader works again.
  await expect(asking()).rejects.toMatchObject({ code: 'BLOCKED_ADDRESS' })
})

test('a book that is read on the web gets its report, which rests on the pages as they are now', async () => {
  await talk.database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
  let words = 'Nobody on the quay asked why the ferry had come without its lamp.'
  browserThatSees(() => `<title>Tide</title><p>${words}`)
  const report = (args: object) => ({ name: 'write_deconstruction_report', args })
  // The quotation has the form of a Markdown quote with its page named below it. The tests rely on
  // publishing to compare such a quotation with the text that was read.
  const draft = (quoted: string) =>
    report({ action: 'save_draft', title: 'Tide', analysis: { plot: `> ${quoted}\n>\n> — Page 1` } })
  const read = (...names: string[]) => fetch({ urls: names.map((name) => `https://tides.com/${name}`) })
  // Keeps the old sentence, since `words` is given a new one before the second turn.
  const first = words
  await talk.send(
    '/deconstruct https://tides.com/1',
    { calls: read('1', '2') },
    { calls: [draft(first)] },
    { text: ['On.'] },
  )
  expect(await talk.settled()).toBe('completed')
  // Shorter: what was read of the old text would reach beyond it.
  words = 'The ferry came at night, and all stood there with lamps.'
  // The second turn reads both pages again and then tries to publish the old draft, whose
  // quotation is no longer on the page. Only after a new draft with the present words does
  // publishing succeed.
  await talk.send(
    'Go on',
    { calls: read('1', '2') },
    { calls: [report({ action: 'publish' })] },
    { calls: [draft(words)] },
    { calls: [report({ action: 'publish' })] },
    { text: ['Done.'] },
  )
  expect(await talk.settled()).toBe('completed')
  // The last four results belong to the second turn: the pages, the refused publishing, the new
  // draft as revision 2, and the report.
  expect(talk.results().slice(-4)).toMatchObject([
    { pages: [{ readSpanId: expect.any(String) as string }, {}] },
    { code: 'QUOTATION_MISMATCH' },
    { revision: 2 },
    { status: 'committed' },
  ])
  const [made] = talk.database.read(readPersonalReports)
  expect(talk.database.read((db) => getResearchReport(db, made!.id))?.snapshot.scope).toMatchObject({
    readPages: 2,
    fullyReadPages: 2,
    knownChapters: 0,
  })
  // The serialized database is searched as raw bytes, so the old sentence would be found in any
  // table, and even in a freed page that no query returns.
  const file = talk.database.read((db) => db.serialize())
  expect(file.includes('without its lamp')).toBe(false)
})

test('whoever reads on in a long page that has changed meanwhile hears that its beginning is to be read again', async () => {
  await talk.database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
  // The counter goes up whenever the page is evaluated, so every fresh load has another ending
  // while the long text before it stays the same.
  let visitors = 1
  browserThatSees(
    () => `<title>Tide</title><p>${'The ferry came at night. '.repeat(400)}<p>Visitors: ${visitors++}`,
  )
  // The repeated sentence has 25 characters, so 400 of them make 10000. A read from 0 ends at
  // 6000, and a second one from there reaches the end with the counter.
  const part = (offset: number) => ({ calls: fetch({ urls: ['https://tides.com/1'], offset }) })
  await talk.send('/deconstruct https://tides.com/1', part(0), part(6000), { text: ['So far.'] })
  expect(await talk.settled()).toBe('completed')
  // Gives one word or warning per tool result, over all turns so far; that is why the check after
  // the second turn takes only the last two.
  const warnings = () =>
    talk.results().map((found) => (found as unknown as Found).pages[0]?.evidenceWarning ?? 'none')
  expect(warnings()).toEqual(['none', 'none'])
  // Up to here both parts were accepted without a warning. After the caches are emptied the page
  // is loaded anew with another counter, and the first part brings the warning about the change.
  resetAccountCaches()
  await talk.send('Go on', part(0), part(6000), { text: ['So far.'] })
  expect(await talk.settled()).toBe('completed')
  // The warning comes with the part from offset 0 and not again with the next one, as the
  // beginning has just been read anew by then.
  expect(warnings().slice(-2)).toEqual([expect.stringContaining('changed'), 'none'])
})

test('each page counts for its own book, of several that are unfinished', async () => {
  await talk.database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
  browserThatSees(() => '<title>Tide</title><p>Nobody on the quay asked why.')
  const read = (url: string) => ({ calls: fetch({ urls: [url] }) })
  const inspect = { calls: [{ name: 'write_deconstruction_report', args: { action: 'inspect' } }] }
  // Every turn ends with the same text and must complete before the next begins, so the tool
  // results stand in the order of the calls below.
  const say = async (words: string, ...answers: ScriptedConversation['answers']) => {
    await talk.send(words, ...answers, { text: ['So far.'] })
    expect(await talk.settled()).toBe('completed')
  }
  // Starts the first of two books on the same site. Neither is published, so from the next turn on
  // each page has to be assigned to the right one.
  await say('/deconstruct https://tides.com/1', inspect, read('https://tides.com/1'))
  // So long that its words are not stored.
  const wish = 'I want to know why nobody puts it down. '.repeat(30)
  await say(`/deconstruct https://tides.com/keys/1 ${wish}`, inspect, read('https://tides.com/keys/1'))
  // The second chapter is asked for before the first has been read again in this turn, which is
  // what brings the warning checked below.
  await say('Go on with the keys', read('https://tides.com/keys/2'), read('https://tides.com/keys/1'))
  // Differs from the address used before in its scheme, the `www` and the final slash, but must
  // count as the same page and not as a third one.
  await say('And on', read('http://www.tides.com/keys/1/'), read('https://tides.com/keys/2'))
  // Two results of the last turn and one of the turn before it come after this one, so it is the
  // first read of `keys/2`.
  expect(talk.results().at(-4)).toMatchObject({
    pages: [{ evidenceWarning: expect.stringContaining('a page of it that was read before') as string }],
  })
  await say('Look at the draft on https://tides.com/1.', inspect)
  expect(talk.results().at(-1)).toMatchObject({ publishedReportId: null })
  // One row per book, the one with fewer pages first: a single page for the first book, two for
  // the other. The page that was read under two spellings appears once, with the later one.
  const pages = talk.database.read((db) =>
    db
      .prepare(
        `SELECT group_concat(actual_url, ' ') FROM deconstruction_acquired_chapters GROUP BY task_id
         ORDER BY count(*)`,
      )
      .pluck()
      .all(),
  )
  expect(pages).toEqual(['https://tides.com/1', 'http://www.tides.com/keys/1/ https://tides.com/keys/2'])
})

test('a page that leads elsewhere or is gone blocks no report, and lost texts are asked for by their addresses', async () => {
  await talk.database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
  const words = new Map([
    ['https://tides.com/1', 'Nobody on the quay asked why.'],
    ['https://tides.com/2', 'The widow counted her keys.'],
    ['https://tides.com/3', 'It rained.'],
  ])
  // Maps an address to the one where the browser ends up. At first only the plain `http` form of
  // page 1 is led on; the test adds page 2 later.
  const moved = new Map([['http://tides.com/1', 'https://tides.com/1']])
  let url = ''
  const page: HiddenPage = {
    status: 200,
    isQuiet: true,
    // Unlike the helper at the top, this browser may report another address than the one it was
    // sent to, as after a redirect.
    visit: async (address) => void (url = moved.get(address) ?? address),
    // An address without words gives a page with a title and no text, which stands for a page that
    // is gone.
    evaluate: async () => ({ url, html: `<title>Tide</title><p>${words.get(url) ?? ''}` }),
    close: async () => {},
  }
  const browser = {
    openHiddenPage: async () => page,
    closeHiddenPages: async () => {},
    userAgent: async () => '',
  }
  onTestFinished(connectWebBrowser({ browser }))
  // Makes a call of its own for every address, all in one model answer, instead of one call with
  // several addresses.
  const read = (...urls: string[]) => ({ calls: urls.flatMap((one) => fetch({ urls: [one] })) })
  const report = (args: object) => ({ calls: [{ name: 'write_deconstruction_report', args }] })
  const draft = { action: 'save_draft', title: 'Tide', analysis: { plot: 'She counts.' } }
  await talk.send(
    '/deconstruct http://tides.com/1',
    read('http://tides.com/1', 'https://tides.com/2', 'https://tides.com/3'),
    report(draft),
    { text: ['So far.'] },
  )
  expect(await talk.settled()).toBe('completed')
  // Emptying the caches loses the texts read in the first turn, so the report has to ask for its
  // pages again.
  resetAccountCaches()
  // Page 1 no longer has any text, and page 2 now leads to page 3. Neither can give back what was
  // read there before.
  words.delete('https://tides.com/1')
  moved.set('https://tides.com/2', 'https://tides.com/3')
  await talk.send(
    'Go on',
    report({ action: 'inspect' }),
    read('http://tides.com/1', 'https://tides.com/2'),
    report({ action: 'publish' }),
    { text: ['Done.'] },
  )
  expect(await talk.settled()).toBe('completed')
  // The raw answer of the inspection is searched for its field name. It must list the address that
  // was first asked for, `http` for page 1, and not the one it led to, so that the model can
  // repeat its own call.
  const asked = talk.toolAnswers().find((answer) => answer.includes('readAgainBeforePublishing'))
  for (const address of ['http://tides.com/1', 'https://tides.com/2']) expect(asked).toContain(address)
  expect(talk.results().at(-1)).toMatchObject({ status: 'committed' })
  const [made] = talk.database.read(readPersonalReports)
  // Three pages were read in the first turn, but only one counts in the report. The missing ones
  // lower the scope and do not stop the publishing.
  expect(talk.database.read((db) => getResearchReport(db, made!.id))?.snapshot.scope).toMatchObject({
    readPages: 1,
  })
})

test('a page that is not reached for a moment still supports the report', async () => {
  await talk.database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
  let words = 'Nobody on the quay asked why the ferry had come without its lamp.'
  browserThatSees(() => `<title>Tide</title><p>${words}`)
  const read = { calls: fetch({ urls: ['https://tides.com/1'] }) }
  const report = (args: object) => ({ calls: [{ name: 'write_deconstruction_report', args }] })
  // The text is put together while `words` still holds the sentence, so emptying the variable
  // later does not touch the quotation.
  const analysis = { plot: `> ${words}\n>\n> — Page 1` }
  const save = report({ action: 'save_draft', title: 'Tide', analysis })
  await talk.send('/deconstruct https://tides.com/1', read, save, { text: ['On.'] })
  expect(await talk.settled()).toBe('completed')
  // An empty page counts as a failed read. Unlike in the test before, the caches are kept, and the
  // quotation still passes on what was read in the first turn.
  words = ''
  await talk.send('Go on', read, report({ action: 'publish' }), { text: ['Done.'] })
  expect(await talk.settled()).toBe('completed')
  expect(talk.results().slice(-2)).toMatchObject([{ pages: [{ status: 'error' }] }, { status: 'committed' }])
})

test('in a novel a helper reads the web, and hears nothing of the book', async () => {
  // `afterEach` ends only the conversation that `talk` holds at that time, so the default one is
  // ended here before it is replaced.
  await talk.end()
  // The callback runs on the database of the new conversation and returns the scope it is to have,
  // here a project with a title and instructions that must not reach the helper.
  talk = await ScriptedConversation.start(async (database) => {
    const projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides', language: 'en-US' })
      upsertProjectInstructions(db, { projectId: id, content: 'No dreams.' })
      return id
    })
    return { scopeType: 'project', projectId }
  })
  // Passed as a function, so the database is looked up when it is needed and not fixed at
  // registration.
  subagentsSubsystem.registerAiAssistantHandlers!(() => talk.database)
  // Sessions of helpers live outside `talk`, so they are disposed of separately when the test
  // ends.
  onTestFinished(() => runtimeShutdownRegistry.disposeSessions())
  browserThatSees(() => `<p>Fifty pounds a year.`)
  const brief = 'What did a lighthouse keeper earn in 1880?'
  const read = { urls: ['https://lamps.com/'], useBrowser: true }
  // Each side has its own queue of answers. Assistant and helper run side by side and their
  // requests may arrive in either order, so one common list would hand answers to the wrong side.
  const says: Record<string, Answer[]> = {
    helper: [callOf('web_fetch', read), { text: ['£50: https://lamps.com/'] }],
    assistant: [
      callOf('spawn_subagent', { instructions: brief, profile: 'web_research' }),
      callOf('wait_for_subagents', { ids: [resultOf('spawn_subagent.subagentId')] }),
      { text: ['£50.'] },
    ],
  }
  // The sentence comes from the message of the user, so every request of the assistant contains
  // it. A helper is recognised by its absence, which relies on the brief not repeating it.
  const isHelper = (messages: readonly ChatMessage[]) =>
    !JSON.stringify(messages).includes('Odile is a keeper')
  const speak = (messages: readonly ChatMessage[]) =>
    says[isHelper(messages) ? 'helper' : 'assistant']!.shift()!
  // Five requests are expected, two from the helper and three from the assistant, and each is
  // answered by the same function from the right queue.
  await talk.send('Odile is a keeper. What does she earn?', speak, speak, speak, speak, speak)
  expect(await talk.settled()).toBe('completed')
  const asked = talk.server.requests.filter(({ messages }) => isHelper(messages))
  // Fixes the number first, as the loop below would pass without checking anything if no request
  // were found.
  expect(asked).toHaveLength(2)
  for (const { messages, body } of asked) {
    const words = JSON.stringify(messages)
    // The brief must be there, while the title, the instructions of the project and the words of
    // the user must not. Checking both at once shows which one failed.
    expect([words.includes(brief), /Tides|No dreams|Odile/.test(words)]).toEqual([true, false])
    const { tools } = body as { tools: { function: { name: string } }[] }
    // The list is compared whole and in order, so any further tool offered to a helper, such as
    // one that reads the novel, makes the test fail.
    expect(tools.map((tool) => tool.function.name)).toEqual([
      'web_search',
      'web_fetch',
      'message_subagent',
      'submit_subagent_report',
      'read_tool_result',
    ])
  }
  // The last request is the one in which the assistant has waited for the helper, so its messages
  // must carry the helper's answer.
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toContain('£50: https://lamps.com/')
})

test('a helper reads pages of a book for the report on it, and neither they nor a brief that repeats the book are stored', async () => {
  await talk.database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
  subagentsSubsystem.registerAiAssistantHandlers!(() => talk.database)
  onTestFinished(() => runtimeShutdownRegistry.disposeSessions())
  const pages = [
    'Nobody on the quay asked why the ferry had come without its lamp.',
    'The widow counted her seventeen keys twice before she opened the door to the sea.',
  ]
  // Pages are given out by the order of reading, not by address: the first evaluation gets the
  // first text and all later ones the second. The assistant therefore has to read before a helper
  // is sent out.
  let reads = 0
  browserThatSees(() => `<title>Tide</title><p>${pages[Math.min(1, reads++)]}`)
  const read = (name: string) =>
    callOf('web_fetch', { urls: [`https://tides.com/${name}`], useBrowser: true })
  const report = (args: object) => callOf('write_deconstruction_report', args)
  // Quotes the second page, which only the helper reads, so publishing can succeed only if that
  // reading counts for the report of the assistant.
  const plot = `> ${pages[1]}\n>\n> — Page 2`
  const sendOut = (instructions: string) =>
    callOf('spawn_subagent', { instructions, profile: 'web_research' })
  // The first brief repeats the text of a page and is refused, so only the second starts a helper.
  // Publishing is tried twice, before and after waiting for the helper, and must fail the first
  // time.
  const says: Record<string, Answer[]> = {
    helper: [
      read('2'),
      callOf('submit_subagent_report', { status: 'complete', conclusion: 'She is careful.' }),
      { text: ['Done.'] },
    ],
    assistant: [
      read('1'),
      sendOut(`What comes behind this? ${pages[0]}`),
      sendOut('Read the second page.'),
      report({ action: 'save_draft', title: 'Tide', analysis: { plot } }),
      // What the helper has read by now counts once its own report was heard.
      { ...report({ action: 'publish' }), pauseMs: 300 },
      callOf('wait_for_subagents', { ids: [resultOf('spawn_subagent.subagentId')] }),
      report({ action: 'publish' }),
      { text: ['Published.'] },
    ],
  }
  const heard: string[] = []
  const speak = (messages: readonly ChatMessage[]) => {
    // The command of the user stands only in the conversation of the assistant, so a request
    // without it comes from the helper.
    const isHelper = !JSON.stringify(messages).includes('/deconstruct')
    // Notes the latest tool answer at each request of the assistant. The first request has none
    // yet, so `heard[1]` answers the first call, `heard[2]` the refused brief and `heard[5]` the
    // first attempt to publish.
    if (!isHelper) heard.push(JSON.stringify(messages.findLast(({ role }) => role === 'tool')))
    return says[isHelper ? 'helper' : 'assistant']!.shift()!
  }
  await talk.send('/deconstruct https://tides.com/1', ...Array.from({ length: 12 }, () => speak))
  expect(await talk.settled()).toBe('completed')
  expect(heard[2]).toContain('NOT_STORABLE')
  expect(heard[5]).toContain('QUOTATION_MISMATCH')
  const [made] = talk.database.read(readPersonalReports)
  const { snapshot } = talk.database.read((db) => getResearchReport(db, made!.id))!
  expect(snapshot.scope).toMatchObject({ readPages: 2, fullyReadPages: 2 })
  // The published report may quote the book, and here it does. It is removed so that the search
  // below finds only what was stored elsewhere.
  await talk.database.writeTransaction((db) => db.prepare('DELETE FROM research_reports').run())
  const stored = talk.database.read((db) => {
    // Takes the tables from the schema itself instead of a fixed list, so a table added later is
    // searched as well.
    const tables = db.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all() as string[]
    return JSON.stringify(tables.map((name) => db.prepare(`SELECT * FROM "${name}"`).all()))
  })
  for (const words of ['without its lamp', 'seventeen keys']) expect(stored).not.toContain(words)
})

test('a book on the web that an earlier version has half read goes on where its notes end', async () => {
  // Writes the state of a half-read book straight into the tables: two chapters are known, the
  // first has a completed unit with a note, and the second has none.
  await talk.database.writeTransaction((db) => {
    skillsSubsystem.seedBundledAgentSkills!(db)
    const url = 'https://tides.com/'
    // Fields that the rows have in common; each row adds its own id and place below.
    const unit = { task_id: 'task', input_hash: 'h', start_offset: 0, end_offset: 40, title: 'Ebb' }
    const chapter = { task_id: 'task', status: 'acquired' }
    insertRows(db, {
      deconstruction_tasks: [
        {
          id: 'task',
          create_intent_id: 'task',
          request_hash: 'h',
          config_json: JSON.stringify({ title: 'Tide', source: { kind: 'web', url } }),
          config_hash: 'h',
          status: 'interrupted',
          phase: 'analysis',
          queue_order: 0,
          agent_session_id: talk.sessionId,
        },
      ],
      research_run_owners: [
        { task_id: 'task', session_id: talk.sessionId, run_id: '', source_key: `web:${url}` },
      ],
      deconstruction_acquisitions: [
        { task_id: 'task', state: 'frozen', original_url: url, actual_url: url, adapter_version: 'a' },
      ],
      deconstruction_acquired_chapters: [
        { ...chapter, id: 'one', ordinal: 0, title: 'Ebb', original_url: `${url}1` },
        { ...chapter, id: 'two', ordinal: 1, title: 'Flood', original_url: `${url}2` },
      ],
      deconstruction_units: [
        { ...unit, id: 'a', unit_key: 'a', chapter_id: 'one', ordinal: 0, status: 'completed' },
      ],
      deconstruction_notes: [
        { id: 'n', task_id: 'task', unit_id: 'a', attempt_id: 'a', content_json: '{"summary":"She waits."}' },
      ],
    })
  })
  // Empty at first, so the first attempt to read the second chapter finds a page without text.
  let words = ''
  browserThatSees(() => `<title>Flood</title><p>${words}`)
  await talk.send(
    'Read your research notes on “Tide” and go on with the book.',
    { calls: fetch({ urls: ['https://tides.com/2'] }) },
    () => {
      // Runs only when the model is asked for its second answer, after the first fetch is done.
      // From here on the page has words, so the later fetch succeeds.
      words = 'The widow counted her seventeen keys.'
      return callOf('read_document', { kind: 'research-notes', name: 'Tide' })
    },
    { calls: [{ name: 'read_skill', args: { names: ['deconstruct'] } }] },
    { calls: fetch({ urls: ['https://tides.com/2'] }) },
    { text: ['Done.'] },
  )
  expect(await talk.settled()).toBe('completed')
  // Takes the second and fourth of the answers: the notes, and the fetch that followed them. The
  // failed fetch and the skill are passed over.
  const [, notes, , page] = talk.toolAnswers()
  expect(notes).toContain('web_fetch')
  // In the raw answer a line break is still written as an escape, so `\W+n` stands for its
  // backslashes and the letter after them. The pattern also fixes the order: the finished chapter
  // first, then the one still to read.
  expect(notes).toMatch(
    /Read last:\W+nEbb: https:\/\/tides.com\/1\W+n\W+nNot read yet:\W+nFlood: https:\/\/tides.com\/2/,
  )
  expect(page).toContain('readSpanId')
  const read = 'SELECT id FROM deconstruction_acquired_chapters WHERE reading_unit = ?'
  // Only the second chapter is marked as read by page, and it keeps the id it was inserted with.
  // The reading has thus been added to the known chapter instead of making a new row.
  expect(talk.database.read((db) => db.prepare(read).pluck().all('page'))).toEqual(['two'])
})
