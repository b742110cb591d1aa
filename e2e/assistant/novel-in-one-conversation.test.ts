/*
 * Takes one conversation from the first wish for a novel through project, outline, plans and prose
 * to the recorded events of a chapter. The model's calls are scripted, and many point into results
 * of earlier calls, so their order within a turn matters. Approval is switched between automatic
 * and manual on the way, to let the author type while an edit waits. A second model server, added
 * as another provider midway, must stay without a single request to the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { callOf, type ModelServer, resultOf, startModelServer } from '../../backend/models/index.ts'
import { Conversation, log, openAssistant, YES } from '../conversation.ts'

const talk = new Conversation()
let stranger: ModelServer
beforeAll(async () => {
  stranger = await startModelServer({ answers: [] })
  await talk.begin()
})
afterAll(async () => {
  await talk.end()
  await stranger?.close()
})

const WISH = 'Present tense, always.'
const DONE = { text: ['Done.'] }

// A model that must name every field says null where it means nothing.
const UNSAID = { cascade: null, completeNovelSetup: null }
const node = (title: string) => ({
  ref: 'null',
  title,
  summary: null,
  estimatedWordCount: null,
  povAssetId: null,
})
/**
 * `more` is spread last so that it can replace a null from `UNSAID`, as `completeNovelSetup: true`
 * does for the chapters.
 */
const nodes = (kind: string, parentId: unknown, titles: string[], more = {}) =>
  callOf('manage_outline_nodes', {
    action: 'create',
    kind,
    parentId,
    items: titles.map(node),
    ...UNSAID,
    ...more,
  })
const write = (kind: string, name: string, content: string) =>
  callOf('replace_document', { kind, name, content, filter: null })
/**
 * Index 0 stands for the volume "Ebb" when the chapters are created under it, because no other
 * nodes have been made by then. In `plan` the indexes 0 to 2 mean Rain, Fog and Wind.
 */
const chapter = (index: number) => resultOf(`manage_outline_nodes.items.${index}.ref`)
const plan = (index: number) => ({
  chapter: chapter(index),
  beats: ['Mei leaves'],
  goal: null,
  coreConflict: null,
  requiredAssets: null,
})

test('a novel is made, planned, written and settled in one conversation, and nobody else hears of it', async () => {
  const { page, program } = talk
  await openAssistant(page)
  await talk.send(`I want to write a novel. ${WISH}`, { text: ['Tell me more.'] })
  await log(page).getByText('Tell me more.').waitFor()
  // The session can be looked up only now, since the first message has brought it into being. With
  // automatic approval the long chain of calls below runs without a click.
  const sessionId = await program.ask(async (api) => {
    const [group] = await api.listAiAssistantSessionGroups()
    const { id } = group!.sessions[0]!
    await api.setAgentSettings({ sessionId: id, approvalMode: 'auto' })
    return id
  })
  await talk.send(
    'About a ferry town.',
    callOf('create_project', { title: 'Tides', genre: 'Mystery', description: 'A ferry town.' }),
    write('project-rules', 'Writing rules', WISH),
    callOf('manage_assets', {
      action: 'create',
      type: 'character',
      items: [{ name: 'Mei', coreSetting: 'Rows the ferry.' }],
    }),
    nodes('volume', null, ['Ebb']),
    nodes('chapter', chapter(0), ['Rain', 'Fog', 'Wind'], { completeNovelSetup: true }),
    DONE,
  )
  // The novel opens by itself, with the conversation beside it.
  await page.waitForURL(/#\/projects\//)
  await log(page).getByText('Done.').waitFor()
  await talk.send(
    'Plan all three, and write the first.',
    callOf('list_chapters', {}),
    callOf('read_scene_state', { chapter: resultOf('list_chapters.items.0.ref') }),
    callOf('manage_chapter_plans', {
      action: 'replace',
      chapters: [0, 1, 2].map(plan),
      masterArc: null,
      selectedDirection: null,
    }),
    write('chapter', 'Rain', 'It rains.\nMei waits.'),
    { text: ['Written.'] },
  )
  await log(page).getByText('Written.').waitFor()

  // Back to manual, so that the edit below stays a proposal until the test clicks.
  await program.ask((api, id) => api.setAgentSettings({ sessionId: id, approvalMode: 'manual' }), sessionId)
  await page.getByRole('button', { name: 'Writing', exact: true }).click()
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  await prose.getByText('Mei waits.').waitFor()
  const edits = [{ oldText: 'waits', newText: 'leaves' }]
  await talk.send(
    'She leaves.',
    callOf('edit_document', { kind: 'chapter', name: 'Rain', filter: null, edits }),
  )
  const approve = log(page).getByRole('button', { name: YES, exact: true })
  await approve.waitFor()
  // The author changes the first paragraph while the edit of the second still waits. Approving it
  // must alter only its own words and keep what was typed meanwhile.
  await prose.getByText('It rains.').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Still.')
  talk.answers = [{ text: ['She has left.'] }]
  await approve.click()
  await log(page).getByText('She has left.').waitFor()
  await expect
    .poll(() => prose.getByRole('paragraph').allTextContents())
    .toEqual(['It rains. Still.', 'Mei leaves.'])

  // This provider joins while the conversation is under way. Neither the summary nor the turns
  // after it may move over to it.
  await program.ask((api, baseUrl) => {
    const provider = { type: 'custom', name: 'Stranger', apiKey: 'any', defaultModel: 'other' } as const
    return api.createModelProvider({ ...provider, baseUrl })
  }, stranger.url)
  await talk.send('/compact', { text: [`## Goal\nA novel about a ferry town.`] })
  // The first Enter has only chosen the command.
  await page.keyboard.press('Enter')
  await page.getByText('The older part is summed up for the assistant.').waitFor()

  await program.ask((api, id) => api.setAgentSettings({ sessionId: id, approvalMode: 'auto' }), sessionId)
  const found = {
    disposition: 'create',
    eventRef: null,
    name: 'Mei leaves',
    summary: 'She rows away.',
    importance: null,
    links: [{ assetId: resultOf('list_assets.items.0.ref'), role: 'involved', description: null }],
  }
  const ref = resultOf('prepare_chapter_sync.ref')
  // The change refers to an asset by the result of `list_assets`, and `ref` comes from
  // `prepare_chapter_sync`. Both calls therefore stand before the staging below, and the sync
  // closes the chain.
  const op = { section: 'events', action: 'append', index: null, change: found, appearingAssetRefs: null }
  await talk.send(
    'Note down what happens.',
    callOf('read_document', { kind: 'chapter', name: 'Rain', filter: null }),
    callOf('list_chapters', {}),
    callOf('list_assets', { type: 'character' }),
    callOf('prepare_chapter_sync', { chapter: resultOf('list_chapters.items.0.ref') }),
    callOf('stage_chapter_story_change', { ref, ops: [op], keep: null }),
    callOf('sync_chapter_story', { ref }),
    { text: ['Noted.'] },
  )
  await log(page).getByText('Noted.').waitFor()
  const events = await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    return (await api.listTimelineEvents({ projectId: novel!.id })).map(({ name }) => name)
  })
  expect(events).toEqual(['Mei leaves'])
  // Requests without tools are passed over, so this is the last one of the conversation proper.
  const last = JSON.stringify(talk.server.requests.findLast(({ body }) => body.tools)!.messages)
  expect(last).toContain('It rains. Still.')
  // The scripted summary doesn't contain the wish, so the model must have been told of it in some
  // other way after the older part was summed up.
  expect(last).toContain(WISH)
  expect(stranger.requests).toEqual([])
})
