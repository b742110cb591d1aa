/*
 * Checks what the model is given to read when chapter 3 of a small novel is reviewed, and when
 * that input counts as changed. Scene builds the novel and offers short ways to record deaths,
 * beliefs, promises and settled chapters; input then builds the review input from the same
 * database, and request turns it into the text of the message. Most tests record facts first and
 * then look for them, or for their absence, in that text.
 */
import { expect, test } from 'vitest'
import type { ClaimStance } from '../../../shared/story/index.ts'
import { estimateTokensFromText } from '../../models/index.ts'
import {
  applyChapterStorySync,
  chapterStoryChangeset,
  createPlotline,
  prepareChapterStorySync,
  recordClaimStance,
  recordEventAwareness,
  recordStateDelta,
  resolveChapterStorySync,
  upsertClaim,
} from '../../story/index.ts'
import { StoryOnPaper } from '../../story/story-on-paper.ts'
import { recordChapterFindings, updateFindingStatus } from './findings.ts'
import { buildConsistencyReviewInput } from './input.ts'
import { reviewMessages } from './prompt.ts'

/**
 * Names Odile, Wren and the brass key but not Mei, so a test can tell who is present from who is
 * merely known.
 */
const DEAD_MAN_SPEAKS = 'Odile opened the door. “Good evening,” said Wren. Odile dropped the brass key.'

/** A novel in which Wren has died in chapter 1, and whose chapter 3 is to be reviewed. */
class Scene extends StoryOnPaper {
  /**
   * Runs straight after super() and before the rest of the constructor, so the chapters exist
   * before the assets. Chapter 2 is empty.
   */
  readonly chapterIds = [
    this.chapter('Wren fell from the pier.'),
    this.chapter(''),
    this.chapter(DEAD_MAN_SPEAKS),
  ]

  constructor() {
    super()
    for (const name of ['Odile', 'Wren', 'Mei']) this.asset(name)
  }

  died(): void {
    const state = { assetId: 'Wren', facet: 'life', action: 'set', value: 'dead' } as const
    recordStateDelta(
      this.connection,
      this.projectId,
      { ...state, sourceChapterId: this.chapterIds[0] },
      this.env,
    )
  }

  /**
   * The last argument is an index into chapterIds and not a chapter's order: 0 is chapter 1, and 2
   * is the reviewed chapter itself.
   */
  thinks(characterAssetId: string, text: string, stance: ClaimStance = 'believes', chapter = 0): void {
    const { claim } = upsertClaim(this.connection, this.projectId, text, this.env)
    const change = { characterAssetId, claimId: claim.id, stance, sourceChapterId: this.chapterIds[chapter] }
    recordClaimStance(this.connection, this.projectId, change, this.env)
  }

  /** Chapter 1 has promised something that readers are to have by this chapter. */
  owes(dueChapterOrder: number): void {
    const { connection, projectId } = this
    // The rows build on one another: the plotline comes first, then the effect 'theft', then the
    // promise, which names that effect as the one that opened it.
    const { id: plotlineId } = createPlotline(connection, { projectId, name: 'The letter' })
    const made = { projectId, plotlineId, chapterId: this.chapterIds[0], dueChapterOrder }
    connection
      .prepare(
        `INSERT INTO plotline_effects (id, project_id, plotline_id, source_chapter_id, meaning, created_at, updated_at)
         VALUES ('theft', @projectId, @plotlineId, @chapterId, 'It is gone.', 0, 0)`,
      )
      .run(made)
    connection
      .prepare(
        `INSERT INTO plotline_promises (id, project_id, plotline_id, opened_effect_id, description,
           due_chapter_order_index, created_at, updated_at)
         VALUES ('thief', @projectId, @plotlineId, 'theft', 'Who took the letter?', @dueChapterOrder, 0, 0)`,
      )
      .run(made)
  }

  settle(chapterId: string, records: object): void {
    const { connection, projectId, env } = this
    const settled = { projectId, chapter: prepareChapterStorySync(connection, projectId, chapterId) }
    // Empty lists for all kinds of record, so that a test names only those it needs.
    const none = { events: [], states: [], knowledge: [], awareness: [], plotlines: [] }
    const changeset = chapterStoryChangeset.parse({ ...none, ...records })
    const settlement = resolveChapterStorySync(
      connection,
      settled,
      changeset,
      (_kind, _id, name) => name,
      env,
    )
    applyChapterStorySync(connection, settled, settlement, env)
  }

  input(plainText?: string) {
    const [, , chapterId = ''] = this.chapterIds
    const { connection, projectId } = this
    // The assertion hides that the result can be null, which happens once the chapter is deleted;
    // the last test relies on it.
    return buildConsistencyReviewInput(connection, { projectId, chapterId, planSnapshot: null, plainText })!
  }

  request(): string {
    return reviewMessages(this.input())[1]!.content
  }
}

test('the model reads of everybody whom the chapter names what was so before it, and in which chapter', () => {
  const scene = new Scene()
  scene.died()
  scene.thinks('Odile', 'Wren is dead.')
  scene.thinks('Odile', 'Mei has the letter.', 'unknown')
  // Learned in the reviewed chapter itself, so it must not show up as something known before it.
  scene.thinks('Odile', 'The door was open.', 'believes', 2)
  scene.asset('The fall', 'event')
  recordEventAwareness(
    scene.connection,
    scene.projectId,
    {
      characterAssetId: 'Odile',
      eventAssetId: 'The fall',
      awareness: 'aware',
      sourceChapterId: scene.chapterIds[0]!,
    },
    scene.env,
  )
  const request = scene.request()
  expect(request).toContain('- Wren\n    · 当前状态：【第1章】life=dead')
  expect(request).toContain('已知信息：【相信·第1章】Wren is dead.；【相信·第1章】知情：The fall')
  expect(request).toContain('关键未知（不该知道）：Mei has the letter.')
  // Chapter 2 has an empty text, so the anchor goes back to the end of chapter 1.
  expect(request).toContain('时间锚（上一章结尾场景状态）\n【第1章】Wren fell from the pier.')
  expect(request).toContain(DEAD_MAN_SPEAKS)
  // Mei occurs in a claim but not in the chapter's text, and so gets no entry of her own.
  expect(request).not.toMatch(/The door was open|- Mei/)
})

test.each([
  ['zh-CN', '【第2章】已不再：has=the brass key', '- 【第2章】The key sinks: She throws it off the pier.'],
  [
    'en-US',
    '[chapter 2] no longer has: the brass key',
    '- [chapter 2] The key sinks: She throws it off the pier.',
  ],
])(
  'the model learns what is gone when the chapter uses it again, of a novel in %s',
  (language, gone, event) => {
    const scene = new Scene()
    const [first = '', second = ''] = scene.chapterIds
    scene.write(second, 'She threw the brass key off the pier.')
    scene.connection.prepare('UPDATE projects SET language = ?').run(language)
    scene.asset('brass key', 'item')
    // Shared by the records below: Odile has the key in chapter 1, and chapter 2 clears that
    // facet. The last record overrides the asset and the facet to say where the key lies.
    const state = { disposition: 'create', assetRef: 'Odile', facet: 'has' }
    // Chapter 1 is settled first, so that the clearing in chapter 2 has a value to end.
    scene.settle(first, { states: [{ ...state, action: 'set', value: 'the brass key' }] })
    scene.settle(second, {
      events: [
        {
          disposition: 'create',
          name: 'The key sinks',
          summary: 'She throws it off the pier.',
          links: [{ assetId: 'brass key', role: 'involved' }],
        },
      ],
      states: [
        { ...state, action: 'clear' },
        { ...state, assetRef: 'brass key', facet: 'lies', action: 'set', value: 'in the sea' },
      ],
    })
    const request = scene.request()
    for (const told of [gone, event, 'lies']) expect(request).toContain(told)
    // Looks through all the messages, not just the request, for Chinese characters or punctuation
    // left in an English prompt.
    if (language === 'en-US')
      expect(JSON.stringify(reviewMessages(scene.input()))).not.toMatch(/[\p{sc=Han}，。：；【】]/u)
  },
)

test('how an earlier chapter ends is not taken for what went just before while a later text is on its way', () => {
  const scene = new Scene()
  expect(scene.input().criteria.timeAnchor).toMatchObject({ text: 'Wren fell from the pier.' })
  // An empty text is known to be empty and is passed over, but a NULL one is not known yet. Going
  // back to chapter 1 would then present an older scene as the latest, so there is no anchor.
  scene.connection
    .prepare('UPDATE chapters SET plain_text = NULL, text_hash = NULL WHERE id = ?')
    .run(scene.chapterIds[1])
  expect(scene.input().criteria.timeAnchor).toBeNull()
})

test('of thousands of things that a character knows, the model reads those that the chapter touches on', () => {
  const scene = new Scene()
  // The one claim that shares words with the chapter is also the oldest, so taking the newest ones
  // would lose it.
  scene.thinks('Odile', 'The brass key opens the crypt.')
  for (let index = 0; index < 200; index++) {
    scene.thinks('Odile', `Ship ${index} has sailed.`, 'believes', 1)
    scene.thinks('Odile', `Ship ${index} has sunk.`, 'unknown', 1)
  }
  const [odile] = scene.input().criteria.presentCharacters
  const { knowledge, criticalUnknowns } = odile!.knows!
  // Of 201 beliefs and 200 unknowns, 20 and 8 are kept, and the fitting claim comes first although
  // its chapter is earlier.
  expect([knowledge.length, criticalUnknowns.length]).toEqual([20, 8])
  expect(knowledge[0]).toMatchObject({ text: 'The brass key opens the crypt.', chapterOrder: 1 })
  expect(estimateTokensFromText(scene.request())).toBeLessThan(1500)
})

test('a dead man who speaks one line among many people is known to be dead', () => {
  const scene = new Scene()
  scene.died()
  // Letters keep a guest's name from being the start of another's, as Guest1 would be of Guest12.
  const guests = Array.from({ length: 12 }, (_, index) => `Guest${'abcdefghijkl'[index]}`)
  for (const guest of guests) {
    scene.asset(guest)
    scene.thinks(guest, `${guest} owns a boat.`)
  }
  // Each guest is named twice and Wren once, so Wren would come last if people were ranked by
  // mentions.
  const text = `${guests.join(' and ').concat('. ').repeat(2)}“Good evening,” said Wren.`
  const [, request] = reviewMessages(scene.input(text))
  expect(request!.content).toContain('- Wren\n    · 当前状态：【第1章】life=dead')
  // Eight of the twelve guests' claims get in, so there is a limit, yet it does not cost Wren his
  // state.
  expect(request!.content.match(/owns a boat/g)).toHaveLength(8)
})

test('a review is of the same until something changes that the model reads', () => {
  const [one, other] = [new Scene(), new Scene()]
  one.died()
  one.thinks('Odile', 'Wren is dead.')
  one.thinks('Odile', 'Mei lies.')
  other.thinks('Odile', 'Mei lies.')
  other.thinks('Odile', 'Wren is dead.')
  other.died()
  for (const scene of [one, other]) scene.owes(3)
  const hash = one.input().reviewInputHash
  // Both novels hold the same facts, recorded in a different order, and that order must not affect
  // the hash.
  expect(other.input().reviewInputHash).toBe(hash)
  expect(one.request()).toContain('Who took the letter?')

  const { projectId, chapterIds, connection, env } = one
  const [finding] = recordChapterFindings(
    connection,
    {
      projectId,
      chapterId: chapterIds[2]!,
      chapterText: DEAD_MAN_SPEAKS,
      chapterContentHash: one.input().chapterContentHash,
      reviewedChapterOrder: 3,
      reviewInputHash: hash,
      findings: [
        {
          type: 'state_conflict',
          severity: 3,
          quote: 'said Wren',
          evidence: { chapterId: null, note: 'He is dead.' },
          suggestion: '',
        },
      ],
    },
    env,
  )
  updateFindingStatus(connection, finding!.id, 'intentional', env)
  // With chapter 2 gone the reviewed chapter moves from third to second. The exception is now
  // labelled with chapter 2, and the promise due in chapter 3 is not yet due.
  one.deleteChapter(chapterIds[1]!)
  expect(one.request()).toContain('【state_conflict·第2章】said Wren — He is dead.')
  expect(one.request()).not.toContain('Who took the letter?')
  // Neither the new exception, nor the moved chapter, nor the promise that fell away changes the
  // hash.
  expect(one.input().reviewInputHash).toBe(hash)

  // A changed text and a newly recorded belief each do give another hash.
  expect(one.input(`${DEAD_MAN_SPEAKS} She ran.`).reviewInputHash).not.toBe(hash)
  one.thinks('Odile', 'Wren was her brother.')
  expect(one.input().reviewInputHash).not.toBe(hash)
  one.deleteChapter(chapterIds[2]!)
  expect(one.input()).toBeNull()
})
