/*
 * Plays scripted conversations in which the assistant finds and reads official reports and
 * templates, against a test cloud in place of the service. The tests share one conversation and
 * its database, which are set up once, so what one test leaves behind is there for the next.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { loadToolGroups } from '../../assistant/record/index.ts'
import { ScriptedConversation } from '../../tools/scripted-conversation.ts'
import '../index.ts'
import { listOfficialBooks } from './directory.ts'
import { openOfficialReport } from './pairs.ts'

/**
 * Vitest lifts vi.mock above the imports, so its factory needs a variable that is hoisted too. The
 * transport is filled in once the cloud has started, and is read at each call.
 */
const here = vi.hoisted(() => ({ transport: undefined as unknown }))
vi.mock('../../shell/index.ts', async (original) => ({
  ...(await original<object>()),
  authService: () => ({
    resolveTransports: () => ({ main: here.transport }),
    callProtected: (call: () => Promise<unknown>) => call(),
  }),
}))

let cloud: TestCloud
let talk: ScriptedConversation
beforeAll(async () => {
  cloud = await TestCloud.start()
  here.transport = cloud.connect()
  talk = await ScriptedConversation.start()
  await talk.database.writeTransaction((db) => loadToolGroups(db, talk.sessionId, ['research']))
})
afterAll(async () => {
  await talk.end()
  await cloud.stop()
})

test('the assistant finds an official report, and reads just the edition that its author has agreed to', async () => {
  const [found] = await talk.call([{ name: 'list_research', args: { query: 'austen', language: 'en-US' } }])
  const { items, cloudStatus } = found as { items: { read: object }[]; cloudStatus: string }
  expect(cloudStatus).toBe('available')
  // The arguments come from the list's own answer, with just the section added, so this also shows
  // that what the one tool hands out is accepted by the other.
  const read = { ...items[0]!.read, section: 'recipe' }
  await talk.call([{ name: 'read_research_report', args: read }])
  const { title, path } = await talk.proposal()
  expect([title, path]).toEqual(['Persuasion', expect.stringContaining('/official/reports/')])
  // The report's text comes back after the proposal has been accepted.
  await talk.decide(true)
  expect(talk.toolAnswers().at(-1)).toContain('Put both into one room')
})

test('an official report that a message points at is read without a question', async () => {
  const { books } = await listOfficialBooks(talk.database)
  const book = books.find(({ reportLanguage }) => reportLanguage === 'zh-CN')!
  const { report } = await openOfficialReport(talk.database, book)
  talk.references = [{ type: 'research_report', reportId: report.id, sectionId: 'body', label: report.title }]
  await talk.send(
    'How does it begin?',
    (messages) => {
      // The arguments are JSON within messages that are turned into JSON once more, so their
      // quotes carry a backslash that has to go before parsing.
      const [, args = ''] = /read_research_report: (\{.*?\})\. Sections/.exec(JSON.stringify(messages))!
      return {
        calls: [{ name: 'read_research_report', args: JSON.parse(args.replaceAll('\\"', '"')) as object }],
      }
    },
    { text: ['So.'] },
  )
  expect(await talk.settled()).toBe('completed')
  expect(talk.toolAnswers().at(-1)).toContain('该说的话八年前就说完了')
  // The conversation is shared, so the next test would otherwise still point at this report.
  talk.references = []
})

test('it reads an official template by its title, in the language of the conversation', async () => {
  await talk.call([{ name: 'read_template', args: { name: 'The last boat' } }])
  await talk.decide(true)
  expect(talk.toolAnswers().at(-1)).toContain('The clock speaks first')
})
