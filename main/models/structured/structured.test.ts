/*
 * Checks how an object is found in a model's answer, and how asset drafts are made from it. Some
 * tests give `extractAndParseJson` a text directly; the others go the whole way through a local
 * model server, which takes its replies from `answers` in order. A test therefore fills `answers`
 * before it asks for a draft. The database is new for each test, while the server, its list of
 * requests and what the transport has learned of the model last for the whole file.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { z } from 'zod'
import { type Answer, type ModelServer, startModelServer } from '../../../backend/models/index.ts'
import { createProject } from '../../novel/index.ts'
import { LocalDatabase } from '../../runtime/index.ts'
import { createAsset } from '../../story/index.ts'
import { sealKeysWith } from '../providers/keys.ts'
import { createModelProvider } from '../providers/repository.ts'
import { setWorkloadModelOverride } from '../providers/selection.ts'
import { extractAssetDraftFromText, extractionSchema, generateAssetDrafts } from './asset-drafts.ts'
import { extractAndParseJson } from './find-object.ts'

/**
 * `importance` has to stay the last field: a test below changes the end of the JSON by replacing
 * `3}`.
 */
const anna = { name: 'Anna', coreSetting: 'She owes Bo.', tags: ['ferry'], importance: 3 } as const
const drafted = JSON.stringify(anna)

let database: LocalDatabase
let server: ModelServer
let answers: Answer[]
beforeAll(async () => {
  sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })
  // A request for which no answer was prepared gets a 500, so that one too many shows as a
  // failure.
  server = await startModelServer({ answers: () => answers.shift() ?? { status: 500 } })
})
afterAll(() => server.close())
beforeEach(async () => {
  database = new LocalDatabase(':memory:')
  await database.writeTransaction((db) => {
    const mine = {
      name: 'Mine',
      type: 'custom',
      baseUrl: server.url,
      apiKey: 'k',
      defaultModel: 'm',
    } as const
    const { id: providerId } = createModelProvider(db, mine)
    setWorkloadModelOverride(db, { profile: 'daily_driver', providerId })
  })
  // Vitest runs a function that `beforeEach` returns as the cleanup after that test.
  return () => database.close()
})

const draft = (text: string) => extractAssetDraftFromText(database, { text, assetType: 'character' })

// Behind thoughts, only what follows the last `</think>` is searched, so Bo is never a candidate.
// The object with a note lacks a name and does not fit. In a list, the schema has more than one
// field, so the list cannot stand for the object, and the search by braces finds the draft inside.
test.each([
  ['between words', `Here it is: ${drafted} Shall I go on?`],
  [
    'behind thoughts',
    `{"name": "?"} or ${drafted.replace('Anna', 'Bo')}?</think>\`\`\`json\n${drafted}\n\`\`\``,
  ],
  ['behind another object', `{"note": "a first try"} ${drafted}`],
  ['in a list', `[${drafted}]`],
])('a draft is found %s', (_where, answer) => {
  expect(extractAndParseJson(answer, extractionSchema)).toEqual(anna)
})

// An empty list counts here, since a bare list that fits is returned before the search that
// prefers objects with something in them. In the last answer words stand before the list, so it is
// not taken for the object, and there is no brace to begin from.
test('a list stands for the object that was to hold it, and words beside one don’t', () => {
  const schema = z.object({ findings: z.array(z.object({ quote: z.string() })) })
  const findings = [{ quote: '潮' }]
  for (const found of [findings, []])
    expect(
      extractAndParseJson(`<think>[1]</think>\n\`\`\`json\n${JSON.stringify(found)}\n\`\`\``, schema),
    ).toEqual({ findings: found })
  expect(() => extractAndParseJson('I found nothing: []', schema)).toThrow('no object')
})

// The last object that is not empty wins, which settles the first, third and fourth case. In the
// second only the empty example parses; as it says nothing, the damaged text behind it is mended
// and preferred.
test.each([
  ['an example', '{"findings": []} if all is well. Here: {"findings": [{"quote": "潮"}]}'],
  ['an example, though it is damaged', 'Not {"findings": []} but {"findings": [{"quote": "潮",}]'],
  [
    'a draft',
    '{"findings": [{"quote": "雾"}, {"quote": "潮"}]} The fog is right: {"findings": [{"quote": "潮"}]}',
  ],
  ['what it is beside', '{"findings": [{"quote": "潮"}]} Without it, {"findings": []} would do.'],
])('an answer counts, and not %s', (_what, answer) => {
  const schema = z.object({ findings: z.array(z.object({ quote: z.string() })) })
  expect(extractAndParseJson(answer, schema)).toEqual({ findings: [{ quote: '潮' }] })
})

// A quote ends a value only if what follows can stand behind one. After `"no"` comes `, and`,
// which begins no JSON value, so `withEscapedQuotes` takes that quote as part of the sentence.
test.each([
  ['他说"长夜将尽"，然后走了。', '他说"长夜将尽"，然后走了。'],
  ['She said "no", and left.', 'She said "no", and left.'],
  ['"Wait": that was all.', '"Wait": that was all.'],
])('a speaker in %s does not end the text', (setting, expected) => {
  const answer = `{"name": "Anna", "coreSetting": "${setting}", "tags": ["a", "b"], "importance": 5}`
  const found = extractAndParseJson(answer, extractionSchema)
  expect(found).toEqual({ name: 'Anna', coreSetting: expected, tags: ['a', 'b'], importance: 5 })
})

// The first answer has no brace, so its own words become the message. The blank name and the
// importance of 4 are valid JSON but fail the schema, and the message names the field. The last
// two fail before any object is looked for.
test.each([
  [{ text: ["I can't help with that."] }, 'unusable_answer', "I can't help with that."],
  [{ text: [drafted.replace('Anna', ' ')] }, 'unusable_answer', 'name'],
  [{ text: [drafted.replace('3}', '4}')] }, 'unusable_answer', 'importance'],
  [{ text: [drafted.slice(0, 30)], finish: 'length' }, 'output_limit', 'limit'],
  [{ status: 402, body: { error: { message: 'No credit left' } } }, 'provider_quota_exhausted', 'No credit'],
] satisfies [Answer, string, string][])('%j fails for its true reason', async (answer, code, message) => {
  answers = [answer]
  await expect(draft('Anna rowed.')).rejects.toMatchObject({
    code,
    message: expect.stringContaining(message) as string,
  })
})

test('a server that knows no schemas is asked without one, and from then on at once', async () => {
  const refusal = {
    status: 400,
    body: { error: { message: 'This response_format type is unavailable now' } },
  }
  // The first refusal turns `json_schema` into `json_object`, the second leaves the format out,
  // and the third request succeeds. That is remembered for this address and model, so the second
  // draft needs a single request.
  answers = [refusal, refusal, { text: [drafted] }, { text: [drafted] }]
  const asked = server.requests.length
  expect(await draft(`${'x'.repeat(5000)}`)).toEqual({ type: 'character', ...anna })
  await draft('Anna rowed.')
  const formats = server.requests
    .slice(asked)
    .map(({ body }) => (body as Record<string, unknown>).response_format)
  expect(formats).toMatchObject([{ type: 'json_schema' }, { type: 'json_object' }, undefined, undefined])
  const [system, passage] = server.requests[asked]!.messages
  expect(system?.content).toContain('"importance"')
  // The character before the run must not be an x, so exactly 3000 of the 5000 have been sent.
  expect(passage?.content).toMatch(/[^x]x{3000}$/)
})

test('drafts of a description fit their fields, and the model knows what the novel has', async () => {
  const projectId = await database.writeTransaction((db) => {
    const { id } = createProject(db, { title: 'Tides', language: 'en-US' })
    createAsset(db, { projectId: id, type: 'character', name: 'Bo' })
    return id
  })
  // ' Sea ' and 'sea' become one tag and the empty one goes, which leaves 'Sea' and '0' to '19'.
  // The limit of 12 then keeps 'Sea' and '0' to '10', the latter being `tags.slice(3, 14)`.
  const tags = [' Sea ', 'sea', '', ...Array.from({ length: 20 }, (_, index) => `${index}`)]
  const asset = { ...anna, type: 'faction', name: 'n'.repeat(100), tags }
  answers = [{ text: [JSON.stringify({ assets: [asset] })] }]
  const { assets } = await generateAssetDrafts(database, {
    prompt: ' A guild ',
    projectId,
    language: 'en-US',
  })
  expect(assets).toEqual([{ ...asset, name: 'n'.repeat(80), tags: ['Sea', ...tags.slice(3, 14)] }])
  expect(server.requests.at(-1)!.messages[0]?.content).toContain('The novel already has: "Bo" (character).')
  await expect(generateAssetDrafts(database, { prompt: ' ', language: 'en-US' })).rejects.toThrow(
    '提示词不能为空。',
  )
})
