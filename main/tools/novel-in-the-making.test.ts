/*
 * Lets a scripted model make novels through tool calls and checks what the database, the pushed
 * news and the model's requests hold afterwards. In these tests send starts a run with its
 * answers, one for each request, settled gives the state in which it comes to rest, and decide
 * answers a waiting call, after which the run goes on with talk.answers. The conversation is
 * started anew before each test and ended after it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { callOf, resultOf, startModelServer } from '../../backend/models/index.ts'
import { SKILL_L1_BUDGET_CHARS } from '../../shared/skills/index.ts'
import { setPushTargets } from '../ipc/index.ts'
import {
  getProjectInstructions,
  listChapters,
  listProjects,
  requireChapterDocumentService,
} from '../novel/index.ts'
import { activateSkillForProject, listBoundSkillRowIds, skillsSubsystem } from '../skills/index.ts'
import { listAssets } from '../story/index.ts'
import { answerPlans } from './plans/requests.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
  // Auto lets calls such as the first create_project run without a decision. Some wait even so, as
  // the skill, the pitch and the second novel do below.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(() => talk.end())

const DONE = { text: ['Done.'] }
const OVERVIEW = 'A ferry town, and who leaves it.'
const novel = (title: string) =>
  callOf('create_project', { title, genre: 'Mystery', description: 'A ferry town.' })
const write = (kind: string, name: string, content: string) =>
  callOf('replace_document', { kind, name, content })

test('a novel made by the assistant has no length that nobody chose', async () => {
  await talk.send('Go', novel('Tides'), DONE)
  await talk.settled()
  expect(talk.database.read(listProjects)).toMatchObject([{ estimatedWordCount: 0 }])
})

test('a style that finds no room beside the other skills leaves no novel behind, and nobody is asked about it', async () => {
  await talk.database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  const args = { title: 'Tides', genre: 'Mystery', style: 'style-plain-realism' }
  await talk.send('Go', callOf('create_project', args))
  expect(await talk.settled()).toBe('waiting_user')
  // The room goes away between the request and the decision: one description as long as the whole
  // budget leaves none for the style when the approved call runs.
  await talk.database.writeTransaction((db) =>
    db
      .prepare("UPDATE agent_skills SET description = ? WHERE name = 'prose-craft'")
      .run('x'.repeat(SKILL_L1_BUDGET_CHARS)),
  )
  // The model repeats the call, still in manual mode. Had the author been asked again, decide
  // would end in waiting_user; completed shows that the refusal came first.
  talk.answers = [callOf('create_project', args), DONE]
  expect(await talk.decide(true)).toBe('completed')
  const refused = {
    code: 'STYLE_UNAVAILABLE',
    message: expect.stringMatching(/\d+\/8000 .*NOT created. Retry without style/) as string,
  }
  expect(talk.results()).toMatchObject([refused, refused])
  expect(talk.database.read(listProjects)).toEqual([])
})

test('a conversation gives the novel that it has made a style of its own', async () => {
  const style = { name: 'salt', description: 'Short sentences.', body: 'No weather.', projectStyle: true }
  const create = callOf('manage_skill', { action: 'create', ...style })
  // The same call stands before and after the novel is made: the first is refused with
  // PROJECT_REQUIRED, the second waits for a decision.
  await talk.send('Go', create, novel('Tides'), create)
  expect(await talk.settled()).toBe('waiting_user')
  expect(talk.results()[0]).toMatchObject({ code: 'PROJECT_REQUIRED' })
  talk.answers = [DONE]
  expect(await talk.decide(true)).toBe('completed')
  const [{ id: projectId } = { id: '' }] = talk.database.read(listProjects)
  expect(talk.database.read((db) => listBoundSkillRowIds(db, projectId))).toHaveLength(1)
})

test('a conversation that has made a novel has the skills and commands to write it, and none before', async () => {
  await talk.database.writeTransaction((db) => skillsSubsystem.seedBundledAgentSkills!(db))
  skillsSubsystem.registerAgentSkillHandlers!(() => talk.database)
  const offered = async () => {
    const commands = await talk.ask('agentSkillListInvocableCommands', { sessionId: talk.sessionId })
    return commands.map(({ name }) => name)
  }
  expect(await offered()).not.toContain('chapter-plan')
  const read = callOf('read_skill', { names: ['implement-chapter-plan'] })
  // The skill is read before the novel exists, so this first result is a refusal. The identical
  // call in the next message succeeds.
  await talk.send('A novel', read, novel('Tides'), DONE)
  await talk.settled()
  expect(await offered()).toEqual(expect.arrayContaining(['chapter-plan', 'create-novel']))
  await talk.send('/chapter-plan for chapter 1', read, DONE)
  await talk.settled()
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // The last message is the model's answer, so the one before it is the author's, which keeps the
  // command it began with.
  expect(messages.at(-2)!.commandInvocation).toMatchObject({ slug: 'chapter-plan' })
  const answers = talk.results()
  expect(answers[0]).toMatchObject({ code: 'SKILL_UNAVAILABLE' })
  expect(answers.at(-1)).toMatchObject({
    items: [{ name: 'implement-chapter-plan', body: expect.anything() }],
  })
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toContain('- chapter-plan')
})

test.each([
  ['refused', false],
  ['made', true],
])(
  'a conversation has its first novel when the message whose second one was %s is edited',
  async (_, isMade) => {
    await talk.send('A novel', novel('Tides'), DONE)
    await talk.settled()
    // With one novel already made, a second one waits for a decision, which gives decide something
    // to refuse or approve.
    await talk.send('Or mountains?', novel('Peaks'))
    await talk.settled()
    talk.answers = [DONE]
    await talk.decide(isMade)
    const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
    // The last user message is 'Or mountains?', so the villain's message takes its place, at a
    // point where only Tides had been made.
    talk.replaceMessageId = messages.findLast(({ role }) => role === 'user')!.id
    const villain = { action: 'create', type: 'character', items: [{ name: 'Marr', coreSetting: 'Rows.' }] }
    await talk.send('Add a villain', callOf('manage_assets', villain), DONE)
    await talk.settled()
    const novels = talk.database.read(listProjects)
    // Editing the message does not delete what it led to: an approved Peaks stays beside Tides.
    // The character must still land in Tides, not in the novel made last.
    expect(novels).toHaveLength(isMade ? 2 : 1)
    const { id: projectId } = novels.find(({ title }) => title === 'Tides')!
    expect(talk.database.read((db) => listAssets(db, { projectId }))).toMatchObject([{ name: 'Marr' }])
  },
)

test('an open pitch hears that it became a novel, which opens though the answer broke off', async () => {
  const pushed = new Set<string>()
  setPushTargets(() => [
    {
      // Each push leaves its channel in the set and, if the news holds one, the first word that
      // begins with handoff and goes on.
      push: (channel, news) =>
        void pushed.add(channel).add(/handoff\w+/.exec(JSON.stringify(news))?.[0] ?? ''),
    },
  ])
  onTestFinished(() => setPushTargets(() => []))
  const premise = { kind: 'pitch-section', name: 'premise', content: 'A ferry.' }
  await talk.send('An idea', callOf('replace_document', premise), DONE)
  await talk.settled()
  talk.answers = [DONE]
  await talk.decide(true)
  // Drops what the pitch itself has pushed, so that pitchBriefUpdated below can only come from the
  // run that makes the novel.
  pushed.clear()
  const volume = { action: 'create', kind: 'volume', items: [{ title: 'Ebb' }] }
  const parentId = resultOf('manage_outline_nodes.items.0.ref')
  const chapters = { action: 'create', kind: 'chapter', parentId, items: [{ title: 'Rain' }] }
  const last = callOf('manage_outline_nodes', { ...chapters, completeNovelSetup: true })
  const refused = { status: 400, body: { error: { message: 'Sorry.' } } }
  // Novel, volume and chapter are made by the first three answers; the fourth request gets the
  // 400, so the run fails only after its tool calls.
  await talk.send('Go', novel('Tides'), callOf('manage_outline_nodes', volume), last, refused)
  expect(await talk.settled()).toBe('error')
  expect(pushed).toContain('pitchBriefUpdated')
  // A failed run does not announce the handoff. It waits for the next run that completes and goes
  // out once: after the clearing, 'Thanks' brings none.
  expect(pushed).not.toContain('handoffProjectId')
  await talk.send('Continue', DONE)
  await talk.settled()
  expect(pushed).toContain('handoffProjectId')
  pushed.clear()
  await talk.send('Thanks', DONE)
  await talk.settled()
  expect(pushed).not.toContain('handoffProjectId')
})

test('chapters are made, though two calls of one answer say that the novel stands with them', async () => {
  const volume = callOf('manage_outline_nodes', {
    action: 'create',
    kind: 'volume',
    items: [{ title: 'Ebb' }],
  })
  await talk.send('Go', novel('Tides'), volume, DONE)
  await talk.settled()
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  const parentId = resultOf('manage_outline_nodes.items.0.ref')
  const last = (title: string) => ({
    name: 'manage_outline_nodes',
    args: { action: 'create', kind: 'chapter', parentId, items: [{ title }], completeNovelSetup: true },
  })
  // Both calls come in one answer, each with completeNovelSetup true. The first must not keep the
  // second from making its chapter.
  await talk.send('Go on', { calls: [last('Rain'), last('Fog')] })
  await talk.settled()
  talk.answers = [DONE]
  expect(await talk.decide(true)).toBe('completed')
  const [{ id: projectId } = { id: '' }] = talk.database.read(listProjects)
  const titles = talk.database.read((db) => listChapters(db, projectId)).map(({ title }) => title)
  expect(titles).toEqual(['Rain', 'Fog'])
})

test('a novel is made, planned, written and settled in one conversation, by a model that must name every field', async () => {
  const unsaid = { cascade: null, completeNovelSetup: null }
  // The ref is the word 'null' as a string, while the other unused fields are real nulls; creation
  // has to cope with both.
  const node = (title: string) => ({
    ref: 'null',
    title,
    summary: null,
    estimatedWordCount: null,
    povAssetId: null,
  })
  const nodes = (kind: string, parentId: unknown, ...titles: string[]) =>
    callOf('manage_outline_nodes', { action: 'create', kind, parentId, items: titles.map(node), ...unsaid })
  const mei = { name: 'Mei', coreSetting: 'Rows the ferry.' }
  const plan = (chapter: number) => ({
    chapter: resultOf(`manage_outline_nodes.items.${chapter}.ref`),
    beats: ['Mei leaves'],
    goal: null,
    requiredAssets: null,
  })
  // Points into the latest manage_outline_nodes result, so its meaning moves: while the chapters
  // are created it is the volume Ebb, and in the next message it is the chapter Rain.
  const rain = resultOf('manage_outline_nodes.items.0.ref')
  // The rules are searched for before there is a novel, hence no matches in the first result. The
  // volume must precede the chapters, whose parent is taken from its result.
  await talk.send(
    'A novel, please. No dreams.',
    callOf('find_documents', { kind: 'project-rules' }),
    novel('Tides'),
    write('project-synopsis', 'Novel overview', OVERVIEW),
    write('project-rules', 'Writing rules', 'No dreams.'),
    callOf('manage_assets', { action: 'create', type: 'character', items: [mei] }),
    nodes('volume', null, 'Ebb'),
    nodes('chapter', rain, 'Rain', 'Fog', 'Wind'),
    DONE,
  )
  expect(await talk.settled()).toBe('completed')
  expect(talk.results()[0]).toMatchObject({ totalMatches: 0 })
  // All three chapters get plans but only Rain gets prose, which is why the plan ends as written,
  // pending, pending.
  await talk.send(
    'Now the first chapter.',
    callOf('read_scene_state', { chapter: rain }),
    callOf('manage_chapter_plans', { action: 'replace', chapters: [0, 1, 2].map(plan), masterArc: null }),
    write('chapter', 'Rain', 'It rained.\nMei waited.'),
    DONE,
  )
  expect(await talk.settled()).toBe('completed')

  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  const edits = [{ oldText: 'waited', newText: 'left' }]
  await talk.send('She leaves.', callOf('edit_document', { kind: 'chapter', name: 'Rain', edits }))
  expect(await talk.settled()).toBe('waiting_user')
  const [{ id: projectId } = { id: '' }] = talk.database.read(listProjects)
  const [{ id: chapterId } = { id: '' }] = talk.database.read((db) => listChapters(db, projectId))
  const typed = { mode: 'append', text: 'The ferry was gone.', writer: 'author' } as const
  // The author writes while the edit still waits. Approving it must turn 'waited' into 'left'
  // without losing the appended sentence, as read_document confirms later.
  await requireChapterDocumentService().applyProseEdit(chapterId, typed)
  talk.answers = [DONE]
  expect(await talk.decide(true)).toBe('completed')

  // A second provider with no answers to give. Its requests must stay empty: neither the summary
  // nor the later run may go to the provider added last.
  const stranger = await startModelServer({ answers: [] })
  onTestFinished(() => stranger.close())
  const added = { name: 'Another', type: 'custom', apiKey: 'k', defaultModel: 'm' } as const
  await talk.ask('modelProviderCreate', { ...added, baseUrl: stranger.url })
  // The author gives the novel a way of writing, in its settings.
  await talk.database.writeTransaction((db) => {
    skillsSubsystem.seedBundledAgentSkills!(db)
    activateSkillForProject(db, { projectId, skillId: 'style-plain-realism' })
  })
  // Answers the request for the summary. It names neither the rules nor the style, so the last
  // request must get both from elsewhere.
  talk.answers = [{ text: ['## Goal\nA novel about a ferry town.'] }]
  const { sessionId } = talk
  expect(await talk.ask('aiAssistantSessionCompact', { sessionId })).toMatchObject({ compacted: true })

  const found = {
    disposition: 'create',
    eventRef: null,
    name: 'Mei leaves',
    summary: 'She rows away.',
    importance: null,
    links: [{ assetId: resultOf('list_assets.items.0.ref'), role: 'involved', description: null }],
  }
  const ref = resultOf('prepare_chapter_sync.ref')
  const op = { section: 'events', action: 'append', index: null, change: found, appearingAssetRefs: null }
  await talk.ask('agentSetSettings', { sessionId, approvalMode: 'auto' })
  // The calls build on one another: the link needs list_assets, the preparation needs
  // list_chapters, and staging and saving need the ref from prepare_chapter_sync.
  await talk.send(
    'Note down what happens.',
    callOf('read_document', { kind: 'chapter', name: 'Rain', filter: { project: 'Tides' } }),
    callOf('list_chapters', {}),
    callOf('list_assets', { type: 'character' }),
    callOf('prepare_chapter_sync', { chapter: resultOf('list_chapters.items.0.ref') }),
    callOf('stage_chapter_story_change', { ref, ops: [op], keep: null }),
    callOf('sync_chapter_story', { ref }),
    DONE,
  )
  expect(await talk.settled()).toBe('completed')
  // This run made six calls, so -6 is read_document and -1 is sync_chapter_story.
  expect(talk.results().at(-6)).toMatchObject({ content: 'It rained.\nMei left.\nThe ferry was gone.' })
  expect(talk.results().at(-1)).toMatchObject({ saved: true, changes: { events: { created: 1 } } })
  const last = JSON.stringify(talk.server.requests.at(-1)!.messages)
  expect(last).toContain('[Summary of the earlier conversation]')
  for (const said of ['No dreams.', '### style-plain-realism']) expect(last).toContain(said)
  expect(stranger.requests).toEqual([])
  expect(talk.database.read((db) => getProjectInstructions(db, projectId))?.content).toBe('No dreams.')
  // The novel began with the description 'A ferry town.'; writing the synopsis has replaced it.
  expect(talk.database.read(listProjects)).toMatchObject([{ description: OVERVIEW }])
  answerPlans(() => talk.database)
  const plans = await talk.ask('aiAssistantGetActivePlan', { sessionId: talk.sessionId })
  expect(plans?.chapters.map(({ status }) => status)).toEqual(['written', 'pending', 'pending'])
})
