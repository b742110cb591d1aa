/*
 * Plays one scripted conversation through the life of a pitch: the model's section writes wait for
 * approval, a novel consumes the pitch, a later write is refused, and purging the novel removes
 * the pitch. The order matters, as each step builds on the state that the last one left.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { consumeIntoProject, viewPitchBrief } from '../../../assistant/record/index.ts'
import { createProject, deleteProject, purgeProject } from '../../../novel/index.ts'
import { ScriptedConversation } from '../../scripted-conversation.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
})
afterEach(() => talk.end())

const replace = (name: string, content: string) => ({
  name: 'replace_document',
  args: { kind: 'pitch-section', name, content },
})

/**
 * Answers the approval requests in the event log one by one; the run is expected to complete only
 * after that.
 */
async function approveAll(): Promise<void> {
  expect(await talk.settled()).toBe('waiting_user')
  const asked = (await talk.events()).filter(({ eventType }) => eventType === 'approval_requested')
  for (const { payload } of asked)
    await talk.ask('aiAssistantApprovalRespond', {
      ...talk.run,
      interactionId: payload.interactionId as string,
      approved: true,
    })
  expect(await talk.settled()).toBe('completed')
}

/**
 * Gives undefined when there is no brief at all, which the last check relies on, and leaves out
 * sections that are still empty.
 */
const written = () =>
  talk.database
    .read((db) => viewPitchBrief(db, talk.sessionId))
    ?.sections.filter(({ content }) => content)
    .map(({ key, content }) => `${key}: ${content}`)

test('an idea takes shape in the sections that the model hears of, until a novel is made of it', async () => {
  const ferry = replace('premise', 'A ferry that never lands.')
  await talk.send('Let us begin.', { calls: [ferry, replace('world', 'A delta.')] }, { text: ['Noted.'] })
  await approveAll()
  expect(written()).toEqual(['premise: A ferry that never lands.', 'world: A delta.'])
  // The first request was sent before any write, hence version 0. The quotes are escaped since the
  // entry is itself JSON text inside a JSON string.
  const heard = JSON.stringify(talk.server.requests[0]!.messages)
  expect(heard).toContain(String.raw`{\"kind\":\"pitch-section\",\"name\":\"premise\",\"version\":0}`)

  const projectId = await talk.database.writeTransaction((db) => {
    const { id } = createProject(db, { title: 'Ferry', language: 'en-US' })
    consumeIntoProject(db, { sessionId: talk.sessionId, projectId: id })
    return id
  })
  await talk.send('Another idea!', { calls: [replace('premise', 'A lamp.')] }, { text: ['I see.'] })
  // No approval is awaited this time: the refusal reaches the model as a tool answer and the run
  // ends normally.
  expect(await talk.settled()).toBe('completed')
  expect(talk.toolAnswers().at(-1)).toContain('A new idea needs a new conversation.')
  expect(written()?.[0]).toBe('premise: A ferry that never lands.')

  await talk.database.writeTransaction((db) => deleteProject(db, projectId))
  expect(await purgeProject(talk.database, projectId)).toEqual({ purged: true })
  expect(written()).toBeUndefined()
})
