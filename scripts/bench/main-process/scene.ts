// What it costs to know how a late chapter of a long novel begins.

import { estimateTokensFromText } from '../../../main/models/index.ts'
import { placeOfNumber } from '../../../main/novel/index.ts'
import { buildConsistencyReviewInput } from '../../../main/review/consistency/input.ts'
import { reviewMessages } from '../../../main/review/consistency/prompt.ts'
import { type Connection, createEmptyAccountDatabase, runInTransaction } from '../../../main/runtime/index.ts'
import { resolveEntrySceneState, searchEvents } from '../../../main/story/index.ts'
import { sceneView } from '../../../main/tools/scene/scene-view.ts'
import { EVENT_INVOLVED_RELATION_TYPE } from '../../../shared/story/index.ts'
import { beginLongNovel, CHAPTERS } from '../long-novel.ts'

/**
 * Both places are read from the same finished novel. The early chapter has 49 before it, and what
 * comes after it lies in the same tables.
 */
const EARLY = 50
const PEOPLE = 200
/** So many of them are in every chapter. */
const MAIN = 10
const ROUNDS = 25

/** A late chapter of a long novel, against an early one of the same. */
export function run() {
  // One connection serves all the measurements. The novel is written in a single transaction
  // before any of them starts.
  const connection = createEmptyAccountDatabase()
  const { projectId, chapterIds } = runInTransaction(connection, () => writeNovel(connection))
  // Chapters are numbered from 1 and `chapterIds` from 0, hence the `- 1`. The step covers both
  // resolving the state and shaping it for the model.
  const read = (order: number) =>
    sceneView(
      resolveEntrySceneState(connection, projectId, { chapterId: chapterIds[order - 1]! }),
      null,
      'zh-CN',
    )
  // First the person and then the chapter, so that `compare` gets a step which takes only the
  // order.
  const find = (who: string) => (order: number) =>
    searchEvents(connection, projectId, placeOfNumber(order), { participantAssetIds: [who] })
  // Counted once and not timed, for it is the size of the text that matters here and not the
  // speed.
  const tokens = (order: number) => estimateTokensFromText(JSON.stringify(read(order)))
  // Counts the messages as they would be sent, so the fixed instructions in them are part of both
  // numbers and pull the ratio towards 1.
  const reviewTokens = (order: number) => {
    const chapter = { projectId, chapterId: chapterIds[order - 1]!, planSnapshot: null }
    const input = buildConsistencyReviewInput(connection, chapter)!
    return estimateTokensFromText(JSON.stringify(reviewMessages(input)))
  }
  return [
    {
      name: 'how chapter 1,000 begins / chapter 50, at 54,000 records',
      ratio: compare(read),
      target: 2,
    },
    { name: 'what a model reads of that, in tokens', ratio: tokens(CHAPTERS) / tokens(EARLY), target: 1.2 },
    {
      name: 'what a model reads to review it, in tokens',
      ratio: reviewTokens(CHAPTERS) / reviewTokens(EARLY),
      target: 1.2,
    },
    { name: 'the events of a main character by then', ratio: compare(find('p0')), target: 2 },
    { name: 'those of somebody who is rarely there', ratio: compare(find(`p${PEOPLE - 1}`)), target: 2 },
  ]
}

/**
 * Times the step for the late and the early chapter in turns, and divides the median of the first
 * by that of the second. 6 ms against 4 give 1.5, however many records there are in all.
 */
function compare(step: (order: number) => unknown): number {
  const times = [CHAPTERS, EARLY].map(() => [] as number[])
  for (let round = 0; round < ROUNDS; round++) {
    for (const [index, order] of [CHAPTERS, EARLY].entries()) {
      const start = performance.now()
      step(order)
      times[index]!.push(performance.now() - start)
    }
  }
  // Sorted by size, the entry at `25 >> 1`, which is 12, has twelve on either side. This is the
  // exact median because `ROUNDS` is odd.
  const [late, early] = times.map((own) => own.toSorted((one, other) => one - other)[ROUNDS >> 1]!)
  if (process.env.SHOW) console.log(late, early)
  return late! / early!
}

/** 54 records to a chapter. */
function writeNovel(connection: Connection) {
  const { projectId, chapterIds, plotlineIds, insert, ...records } = beginLongNovel(connection)
  const { asset, detail, state, claim, stance, aware } = records
  const effect = insert(
    'plotline_effects',
    'id, project_id, plotline_id, source_chapter_id, meaning, new_current_state, event_refs_json',
  )
  const promise = insert(
    'plotline_promises',
    'id, project_id, plotline_id, opened_effect_id, description, due_chapter_order_index',
  )
  const relation = insert(
    'asset_relation_changes',
    'id, project_id, relation_ref, source_asset_id, target_asset_id, relation_type, action, source_chapter_id',
  )
  const mention = connection.prepare(
    'INSERT INTO asset_mentions (id, project_id, asset_id, chapter_id, mention_text, created_at) VALUES (?, ?, ?, ?, ?, 0)',
  )
  // Ten first characters and twenty second ones give 200 different names, just enough for
  // `PEOPLE`; from 200 on they repeat. 23 takes the fourth of the first and the third of the
  // second: 李清.
  const nameOf = (i: number) =>
    `${'赵钱孙李周吴郑王冯陈'[i % 10]}${'明月清风山河海天云雨雪花春夏秋冬东南西北'[Math.floor(i / 10) % 20]}`
  // The people come first, since the records of the chapters refer to them by these ids.
  for (let i = 0; i < PEOPLE; i++) asset.run(`p${i}`, projectId, 'character', nameOf(i))
  for (const [chapter, chapterId] of chapterIds.entries()) {
    // Every fourth `i` picks one of the 190 minor people, the others one of the ten main ones, and
    // the chapter shifts both. In chapter 4, 1 gives (12 + 1) % 10, which is `p3`, and 4 gives 10
    // + (28 + 4) % 190, which is `p42`.
    const who = (i: number) =>
      `p${i % 4 ? (chapter * 3 + i) % MAIN : MAIN + ((chapter * 7 + i) % (PEOPLE - MAIN))}`
    for (let i = 0; i < 5; i++) {
      const id = `e${chapter}-${i}`
      asset.run(id, projectId, 'event', `第 ${chapter + 1} 章的事 ${i}`)
      detail.run(id, `${nameOf(i)}过了河，${nameOf(i + 1)}在对岸等着，却没有等到那封信。`, chapterId)
      for (let j = 0; j < 3; j++) {
        // The three who are involved and the three who are aware are shifted by one against each
        // other: for event 0 they are `who(0)` to `who(2)` and `who(1)` to `who(3)`. So being
        // there and knowing of it are not the same set.
        const ref = `r${chapter}-${i}-${j}`
        relation.run(ref, projectId, ref, id, who(i * 3 + j), EVENT_INVOLVED_RELATION_TYPE, 'set', chapterId)
        aware.run(`a${chapter}-${i}-${j}`, projectId, who(i * 3 + j + 1), id, 'aware', chapterId)
      }
      // The chapter is part of the text and of the key, so no claim repeats an earlier one and
      // their number grows with the novel.
      const text = `${nameOf((chapter + i) % 12)}知道第 ${chapter} 次渡河的人是谁`
      claim.run(`c${chapter}-${i}`, projectId, text, `${chapter}-${i}`)
      stance.run(`k${chapter}-${i}`, projectId, who(i), `c${chapter}-${i}`, 'believes', chapterId)
    }
    // Eleven different people get a state in each chapter, eight main and three minor. The main
    // ones return with the same three facets again and again, so a late chapter has many outdated
    // values behind it, of which only the newest holds.
    for (let i = 0; i < 11; i++)
      state.run(
        `s${chapter}-${i}`,
        projectId,
        who(i),
        ['位置', '伤势', '心情'][(chapter + i) % 3],
        'set',
        `第 ${chapter} 处岸边`,
        chapterId,
      )
    // With 20 plotlines and two effects to a chapter, each plotline moves in every tenth chapter:
    // 0 and 1 in chapter 0, and again in chapter 10.
    for (let i = 0; i < 2; i++)
      effect.run(
        `f${chapter}-${i}`,
        projectId,
        plotlineIds[(chapter * 2 + i) % 20],
        chapterId,
        '又近了一步。',
        '还差一步',
        JSON.stringify([`e${chapter}-0`]),
      )
    // It belongs to the same plotline as the effect `f…-0` that opens it. Nothing here closes a
    // promise, so they pile up towards the end, most of them past their due chapter.
    promise.run(
      `o${chapter}`,
      projectId,
      plotlineIds[(chapter * 2) % 20],
      `f${chapter}-0`,
      '那封信是谁写的？',
      chapter + 10,
    )
    // The ten main characters are mentioned in every chapter. The last two `i` ask for `who(40)`
    // and `who(44)`, multiples of 4, and so bring in minor people.
    for (let i = 0; i < 12; i++)
      mention.run(`m${chapter}-${i}`, projectId, i < MAIN ? `p${i}` : who(i * 4), chapterId, nameOf(i))
  }
  return { projectId, chapterIds }
}
