/*
 * Runs conversations against a scripted model server and checks what later requests carry of
 * earlier turns. The first test alternates between two providers and stops an answer in each
 * round; the second follows one sealed piece until the model changes.
 */
import { afterEach, expect, test } from 'vitest'
import type { Answer } from '../../backend/models/index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

let conversation: ScriptedConversation
afterEach(() => conversation.end())

const search = { name: 'search_product_guide', args: { query: 'goal' } }

test('a conversation goes on with either kind of model, also after it was stopped in mid-sentence', async () => {
  conversation = await ScriptedConversation.start()
  const { server } = conversation
  const { providerId } = conversation.model
  await conversation.ask('modelProviderUpdate', { id: providerId, name: 'Chat' })
  const modern = await conversation.ask('modelProviderCreate', {
    name: 'Modern',
    type: 'custom',
    baseUrl: server.url,
    apiKey: 'k',
    defaultModel: 'm',
    apiMode: 'responses',
  })
  const said: string[] = []
  let turn = 0
  for (const id of [providerId, modern.id, providerId, modern.id, modern.id]) {
    conversation.model.providerId = id
    // The counter rises with each phrase, not each round, so no two are alike; the full stop keeps
    // 'turn 1.' from matching inside 'turn 11.'.
    const phrase = (what: string) => {
      const text = `${what} of turn ${++turn}.`
      said.push(text)
      return text
    }
    const looking: Answer = { reasoning: ['Hm.'], text: [phrase('Search')], calls: [search] }
    await conversation.send(phrase('Question'), looking, { text: [phrase('Answer')] })
    expect(await conversation.settled()).toBe('completed')

    const begun = phrase('Beginning')
    await conversation.send(phrase('Demand'), { text: [begun, ' And', ' then'], pauseMs: 200 })
    // A stop before the beginning has shown up would leave no half sentence to carry on.
    await expect.poll(async () => JSON.stringify(await conversation.events())).toContain(begun)
    await conversation.ask('aiAssistantRunStop', conversation.run)
    expect(await conversation.settled()).toBe('cancelled')
  }
  await conversation.send('The end', { text: ['Bye.'] })
  expect(await conversation.settled()).toBe('completed')

  expect(server.requests.flatMap(({ refusal }) => refusal ?? [])).toEqual([])
  const last = JSON.stringify(server.requests.at(-1)!.messages)
  // Splitting gives two parts when a phrase occurs exactly once, so lost and repeated ones both
  // fail.
  expect(said.filter((phrase) => last.split(phrase).length !== 2)).toEqual([])
  // The last request goes to the second provider, which reasoned once in each of its three rounds;
  // the first one's two reasonings stay out.
  const { input } = server.requests.at(-1)!.body as { input: { type?: string }[] }
  expect(input.filter(({ type }) => type === 'reasoning')).toHaveLength(3)
})

test('what a model has sealed of its thoughts goes back with its calls, and to no other model', async () => {
  conversation = await ScriptedConversation.start(undefined, { provider: 'Gemini' })
  const { server } = conversation
  const sealAt = (at: number) =>
    /"thought_signature":"(.*?)"/.exec(JSON.stringify(server.requests.at(at)!.body))?.[1]
  const ask = async (question: string, ...answers: Answer[]) => {
    await conversation.send(question, ...answers)
    expect(await conversation.settled()).toBe('completed')
  }
  await ask('Look.', { calls: [search] }, { text: ['Found.'] })
  await ask('And now?', { text: ['Still there.'] })
  expect(server.requests).toHaveLength(3)
  const seal = sealAt(-1)
  // Request -2 carries the tool result and -1 the next question. The length also rules out that
  // both seals are undefined and therefore equal.
  expect([seal?.length, sealAt(-2)]).toEqual([36, seal])

  conversation.model.modelId = 'another'
  await ask('And you?', { text: ['So it is.'] })
  expect(sealAt(-1)).not.toBe(seal)
})
