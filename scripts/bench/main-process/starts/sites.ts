import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

// All sites, in a process of their own: the program would otherwise stand still for their work, too.

const PAGE = '<p>A keeper earned £50 a year, and the oil was free. '.repeat(20)
const SCRIPTS = Array.from({ length: 30 }, (_, at) => `<script src="/${at}.js"></script>`).join('')
/** "灯塔看守人" as it was saved before everybody wrote UTF-8, a megabyte of it, without a word on how. */
const LONG_PAGE = Buffer.concat([
  Buffer.from('<html><body>'),
  ...Array.from({ length: 10_000 }, () =>
    Buffer.from(`3c703e${'b5c6cbfebfb4cad8c8cb2c'.repeat(9)}0a`, 'hex'),
  ),
])

const web = createServer(({ url = '' }, response) => {
  const { pathname } = new URL(url, 'http://site.com')
  if (pathname.endsWith('.js')) return void response.end('document.title += "."')
  response.setHeader('content-type', pathname === '/long' ? 'text/html' : 'text/html; charset=utf-8')
  if (pathname === '/slow') return void setTimeout(() => response.end(PAGE), 500)
  response.end(pathname === '/long' ? LONG_PAGE : pathname === '/scripts' ? PAGE + SCRIPTS : PAGE)
})

web.listen(0, '127.0.0.1', () => process.send!(`127.0.0.1:${(web.address() as AddressInfo).port}`))
