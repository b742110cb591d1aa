import { createGrpcTransport } from '@connectrpc/connect-node'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { setPushTargets } from '../../ipc/index.ts'
import { researchSubsystem } from '../../research/index.ts'
import { accountRuntime, LocalDatabase } from '../../runtime/index.ts'
import { templatesSubsystem } from '../../templates/index.ts'
import { webSubsystem } from '../index.ts'

const here = vi.hoisted(() => ({ transport: undefined as unknown }))
vi.mock('../../shell/index.ts', async (original) => ({
  ...(await original<object>()),
  authService: () => ({
    resolveTransports: () => ({ main: here.transport }),
    callProtected: (call: () => Promise<unknown>) => call(),
  }),
}))

let cloud: TestCloud
let database: LocalDatabase
let pushes: string[] = []

beforeAll(async () => {
  cloud = await TestCloud.start()
  accountRuntime.select('somebody')
  const getDatabase = () => database
  webSubsystem.registerRankingsHandlers!(getDatabase)
  researchSubsystem.registerDeconstructionHandlers!(getDatabase)
  templatesSubsystem.registerTemplateHandlers!(getDatabase)
  setPushTargets(() => [{ push: (channel) => void pushes.push(channel) }])
})
afterAll(() => cloud.stop())
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  pushes = []
  connect()
})

function connect(baseUrl = cloud.backend.addresses.LARKSPINDLE_GRPC_URL) {
  here.transport = createGrpcTransport({
    baseUrl,
    interceptors: [
      (next) => (request) => {
        request.header.set('authorization', `Bearer ${cloud.accessToken}`)
        return next(request)
      },
    ],
  })
}
/** Nobody answers at this address. */
const disconnect = () => connect('http://127.0.0.1:9')

test('every official template can be copied, each in the author’s language, and is there offline once it was seen', async () => {
  const list = (locale: 'zh-CN' | 'en-US') => askAsPage('officialTemplateList', { locale })
  const [chinese, english] = [await list('zh-CN'), await list('en-US')]
  if (chinese.status !== 'available' || english.status !== 'available') throw new Error('No templates')
  expect(english.items.map(({ title }) => title)).toContain('The last boat')
  expect(chinese.items.map(({ title }) => title)).not.toContain('The last boat')
  expect(chinese.items).toHaveLength(english.items.length)
  for (const { id, title } of [...chinese.items, ...english.items]) {
    const intentId = crypto.randomUUID()
    const copy = await askAsPage('officialTemplateCopy', { id, intentId })
    expect(copy).toMatchObject({ title, derivedFrom: { kind: 'official', id } })
    expect((await askAsPage('officialTemplateCopy', { id, intentId })).id).toBe(copy.id)
  }
  disconnect()
  expect(await list('en-US')).toEqual(english)
})
