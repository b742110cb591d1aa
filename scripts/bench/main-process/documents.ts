// What it costs the assistant to find its way in a long novel.

import type { ToolScope } from '../../../main/assistant/index.ts'
import { createChapters, createProject, finishedBodyOf } from '../../../main/novel/index.ts'
import type { Connection } from '../../../main/runtime/index.ts'
import { createAgentSkill } from '../../../main/skills/index.ts'
import { loadDocumentFamilies } from '../../../main/tools/documents/families.ts'
import { findDocuments } from '../../../main/tools/documents/find.ts'
import { readDocument } from '../../../main/tools/documents/read.ts'
import type { ToolExecutionContext } from '../../../main/tools/index.ts'
import { ScriptedConversation } from '../../../main/tools/scripted-conversation.ts'
import { paragraphOf } from '../../../shared/document/index.ts'

const CHAPTERS = 2000
const PARAGRAPHS = 60
const LINE =
  'La marée descendit — et personne n’en dit un mot. « Demain », fit-elle, et elle ferma le volet. '

/** Times within one run, in a novel of many chapters or of few. */
export async function run() {
  // Each call builds a novel of its own and takes it down again, so the four don't see each
  // other's chapters or skills. The skills are varied at 50 chapters, which keeps their effect
  // apart from that of the novel's length.
  const short = await timesIn(50)
  const long = await timesIn(CHAPTERS)
  const skilled = { few: await timesIn(50, 5), many: await timesIn(50, 100) }
  return [
    {
      name: 'a chapter read by its title, 2,000 chapters / 50',
      ratio: long.reading / short.reading,
      target: 1.2,
    },
    {
      name: 'the same among 100 full skills / 5',
      ratio: skilled.many.reading / skilled.few.reading,
      target: 1.2,
    },
    {
      name: 'a word with an accent searched in 2,000 chapters / in their stored texts alone',
      ratio: long.searching / long.scanning,
      target: 1.5,
    },
  ]
}

/**
 * Fills a new conversation's database, then calls the two document tools directly, without a model
 * in between. Scanning is the bare counterpart of searching, on the same database.
 */
async function timesIn(count: number, skills = 0) {
  let projectId = ''
  const talk = await ScriptedConversation.start(async (database) => {
    // Chapters and skills are written in one transaction. The id is kept outside the callback,
    // because the scope and the scan below need it, too.
    projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Marées' })
      createChapters(
        db,
        id,
        Array.from({ length: count }, (_, at) => ({ title: `T${at}`, body: bodyOf(at) })),
      )
      for (let number = 0; number < skills; number++) writeSkill(db, number)
      return id
    })
    return { scopeType: 'project', projectId }
  })
  const { database, sessionId } = talk
  const scope: ToolScope = {
    database,
    sessionId,
    scopeType: 'project',
    projectId,
    role: 'author',
    language: 'en-US',
    interfaceLanguage: 'en-US',
    windowTokens: null,
    runId: null,
  }
  const context = { call: { id: 'c', sessionId } } as ToolExecutionContext
  // Awaited before the tools are made and before any clock starts, so loading is in none of the
  // times.
  await loadDocumentFamilies()
  const read = readDocument(scope)
  const find = findDocuments(scope)
  const reading = await median(201, (at) =>
    read.run({ kind: 'chapter', name: `T${((at % 50) * count) / 50}` }, context),
  )
  // In capitals, while the chapters have the word with one capital, so a match has to ignore case
  // and keep to the accents.
  const searching = await median(7, () => find.run({ query: 'ÉTÉ', in: 'text', kind: 'chapter' }, context))
  const scanning = await median(7, () =>
    database.read((db) => {
      const texts = db.prepare('SELECT plain_text FROM chapters WHERE project_id = ?').pluck().all(projectId)
      // The pattern is created anew for each text. With the g flag a shared one would remember
      // where its last match ended and begin the next text from there.
      return texts.filter((text) => /été/giu.test(text as string)).length
    }),
  )
  await talk.end()
  return { reading, searching, scanning }
}

function writeSkill(db: Connection, number: number): void {
  // Used for the skill and for its reference, so a skill has 48,000 characters and 100 of them
  // have 4.8 million.
  const bodyMarkdown = '潮'.repeat(24_000)
  createAgentSkill(db, {
    name: `skill-${number}`,
    displayName: `Skill ${number}`,
    description: 'When it is needed.',
    bodyMarkdown,
    targetAgents: ['writing'],
    references: [{ name: 'more', description: 'More.', bodyMarkdown }],
  })
}

const bodyOf = (chapter: number) =>
  finishedBodyOf(
    Array.from({ length: PARAGRAPHS }, (_, at) =>
      paragraphOf(`${chapter % 500 === 0 && at === 9 ? 'Été. ' : ''}${LINE.repeat(3)}`),
    ),
  )

/** Of three tries the quietest: the machine has other work, too. */
async function median(rounds: number, task: (round: number) => unknown): Promise<number> {
  const medians: number[] = []
  for (let attempt = 0; attempt < 3; attempt++) {
    const times: number[] = []
    for (let round = 0; round < rounds; round++) {
      const start = performance.now()
      await task(round)
      times.push(performance.now() - start)
    }
    // Sorted as numbers, since the default order compares them as text. The halved count is the
    // index of the middle for an odd number of rounds: 100 of 201, 3 of 7.
    medians.push(times.toSorted((one, other) => one - other)[rounds >> 1]!)
  }
  return Math.min(...medians)
}
