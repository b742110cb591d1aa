import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test } from 'vitest'
import { type AddressRecord, assertPublicHttpUrl, isPublicAddress } from './address-policy.ts'
import { createGuardedFetch } from './guarded-fetch.ts'
import { createOutboundFetch, setAccountRequestAdmission } from './outbound-fetch.ts'
import { canonicalizeProviderBaseUrl, tryProviderBaseUrlOrigin } from './outbound-url.ts'
import { watchNetwork } from './own-address.ts'

const closing: (() => void)[] = []
afterEach(() => {
  for (const close of closing.splice(0)) close()
  setAccountRequestAdmission(() => {})
})

async function serve(respond: RequestListener): Promise<string> {
  const server = createServer(respond)
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  closing.push(
    () => server.closeAllConnections(),
    () => server.close(),
  )
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

test('a key can be bound to public servers and to this machine only', () => {
  const accepted = {
    'https://api.models.com/v1/': ['https://api.models.com/v1', 'public-https'],
    'http://localhost:11434/v1?x=1': ['http://localhost:11434/v1', 'loopback-http'],
    'http://[::1]:80/': ['http://[::1]', 'loopback-http'],
  }
  for (const [raw, [baseUrl, policy]] of Object.entries(accepted))
    expect(canonicalizeProviderBaseUrl(raw)).toMatchObject({ baseUrl, policy })
  const refused = {
    'http://192.168.1.10/v1': 'http 端点仅允许本机回环地址，公网请使用 https。',
    'https://10.0.0.5/v1': '不能把密钥绑定到本机或内网地址。',
    'https://127.0.0.1/v1': '不能把密钥绑定到本机或内网地址。',
    'https://nas.LAN./v1': '不能把密钥绑定到本机或内网地址。',
    'ftp://me:secret@models.com': '端点地址不能包含用户名或密码。',
    'ftp://models.com': '端点仅支持 http/https 协议。',
    'models.com': '端点地址不是有效的 URL。',
  }
  for (const [raw, message] of Object.entries(refused)) {
    expect(() => canonicalizeProviderBaseUrl(raw)).toThrow(message)
    expect(tryProviderBaseUrlOrigin(raw)).toBeNull()
  }
})

test('web pages are read from public addresses only', () => {
  const isPublic = {
    '93.184.216.34': true,
    '198.18.0.1': false,
    '100.64.0.1': false,
    '2606:2800:220:1::1': true,
    '::ffff:93.184.216.34': false,
    '64:ff9b::1': false,
    'fe80::1': false,
    nonsense: false,
  }
  for (const [address, expected] of Object.entries(isPublic))
    expect([address, isPublicAddress(address)]).toEqual([address, expected])
  expect(assertPublicHttpUrl('http://local.example.com/').host).toBe('local.example.com')
  for (const url of ['http://[::1]/', 'http://127.0.0.1./', 'http://printer.lan/'])
    expect(() => assertPublicHttpUrl(url)).toThrow('不能读取本机或内网地址。')
})

test('an endpoint on this machine leads nowhere else, and says why it could not be reached', async () => {
  const elsewhere = await serve((_request, response) => response.end('elsewhere'))
  const origin = await serve((request, response) => {
    const target = request.url === '/away' ? elsewhere : request.url === '/on' ? '/here' : undefined
    response.writeHead(target ? 307 : 500, target ? { location: target } : {})
    response.end(request.headers.authorization)
  })
  const reach = createOutboundFetch({ policy: 'loopback-http', boundOrigin: origin })
  const headers = { authorization: 'Bearer key' }
  const answer = await reach(`${origin}/on`, { headers })
  expect([answer.status, await answer.text()]).toEqual([500, 'Bearer key'])
  await expect(reach(`${origin}/away`, { headers })).rejects.toThrow('本机端点不允许跳转到其它地址。')
  const hasty = createOutboundFetch({ policy: 'loopback-http', boundOrigin: origin, maxRedirects: 0 })
  await expect(hasty(`${origin}/on`)).rejects.toThrow('出站请求重定向次数过多。')

  setAccountRequestAdmission(() => {
    throw new Error('UNAUTHENTICATED')
  })
  await expect(reach(origin)).rejects.toThrow('UNAUTHENTICATED')
  setAccountRequestAdmission(() => {})
  const gone = createOutboundFetch({ policy: 'loopback-http', boundOrigin: 'http://127.0.0.1:5999' })
  await expect(gone('http://127.0.0.1:5999/')).rejects.toMatchObject({
    code: 'NETWORK_FAILED',
    cause: { code: 'ECONNREFUSED' },
  })
})

test('a name is judged by every address that it has when the connection is made', async () => {
  const names: Record<string, AddressRecord[]> = {
    localhost: [
      { address: '127.0.0.1', family: 4 },
      { address: '93.184.216.34', family: 4 },
    ],
    'models.com': [
      { address: '93.184.216.34', family: 4 },
      { address: '10.0.0.1', family: 4 },
    ],
  }
  const lookupAll = async (name: string) => names[name] ?? []
  const local = createOutboundFetch({
    policy: 'loopback-http',
    boundOrigin: 'http://localhost:5999',
    lookupAll,
  })
  await expect(local('http://localhost:5999/')).rejects.toThrow('本机端点解析到了非回环地址。')
  const open = createOutboundFetch({ policy: 'public-https', lookupAll })
  await expect(open('https://models.com/')).rejects.toThrow('不能读取本机或内网地址。')
  await expect(open('https://nobody.com/')).rejects.toMatchObject({ code: 'NETWORK_FAILED' })
  const pages = createGuardedFetch({ lookupAll })
  await expect(pages('http://models.com/')).rejects.toMatchObject({ code: 'BLOCKED_ADDRESS' })
  await expect(pages('http://nobody.com/')).rejects.toMatchObject({ code: 'DNS_FAILED' })
})

test('a key does not follow a redirect to another server', async () => {
  const asked: [string, string | null][] = []
  const fetchImpl = (async (url: URL, init: RequestInit) => {
    asked.push([url.host, new Headers(init.headers).get('authorization')])
    const location = { 'a.com': 'https://a.com/2', 'a.com2': 'https://b.com/' }[
      url.host + url.pathname.slice(1)
    ]
    return new Response(null, location ? { status: 302, headers: { location } } : { status: 200 })
  }) as unknown as typeof import('undici').fetch
  const reach = createOutboundFetch({ policy: 'public-https', fetchImpl })
  await reach('https://a.com/', { headers: { Authorization: 'Bearer key' } })
  expect(asked).toEqual([
    ['a.com', 'Bearer key'],
    ['a.com', 'Bearer key'],
    ['b.com', null],
  ])
})

test('a network that came back is told from another one', async () => {
  const addresses = ['10.0.0.2', null, '10.0.0.2', '10.0.0.2', '172.20.0.9']
  const heard: boolean[] = []
  const readAddress = async () => addresses.shift() ?? null
  closing.push(watchNetwork((isAnother) => heard.push(isAnother), { readAddress, everyMs: 1 }))
  await expect.poll(() => heard).toEqual([false, true])
})
