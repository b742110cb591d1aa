/*
 * Plays a model with scripted answers against a project of three chapters, and checks what the
 * story tools answer, when the author is asked and what ends up recorded. A script mixes fixed
 * answers with functions made by `then`, which pick the refs they need out of earlier tool
 * answers; `settling` strings four steps into one settlement. Refs are picked by position, so the
 * order and number of calls before a step matter. The tests share `talk`, `projectId`,
 * `chapterIds` and `ids`, filled again before each test. Results come from the model's requests,
 * the journal's open card and the database.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Answer } from '../../../backend/models/index.ts'
import { projectAssistantJournal } from '../../../shared/assistant/turn/index.ts'
import { setActivePlanSet } from '../../assistant/record/index.ts'
import { setPushTargets } from '../../ipc/index.ts'
import {
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  requireChapterDocumentService,
  restoreChapterRecovery,
} from '../../novel/index.ts'
import {
  applyAuthorAssetStateEdits,
  createAsset,
  createPlotline,
  deleteAsset,
  prepareChapterStorySync,
  updateAsset,
} from '../../story/index.ts'
import { answerReviews } from '../reviews/requests.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'
import { listOpenDrafts } from './settlement/drafts.ts'
import { answerDrafts } from './settlement/requests.ts'

/**
 * Assigned in `beforeEach`, so the helpers below may read these only while a test runs. `ids` can
 * also change within a test, when Wren is deleted and created anew.
 */
let talk: ScriptedConversation
let projectId: string
let chapterIds: string[]
const ids: Record<string, string> = {}

beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      projectId = createProject(db, { title: 'Tides' }).id
      chapterIds = ['Rain', 'Harbour', 'Fire'].map((title) => createChapter(db, { projectId, title }).id)
      for (const name of ['Mei', 'Wren'])
        ids[name] = createAsset(db, { projectId, type: 'character', name }).id
      ids.line = createPlotline(db, { projectId, name: 'The letter' }).id
    })
    return { scopeType: 'project', projectId }
  })
  // The database is handed over as a function because `talk` is replaced for each test.
  answerReviews(() => talk.database)
  // All three chapters get the same six words. Later checks rest on this text, such as `words: 6`
  // and the three matches for "letter".
  for (const index of [0, 1, 2]) await authorWrites(index, 'It rained. Mei found a letter.')
})
afterEach(() => talk.end())

/**
 * Appends and does not replace, so another call makes the text differ from the one a draft was
 * prepared on. Several tests use this to put a record out of date.
 */
const authorWrites = (index: number, text: string) =>
  requireChapterDocumentService().applyProseEdit(chapterIds[index]!, {
    mode: 'append',
    text,
    writer: 'author',
  })
/**
 * Reads the record from the story module and not through a tool, so a check does not depend on
 * what a tool claims to have saved. The index counts from 0 while `settling` takes chapter numbers
 * from 1: `told(0)` belongs to `settling(1, ...)`.
 */
const told = (index: number) =>
  talk.database.read((db) => prepareChapterStorySync(db, projectId, chapterIds[index]!))
const automatic = () => talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })

type Call = NonNullable<Answer['calls']>[number]

/** As much of the tools' answers as these tests go on with. */
interface Heard {
  /**
   * One cast covers all kinds of answers, so a field is there only if the call gives it: a list
   * has `items`, a preparation `ref` and `baseline`, a refusal `code` and `message`. Nothing
   * checks this at run time.
   */
  ref: string
  items: { ref: string; name?: string; number?: number }[]
  baseline: Baseline
  nextCursor?: string | null
  readFirst?: object
  code?: string
  message?: string
}
interface Baseline {
  plotlineChoices: { plotlineRef: string }[]
  earlierEvents: { eventRef: string }[]
  visibleClaims: { claimRef: string }[]
  openPromises: { plotlineRef: string; promiseRef: string }[]
}
type People = (name: string) => string

/** What the model has heard of its calls, the latest last. */
const heard = (messages: readonly { role: string; content?: unknown }[]): Heard[] =>
  messages
    .filter(({ role }) => role === 'tool')
    .map(({ content }) => String(content))
    .map((content) => JSON.parse(/^\{.*/ms.exec(content)?.[0] ?? '{}') as Heard)

/** An answer that is made of what the model has heard last. */
const then =
  (next: (last: Heard, all: Heard[]) => Call[]) =>
  (messages: Parameters<Exclude<ScriptedConversation['answers'][number], Answer>>[0]): Answer => {
    // An answer may have text before its JSON: `heard` starts at the first line that opens with a
    // brace. An answer without such a line becomes an empty object and is not dropped, so
    // positions in the list still match the calls.
    const all = heard(messages)
    return { calls: next(all.at(-1)!, all) }
  }

const call = (name: string, args: object): Call => ({ name, args })
/**
 * The order counts. Chapters are answered first and characters second, so right after this step
 * the chapters are at `all.at(-2)`.
 */
const LOOK = { calls: [call('list_chapters', {}), call('list_assets', { type: 'character' })] }
const DONE = { text: ['Done.'] }

/**
 * Chapters are wanted by number, characters by name. An item that is not in the list makes this
 * throw, so no call goes out with an empty ref.
 */
const refOf = (list: Heard, wanted: string | number) =>
  list.items.find(({ name, number }) => name === wanted || number === wanted)!.ref

/** The steps of a settlement; `ops` gets what the preparation has shown, and the refs of the characters. */
const settling = (chapter: number, ops: (baseline: Baseline, people: People) => object) => [
  LOOK,
  then((_last, all) => [call('prepare_chapter_sync', { chapter: refOf(all.at(-2)!, chapter) })]),
  then((prepared, all) => {
    // The answers now end in chapters, characters, preparation, so the last but one is the list of
    // characters. One step later they end in preparation, staging, and the last but one is the
    // preparation, whose ref is submitted. Counting from the end lets several settlements follow
    // one another, but an extra call between the steps would shift the positions.
    const people = (name: string) => refOf(all.at(-2)!, name)
    return [call('stage_chapter_story_change', { ref: prepared.ref, ...ops(prepared.baseline, people) })]
  }),
  then((_staged, all) => [call('sync_chapter_story', { ref: all.at(-2)!.ref })]),
]

/** The same from a model that must name every field. */
const namingAll = ({ change, ...op }: { section: string; change?: object }) => {
  // The nulls go in first and are overwritten by whatever an operation does say. An operation
  // without a change, like the one for the appearing assets, gets `change: null`.
  const unsaid = {
    eventRef: null,
    claimRef: null,
    importance: null,
    storyTimeSort: null,
    lifecycleAction: null,
  }
  return { index: null, appearingAssetRefs: null, ...op, change: change ? { ...unsaid, ...change } : null }
}
const append = (section: string, change: object) => ({ section, action: 'append', change })
/**
 * Mei is involved and Wren merely aware, which the card words as "Mei, Wren (saw it)". The
 * `tempRef` lets a plotline in the same draft name the event before it has a ref of its own.
 */
const finding = (people: People) =>
  append('events', {
    disposition: 'create',
    tempRef: 'found',
    name: 'The letter is found',
    summary: 'Mei finds it.',
    // Models write numbers as text.
    importance: '5',
    links: [
      { assetId: people('Mei'), role: 'involved' },
      { assetId: people('Wren'), role: 'aware' },
    ],
  })

test('a model that has not read a chapter as it is now is told to, before it notes down what happens there', async () => {
  const prepared: Heard[] = []
  // Used three times, and it notes the answer before its own call. The first time there are just
  // the two lists, so nothing is noted; `read` then notes the first preparation, the second use
  // the document, and the third the second preparation. `prepared` ends up as preparation,
  // document, preparation, hence the checks on `[0]` and `at(-1)`.
  const prepare = then((last, all) => {
    if (all.length > 2) prepared.push(last)
    return [call('prepare_chapter_sync', { chapter: refOf(all[0]!, 1) })]
  })
  const read = then((last) => {
    prepared.push(last)
    // `readFirst` holds the very arguments of `read_document`, so it is passed on as it stands.
    return [call('read_document', last.readFirst!)]
  })
  await talk.send('Settle', LOOK, prepare, read, prepare, prepare, DONE)
  await talk.settled()
  expect(prepared[0]).toMatchObject({ readFirst: { kind: 'chapter', name: 'Rain' } })
  expect(prepared.at(-1)).not.toHaveProperty('readFirst')
  expect(prepared.at(-1)).toMatchObject({ records: { states: { facet: 'place' } } })
})

test('a record that was prepared without need is not called unfinished', async () => {
  answerDrafts(() => talk.database)
  const unfinished = async () =>
    (await talk.ask('aiAssistantListDrafts', { sessionId: talk.sessionId })).map(({ title }) => title)
  const prepare = then((_last, all) => [call('prepare_chapter_sync', { chapter: refOf(all[0]!, 1) })])
  await talk.send('Settle', LOOK, prepare, DONE)
  await talk.settled()
  expect(await unfinished()).toEqual(['Rain'])
  // Equal hashes mark the chapters as recorded for their present text without any settlement. The
  // draft itself is not touched, yet it is no longer listed.
  await talk.database.writeTransaction((db) =>
    db.prepare('UPDATE chapters SET continuity_content_hash = text_hash').run(),
  )
  expect(await unfinished()).toEqual([])
})

async function card() {
  // The journal is projected anew from the events at each call, so this gives the card that is
  // open now. Interactions that have been answered are passed over. With none pending the result
  // is undefined, and the callers throw when they take it apart.
  const { items } = projectAssistantJournal(talk.runId, await talk.events())
  return items.flatMap((item) =>
    item.kind === 'tool' && item.interaction?.status === 'pending' ? item.interaction : [],
  )[0]!
}
async function decide(approved: boolean, ...answers: ScriptedConversation['answers']) {
  // The answers have to be in place before the response goes out, since the run then goes on and
  // asks the model for its next step.
  talk.answers = answers
  const { interactionId } = await card()
  await talk.ask('aiAssistantApprovalRespond', { ...talk.run, interactionId, approved })
  return talk.settled()
}
/**
 * Reads the last request sent to the model, so a tool's answer is found here only once the model
 * has been asked again. That is why a script goes on to `DONE` where the answer to its last call
 * is checked.
 */
const last = () => heard(talk.server.requests.at(-1)!.messages).at(-1)!

/**
 * Counts from the start, unlike `settling`: answers 0 and 1 are the lists and 2 is the
 * preparation. It therefore fits only a conversation whose first settlement is the one to submit.
 */
const submit = () => then((_last, all) => [call('sync_chapter_story', { ref: all[2]!.ref })])

test('what a chapter adds to the story is told in the language of the program', async () => {
  talk.language = 'ja-JP'
  await talk.send('Settle', ...settling(1, (_baseline, people) => ({ ops: [finding(people)] })))
  await talk.settled()
  const { inputPreview } = (await card()) as { inputPreview: string }
  // Only the labels are in the author's language. The name, the summary and the characters stay as
  // they were written.
  const after = '出来事：The letter is found · Mei finds it. · Mei、Wren（その場で知る）'
  expect(JSON.parse(inputPreview)).toMatchObject({ target: { preview: { after } } })
})

test('an event with two people is settled once, after its author has read who they are', async () => {
  await talk.send('Settle', ...settling(1, (_baseline, people) => ({ ops: [finding(people)] })))
  expect(await talk.settled()).toBe('waiting_user')
  const change = { before: '', after: 'Event: The letter is found · Mei finds it. · Mei, Wren (saw it)' }
  const { inputPreview, interactionId } = (await card()) as { inputPreview: string; interactionId: string }
  expect(JSON.parse(inputPreview)).toMatchObject({ target: { title: 'Rain', preview: change } })
  const review = () =>
    talk.ask('aiAssistantGetChapterToolPreview', { ...talk.run, toolInstanceId: interactionId })
  expect(await review()).toMatchObject({ status: 'ready', ...change, canUndo: false })
  expect(told(0).events).toEqual([])
  const push = vi.fn()
  setPushTargets(() => [{ push }])
  // The push targets are not part of `talk`, so they are emptied separately, also when an
  // expectation fails.
  onTestFinished(() => setPushTargets(() => []))
  // Three answers follow the approval: the same draft is submitted again, the chapters are listed,
  // and the run ends. The second submission must get the answer of the first, and the single event
  // found afterwards shows that it did not write a second one.
  expect(await decide(true, submit(), { calls: [call('list_chapters', { toOrder: 2 })] }, DONE)).toBe(
    'completed',
  )
  // Windows that follow no conversation show how far a chapter is recorded, too.
  expect(push).toHaveBeenCalledWith('dataChanged', {
    projectId,
    kinds: expect.arrayContaining(['ledger', 'outline']),
  })
  const [first, again, chapters] = heard(talk.server.requests.at(-1)!.messages).slice(-3)
  expect(first).toMatchObject({ saved: true, changes: { events: { created: 1 } } })
  expect(again).toEqual(first)
  expect(chapters).toMatchObject({ items: [{ settled: 'yes', words: 6 }, { settled: 'no' }] })
  expect(told(0).events).toHaveLength(1)
  expect(await review()).toMatchObject({ status: 'ready', ...change })
})

test('a settlement that is changed, forgets something or names who is gone writes nothing and says which', async () => {
  await automatic()
  await talk.send('Settle', ...settling(1, (_baseline, people) => ({ ops: [finding(people)] })), DONE)
  expect(await talk.settled()).toBe('completed')

  // The steps are taken apart so that the third can be exchanged. This draft drops the recorded
  // event and adds what Wren believes.
  const [look, prepare, stage, sync] = settling(1, (_baseline, people) => ({
    ops: [
      { section: 'events', action: 'remove', index: 0 },
      append('knowledge', {
        disposition: 'create',
        characterRef: people('Wren'),
        newClaim: 'He lives.',
        stance: 'believes',
      }),
    ],
  }))
  // With both calls in one answer the model submits before it has heard what staging said. The
  // submission is refused even though the staged part keeps the event.
  const stageAndSubmit = then((prepared) => [
    call('stage_chapter_story_change', { ref: prepared.ref, keep: { events: [0] } }),
    call('sync_chapter_story', { ref: prepared.ref }),
  ])
  await talk.send('Again', look!, prepare!, stageAndSubmit, DONE)
  await talk.settled()
  expect(last()).toMatchObject({ code: 'SUBMIT_IN_NEXT_STEP' })

  await talk.send('Again', look!, prepare!, stage!, sync!, DONE)
  await talk.settled()
  // Removing an entry from the draft does not retract it. A recorded event must be given a
  // disposition, and the message names the one left out together with its ref, so that the model
  // can go back to it.
  expect(last()).toMatchObject({ code: 'missing_event_dispositions', issues: [{ field: 'events' }] })
  expect(last().message).toMatch(/The letter is found \(d\w+\)/)

  const wounded = { disposition: 'create', facet: 'Wound', action: 'set', value: 'deep' }
  // Wren disappears between staging and submitting. Chapter 1 has a recorded event that links to
  // Wren, and its draft is refused as resting on an old state. Chapter 2 has no record yet, so
  // there the new entry's own reference is what fails. Both messages must still name Wren.
  for (const chapter of [1, 2]) {
    const [first, second, third, fourth] = settling(chapter, (_baseline, people) => ({
      keep: chapter === 1 ? { events: [0] } : {},
      ops: [append('states', { ...wounded, assetRef: people('Wren') })],
    }))
    const afterItsDeletion = (messages: Parameters<ReturnType<typeof then>>[0]) => {
      // This runs when the model is asked for its fourth answer, so the staging has already gone
      // through with Wren in place.
      talk.database.read((db) => deleteAsset(db, ids.Wren!))
      return (fourth as ReturnType<typeof then>)(messages)
    }
    await talk.send('Go on', first!, second!, third!, afterItsDeletion, DONE)
    await talk.settled()
    expect(last().code).toBe(chapter === 2 ? 'unknown_state_asset_ref' : 'BASE_REVISION_CONFLICT')
    expect(last().message).toMatch(/Wren \(d\w+\)/)
    // The new Wren has another id under the same name. The next round finds the character by name,
    // and its deletion needs the new id.
    await talk.database.writeTransaction((db) => {
      ids.Wren = createAsset(db, { projectId, type: 'character', name: 'Wren' }).id
    })
  }
  expect([...told(0).states, ...told(1).states]).toEqual([])
})

test('whatever changes while the card is open voids it: a name, or the text', async () => {
  await talk.send('Settle', ...settling(1, (_baseline, people) => ({ ops: [finding(people)] })))
  await talk.settled()
  await talk.database.writeTransaction((db) => updateAsset(db, { id: ids.Wren!, name: 'Old Wren' }))
  // Approval does not save a card that a rename has put out of date. The model hears of the
  // conflict, submits the same draft again, and a second card with the new name waits for the
  // author.
  expect(await decide(true, submit())).toBe('waiting_user')
  expect(last()).toMatchObject({ code: 'CONFLICT' })
  expect(((await card()) as { inputPreview: string }).inputPreview).toContain('Old Wren')
  await authorWrites(0, 'x')
  // A change of the text goes further than a rename: the draft itself no longer holds, so the run
  // ends without a new card and without an event.
  expect(await decide(true, DONE)).toBe('completed')
  expect(last()).toMatchObject({ code: 'BASE_REVISION_CONFLICT' })
  expect(told(0).events).toEqual([])
})

test('of a chapter that was in the trash while the card was open, the record is to be proposed anew', async () => {
  await talk.send('Settle', ...settling(1, (_baseline, people) => ({ ops: [finding(people)] })))
  await talk.settled()
  const { interactionId: toolInstanceId } = await card()
  const status = async () =>
    (await talk.ask('aiAssistantGetChapterToolPreview', { ...talk.run, toolInstanceId })).status
  await talk.database.writeTransaction((db) => deleteChaptersInTransaction(db, [chapterIds[0]!]))
  expect(await status()).toBe('gone')
  await talk.database.writeTransaction((db) => restoreChapterRecovery(db, chapterIds[0]!))
  // Restoring the chapter does not bring the card back to life. It goes from `gone` to `conflict`,
  // not to `ready`.
  expect(await status()).toBe('conflict')
})

test('an author who leaves auto mode is asked after all', async () => {
  await automatic()
  const [look, prepare, stage] = settling(1, (_baseline, people) => ({ ops: [finding(people)] }))
  const question = { question: 'Who?', options: [{ label: 'Mei' }, { label: 'Wren' }] }
  // The question holds up the run while the submission in the same answer is still to come. The
  // test needs that gap to change the approval mode between the model's call and its execution.
  const both = then((_staged, all) => [
    call('ask', { questions: [question] }),
    call('sync_chapter_story', { ref: all.at(-2)!.ref }),
  ])
  await talk.send('Settle', look!, prepare!, stage!, both)
  expect(await talk.settled()).toBe('waiting_user')
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  talk.answers = [submit()]
  const { interactionId } = await card()
  const answers = [{ question: 'Who?', answers: ['Mei'] }]
  await talk.ask('aiAssistantAskRespond', { ...talk.run, interactionId, answers })
  expect(await talk.settled()).toBe('waiting_user')
  // The mode that counts is the one at the time the call is carried out. The call made under auto
  // mode is refused, and the repeated one opens a card.
  expect(last()).toMatchObject({ code: 'APPROVAL_REQUIRED' })
  expect(told(0).events).toEqual([])
  expect(await decide(true, DONE)).toBe('completed')
  expect(told(0).events).toHaveLength(1)
})

test('words that the author has just typed are settled, too', async () => {
  await automatic()
  const [look, prepare, ...steps] = settling(1, (_baseline, people) => ({ ops: [finding(people)] }))
  // The edit starts just before the preparation is asked for and is not awaited here. Its promise
  // goes along as `after`, beside the calls of the ordinary step.
  const whileTyping = (messages: Parameters<ReturnType<typeof then>>[0]): Answer => {
    const after = authorWrites(0, 'Wren saw her.')
    return { ...(prepare as ReturnType<typeof then>)(messages), after }
  }
  await talk.send('Settle', look!, whileTyping, ...steps, DONE)
  expect(await talk.settled()).toBe('completed')
  expect(told(0).events).toHaveLength(1)
  // Nor is the book shorter for the model than for its author.
  expect(JSON.stringify(talk.server.requests[0]!.messages)).toContain('Latest written chapter: 3')
})

test('a planned chapter is noted down unasked, unless that takes something back', async () => {
  // The approval mode is left alone in this test, so it is the active plan set naming the chapter
  // that lets the first settlement through without a card. The cast allows a set with just the
  // fields needed here.
  await talk.database.writeTransaction((db) =>
    setActivePlanSet(db, talk.sessionId, { batchId: 'b', chapters: [{ chapterId: chapterIds[0] }] } as never),
  )
  await talk.send('Settle', ...settling(1, (_baseline, people) => ({ ops: [finding(people)] })), DONE)
  expect(await talk.settled()).toBe('completed')
  expect(told(0).events).toHaveLength(1)
  const change = { disposition: 'retract' }
  // Here the entry stays in the draft and is set to `retract`, which is the way to take a recorded
  // event back. The planned chapter does not cover that, so a card opens.
  const ops = [{ section: 'events', action: 'set', index: 0, change }]
  await talk.send('Take it back', ...settling(1, () => ({ ops })))
  expect(await talk.settled()).toBe('waiting_user')
  expect(await decide(true, DONE)).toBe('completed')
  expect(told(0).events).toEqual([])
})

test('nothing that was begun for a chapter is left over once it is settled', async () => {
  await automatic()
  // This draft is prepared and then left. The next message prepares the same chapter again, and
  // neither draft may remain open once that one is saved.
  const begin = then((_last, all) => [call('prepare_chapter_sync', { chapter: refOf(all.at(-2)!, 1) })])
  await talk.send('Begin', LOOK, begin, DONE)
  await talk.settled()
  const open = () => talk.database.read((db) => listOpenDrafts(db, talk.sessionId))
  expect(open()).toMatchObject([{ title: 'Rain' }])
  await talk.send('Settle', ...settling(1, (_baseline, people) => ({ ops: [finding(people)] })), DONE)
  await talk.settled()
  expect(open()).toEqual([])
})

test('who plans a chapter anew hears what is still recorded of its earlier text', async () => {
  await automatic()
  await talk.send('Settle', ...settling(1, (_baseline, people) => ({ ops: [finding(people)] })), DONE)
  await talk.settled()
  await authorWrites(0, 'Mei burned it.')
  const look = then((_last, all) => [call('read_scene_state', { chapter: refOf(all.at(-2)!, 1) })])
  const plan = then((_last, all) => {
    // The answers end in chapters, characters, scene state, so the chapters are three from the end
    // here.
    const chapters = [{ chapter: refOf(all.at(-3)!, 1), beats: ['It rains'] }]
    return [call('manage_chapter_plans', { action: 'replace', chapters })]
  })
  await talk.send('Plan', LOOK, look, plan, DONE)
  await talk.settled()
  expect(last()).toMatchObject({ saved: true, danglingLedger: [{ title: 'Rain', reason: 'drifted' }] })
})

test('three chapters are settled in all groups, and the author is asked before their correction is touched', async () => {
  await automatic()
  const place = (characterRef: string, value: string) =>
    append('states', { disposition: 'create', assetRef: characterRef, facet: 'Place', action: 'set', value })
  // The later settlements build on the earlier ones. Chapter 2 takes the event and the claim of
  // chapter 1 from its baseline, and chapter 3 pays off the promise that chapter 1 opened. If one
  // were not saved, the next would find an empty list and throw.
  await talk.send(
    'Settle all',
    ...settling(1, ({ plotlineChoices }, people) => ({
      ops: [
        finding(people),
        place(people('Mei'), 'quay'),
        append('knowledge', {
          disposition: 'create',
          characterRef: people('Mei'),
          newClaim: 'He lives.',
          stance: 'suspects',
        }),
        append('plotlines', {
          disposition: 'create',
          plotlineRef: plotlineChoices[0]!.plotlineRef,
          meaning: 'A trace.',
          eventTempRefs: ['found'],
          opensPromises: [{ description: 'Who wrote it?', dueChapterOrder: 3 }],
        }),
        { section: 'appearingAssetRefs', action: 'set', appearingAssetRefs: [people('Mei')] },
      ].map(namingAll),
    })),
    ...settling(2, ({ earlierEvents, visibleClaims }, people) => ({
      ops: [
        append('awareness', {
          disposition: 'create',
          characterRef: people('Mei'),
          eventRef: earlierEvents[0]!.eventRef,
          awareness: 'unknown',
        }),
        append('knowledge', {
          disposition: 'create',
          characterRef: people('Wren'),
          claimRef: visibleClaims[0]!.claimRef,
          stance: 'rejects',
        }),
        place(people('Mei'), 'ship'),
      ],
    })),
    ...settling(3, ({ openPromises }) => ({
      ops: [
        append('plotlines', {
          disposition: 'create',
          plotlineRef: openPromises[0]!.plotlineRef,
          meaning: 'Wren wrote it.',
          lifecycleAction: 'resolve',
          paysOffPromiseRefs: [openPromises[0]!.promiseRef],
        }),
      ],
    })),
    DONE,
  )
  expect(await talk.settled()).toBe('completed')
  expect(last()).toMatchObject({ saved: true, changes: { plotlines: { created: 1 } } })
  // The promise was opened in chapter 1 and paid in chapter 3, and the view of chapter 2 in
  // between already says where it is paid.
  expect(told(1)).toMatchObject({
    awareness: [{ characterName: 'Mei', eventName: 'The letter is found', awareness: 'unknown' }],
    knowledge: [{ characterName: 'Wren', claimText: 'He lives.', stance: 'rejects' }],
    openPromises: [{ description: 'Who wrote it?', paidByChapterOrder: 3 }],
  })

  const edit = { facet: 'Place', value: 'pier', verb: 'revise' as const }
  // The wait lets the clock move on between the settlements and the author's edit.
  await new Promise((resolve) => setTimeout(resolve, 2))
  await talk.database.writeTransaction((db) =>
    applyAuthorAssetStateEdits(db, { projectId, assetId: ids.Mei!, entries: [edit] }),
  )
  // Entries are kept by their position in the section. The first round keeps state 0 as well; the
  // second leaves `states` out of `keep` because an operation changes that entry.
  const keep = { awareness: [0], knowledge: [0] }
  const again = (state: object) => settling(2, () => ({ keep: { ...keep, ...state } }))
  await talk.send('Settle 2 again', ...again({ states: [0] }), DONE)
  expect(await talk.settled()).toBe('completed')
  expect(last()).toMatchObject({ changes: { states: { kept: 1 }, awareness: { kept: 1 } } })
  const change = { disposition: 'revise', value: 'ship' }
  await talk.send(
    'And correct it',
    ...settling(2, () => ({ keep, ops: [{ section: 'states', action: 'set', index: 0, change }] })),
  )
  // Auto mode is still on, but the value to be replaced is the author's own correction, so the run
  // stops for a card. Declining it leaves "pier" in place.
  expect(await talk.settled()).toBe('waiting_user')
  expect(((await card()) as { inputPreview: string }).inputPreview).toContain(
    '"before":"Mei · Place: pier","after":"Mei · Place: ship","authored":"corrected"',
  )
  expect(await decide(false, DONE)).toBe('completed')
  expect(told(1).states).toMatchObject([{ value: 'pier' }])
})

test('assets are found by all words of a query, page by page, and a cursor holds for its own question', async () => {
  await talk.database.writeTransaction((db) => {
    // The names try the search from several sides: lower case must find "Đức", and "quay mei" must
    // match whatever the order of the words and also inside "Quayside".
    for (const name of ['Đức Anh', 'Old Mei of the Quay', 'Mei the Quayside'])
      createAsset(db, { projectId, type: 'location', name, coreSetting: `Home of ${name}.` })
  })
  const list = (args: object) => call('list_assets', args)
  // The second call of the first answer is the last one heard, so `page` is the first page for
  // "quay mei". Its cursor is used once for the same query and once for another one, which must be
  // refused.
  await talk.send(
    'Find',
    { calls: [list({ name: 'đức' }), list({ keyword: 'quay mei', limit: 1 })] },
    then((page) => [
      list({ keyword: 'quay mei', limit: 1, cursor: page.nextCursor }),
      list({ keyword: 'mei', cursor: page.nextCursor }),
    ]),
    DONE,
  )
  expect(await talk.settled()).toBe('completed')
  const [vietnamese, first, second, other] = heard(talk.server.requests.at(-1)!.messages)
  expect(vietnamese).toMatchObject({
    items: [{ name: 'Đức Anh', coreSettingExcerpt: 'Home of Đức Anh.' }],
    hasMore: false,
  })
  const names = [first!, second!].flatMap(({ items }) => items.map(({ name }) => name))
  // Sorted before comparing, because the test is about both being found once and not about which
  // page comes first.
  expect(names.toSorted((one, other) => (one! < other! ? -1 : 1))).toEqual([
    'Mei the Quayside',
    'Old Mei of the Quay',
  ])
  expect(second).toMatchObject({ hasMore: false, nextCursor: null })
  expect(other).toMatchObject({ code: 'INVALID_CURSOR' })
})

test('a list of chapters leaves none out where two have one number', async () => {
  // All three chapters now have number 1. A cursor that remembered the number alone could not tell
  // where to go on, so two pages of one item each must show two different refs.
  await talk.database.writeTransaction((db) => db.exec('UPDATE chapters SET order_index = 1'))
  const one = (cursor?: string | null) => call('list_chapters', { limit: 1, cursor })
  await talk.send(
    'List',
    { calls: [one()] },
    then(({ nextCursor }) => [one(nextCursor)]),
    DONE,
  )
  expect(await talk.settled()).toBe('completed')
  const pages = heard(talk.server.requests.at(-1)!.messages)
  expect(new Set(pages.map(({ items }) => items[0]!.ref)).size).toBe(2)
})

test('the record of a chapter, a begun draft and its format can be read, and no text search goes through them', async () => {
  await automatic()
  const read = (kind: string, more = {}) => call('read_document', { kind, name: 'Rain', ...more })
  await talk.send('Settle', ...settling(1, (_baseline, people) => ({ ops: [finding(people)] })), {
    calls: [read('chapter-story'), call('find_documents', { query: 'letter', in: 'text' })],
  })
  await talk.settled()
  const [record, found] = heard(talk.server.requests.at(-1)!.messages).slice(-2)
  expect(record).toMatchObject({
    editable: false,
    content: expect.stringContaining('name: The letter is found'),
  })
  // Each of the three chapters has "letter" once in its text. The record of Rain holds the word
  // too, and counting it would give more than 3.
  expect(found).toMatchObject({ totalMatches: 3 })
  const { items } = projectAssistantJournal(talk.runId, await talk.events())
  // The model gets the record as a document with field names, while the author's journal shows it
  // in the wording of the card.
  const forAuthor = items.find((item) => item.kind === 'tool' && item.toolName === 'read_document')
  expect(JSON.stringify(forAuthor)).toContain(
    'Event: The letter is found · Mei finds it. · Mei, Wren (saw it)',
  )

  // Only the first two steps are used, so the function for the operations is never called.
  const [look, prepare] = settling(1, () => ({}))
  const format = { kind: 'format', name: 'chapter-sync', section: 'schema' }
  await talk.send(
    'Again',
    look!,
    prepare!,
    { calls: [read('chapter-sync'), call('read_document', format)] },
    DONE,
  )
  expect(await talk.settled()).toBe('completed')
  const [draft, schema] = heard(talk.server.requests.at(-1)!.messages).slice(-2)
  // In a draft for a chapter that is already recorded, the old event starts out undecided and
  // carries its ref. It waits there for a disposition.
  expect(draft).toMatchObject({
    content: expect.stringMatching(/disposition: REVIEW_REQUIRED\n\s+eventRef: d\w+/),
  })
  expect(schema).toMatchObject({ content: expect.stringContaining('"tempRef"') })
})
