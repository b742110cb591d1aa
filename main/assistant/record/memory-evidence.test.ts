/*
 * Checks which stored words may serve as evidence for something the assistant remembers, and what
 * becomes of a memory when that evidence changes. Each test gets a fresh database with one project
 * and one conversation. `say` adds a message and leaves its run in `runId`, which `scope` reads on
 * each call, so a validation is judged from the latest run. What `validate` returns is then handed
 * to the functions that store or update a memory. `refusalOf` turns both outcomes into plain
 * strings that can be compared.
 */
import { beforeEach, expect, test } from 'vitest'
import type { MemoryEvidenceRef } from '../../../shared/story/index.ts'
import { createProject } from '../../novel/index.ts'
import { type Connection, createEmptyAccountDatabase, systemEnv } from '../../runtime/index.ts'
import {
  createAgentMemory,
  createAsset,
  createUserMemory,
  listAgentMemories,
  readMemoryEvidenceSource,
  updateAgentMemory,
  updateAsset,
  validateMemoryEvidence,
} from '../../story/index.ts'
import { authorSays } from './author-says.ts'
import { closeForRun, type ContentOrigin } from './messages.ts'
import { createAiAssistantSession } from './sessions/sessions.ts'

// What the assistant may remember rests on the messages that are stored here.

let connection: Connection
let projectId: string
let runId: string
beforeEach(() => {
  connection = createEmptyAccountDatabase()
  projectId = createProject(connection, { title: 'Tides' }).id
  createAiAssistantSession(connection, { scopeType: 'project', projectId }, 'session')
  // Empty until `say` runs, so a test has to call `say` before it validates anything.
  runId = ''
})

/** Ends the run before, since a conversation has one at a time. */
function say(content: string, origin: ContentOrigin = 'author'): MemoryEvidenceRef {
  // Needs no filter by conversation, as the database of a test holds just one.
  connection.prepare("UPDATE ai_assistant_runs SET status = 'completed'").run()
  const userMessageId = crypto.randomUUID()
  runId = authorSays(connection, content, { sessionId: 'session', userMessageId, origin })
  return { kind: 'user_message', referenceId: userMessageId, quote: content }
}

const scope = () => ({ sessionId: 'session', projectId, runId })
const validate = (content: string, ...evidenceRefs: MemoryEvidenceRef[]) =>
  validateMemoryEvidence({ database: connection, ...scope() }, { scope: 'project', content, evidenceRefs })
/**
 * An error without a code gives undefined, which equals neither 'accepted' nor a refusal code, so
 * an unexpected failure cannot pass for a refusal.
 */
const refusalOf = (attempt: () => unknown): unknown => {
  try {
    attempt()
  } catch (error) {
    return (error as { code?: string }).code
  }
  return 'accepted'
}

test('the assistant remembers whole statements of the author, and nothing more', () => {
  // The blank line matters: "Ada never lies." stands alone and can be remembered, while "She hates
  // rain." shares its paragraph with another sentence and is refused. Extra spaces in a quote do
  // no harm.
  const first = say('Ada never lies.\n\nShe is tall. She hates rain.')
  const quote = (words: string): MemoryEvidenceRef => ({ ...first, quote: words })
  const second = say('Keep it short.')
  // Stored by the same path as the others; its origin alone makes it unavailable as evidence.
  const delegated = say('Ada is a spy.', 'agent_delegation')
  const cases: [content: string, refs: MemoryEvidenceRef[], expected: string][] = [
    ['Ada never lies.', [quote('Ada  never lies. ')], 'accepted'],
    ['Ada never lies.\nKeep it short.', [quote('Ada never lies.'), second], 'accepted'],
    ['She hates rain.', [quote('She hates rain.')], 'memory_evidence_insufficient'],
    ['Ada never lies, ever.', [quote('Ada never lies.')], 'memory_evidence_insufficient'],
    ['', [], 'memory_evidence_insufficient'],
    ['Keep it short.', Array.from({ length: 5 }, () => second), 'memory_evidence_insufficient'],
    ['Ada is a spy.', [delegated], 'memory_evidence_unavailable'],
    ['Ada never lies.', [{ ...first, referenceId: 'nobody' }], 'memory_evidence_unavailable'],
  ]
  for (const [content, refs, expected] of cases) {
    expect(
      refusalOf(() => validate(content, ...refs)),
      content,
    ).toBe(expected)
  }
  // `runId` is still that of the delegated message here. Nothing was streamed, so `finalText`
  // becomes the answer's text.
  closeForRun(connection, runId, { status: 'completed', finalText: 'Ada is kind.' })
  const answer = connection.prepare("SELECT id FROM ai_assistant_messages WHERE role = 'assistant'").pluck()
  // Still claims to be a 'user_message', but points to the assistant's own answer: the kind that a
  // reference names does not make its words the author's.
  const own = { ...second, referenceId: answer.get() as string, quote: 'Ada is kind.' }
  expect(refusalOf(() => validate('Ada is kind.', own))).toBe('memory_evidence_unavailable')
  // Comes last, because revoking the conversation takes away even evidence that was accepted
  // above.
  connection.prepare('UPDATE ai_assistant_sessions SET revoked_at = 1').run()
  expect(refusalOf(() => validate('Keep it short.', second))).toBe('memory_evidence_unavailable')
})

test('an answered question counts as the author’s words', () => {
  say('Ask me.')
  // The second entry has no answers and yields no statement, though the source's text keeps the
  // whole JSON.
  const answer = JSON.stringify([{ question: 'Who lies?', answers: ['Bo', 'Cy'] }, { question: 1 }])
  const interaction = JSON.stringify({ kind: 'ask', answer, memoryAuthorRevision: 7 })
  // Takes its ids from the one message there is; a second message would yield a second row with
  // the id 'ask'.
  connection
    .prepare(
      `INSERT INTO ai_assistant_message_parts (id, session_id, message_id, run_id, ordinal, kind, tool_name,
         lifecycle_status, interaction_kind, interaction_json, payload_json, created_at, updated_at)
       SELECT 'ask', session_id, id, run_id, 99, 'tool', 'ask', 'completed', 'ask', ?, '{}', 0, 0
       FROM ai_assistant_messages`,
    )
    .run(interaction)
  // Names the part that holds the question, not its message.
  const reference = { kind: 'ask_answer', referenceId: 'ask' } as const
  expect(readMemoryEvidenceSource(connection, scope(), reference)).toEqual({
    text: answer,
    statements: ['Question: Who lies? Answer: Bo; Cy'],
    ordinal: 99,
    authorMemoryRevision: 7,
  })
})

test('a memory knows whether the asset that it quotes still says so', () => {
  say('Remember her.')
  const { id, updatedAt } = createAsset(connection, {
    projectId,
    name: 'Ada',
    type: 'character',
    coreSetting: 'Ada is tall.',
  })
  const quote = 'Ada is tall.'
  const reference: MemoryEvidenceRef = {
    kind: 'project_asset',
    referenceId: id,
    quote,
    field: 'coreSetting',
    version: String(updatedAt),
  }
  const source = validate(quote, reference)
  createAgentMemory(connection, { projectId, content: quote, source: 'agent' }, source)
  // A function, since the state has to be read anew after each change to the asset.
  const provenance = () => listAgentMemories(connection, projectId)[0]?.provenance
  expect(provenance()).toEqual({ actor: 'assistant', state: 'available', evidence: [reference] })
  // The clock is moved on by one so that the change cannot fall in the same millisecond as the
  // creation.
  updateAsset(connection, { id, coreSetting: 'Ada is small.' }, { ...systemEnv, now: () => updatedAt + 1 })
  expect(provenance()).toMatchObject({ state: 'changed', evidence: [{ quote }] })
  expect(refusalOf(() => validate(quote, reference))).toBe('memory_evidence_changed')
  // Out of the project, the asset no longer lends its words: the quote is blanked, whereas a mere
  // change left it readable.
  updateAsset(connection, { id, linkedProjectId: null })
  expect(provenance()).toMatchObject({ state: 'unavailable', evidence: [{ quote: '' }] })

  const general = { scope: 'user', content: quote, evidenceRefs: [reference] } as const
  const attempt = () =>
    validateMemoryEvidence({ database: connection, ...scope() }, { ...general, evidenceRefs: [reference] })
  // The asset is unavailable by now, yet the refusal is 'insufficient': an asset of one project
  // cannot support a memory of scope 'user'.
  expect(refusalOf(attempt)).toBe('memory_evidence_insufficient')
})

test('the assistant cannot overwrite what the author wrote last with older words', () => {
  const old = say('Short sentences.')
  // Validated before the author's edit and used again after it, which is what makes it stale.
  const oldSource = validate('Short sentences.', old)
  const { id } = createAgentMemory(connection, { projectId, content: 'Short sentences.' }, oldSource)
  updateAgentMemory(connection, id, { content: 'Long sentences.' }, { actor: 'author', evidence: [] })
  const revert = () => updateAgentMemory(connection, id, { content: 'Short sentences.' }, oldSource)
  expect(refusalOf(revert)).toBe('memory_evidence_changed')
  expect(listAgentMemories(connection, projectId)).toMatchObject([{ content: 'Long sentences.' }])

  // `say` runs first, as an argument, so `validate` already sees the new run.
  const newer = validate('No sentences.', say('No sentences.'))
  updateAgentMemory(connection, id, { content: 'No sentences.' }, newer)
  // Accepting newer evidence does not make the old source usable again.
  expect(refusalOf(revert)).toBe('memory_evidence_changed')
  // What holds for all novels has an origin of its own.
  expect(createUserMemory(connection, 'Short sentences.', null).provenance.actor).toBe('unknown')
})
