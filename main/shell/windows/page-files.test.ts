/*
 * Checks how addresses and methods map to files or refusals; no file needs to exist, since nothing
 * is read.
 */
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { resolveRendererAsset } from './page-files.ts'

const root = resolve('pages')

// The 400 rows hold a broken escape, parent folders plain and escaped, a backslash and a null
// character.
test.each([
  ['/', 'GET', 'index.html'],
  ['', 'HEAD', 'index.html'],
  ['/assets/a%20b.js', 'GET', 'assets/a b.js'],
  ['/', 'POST', 405],
  ['/%E0%A4%A', 'GET', 400],
  ['/../secret', 'GET', 400],
  ['/%2e%2e/secret', 'GET', 400],
  ['/..%5csecret', 'GET', 400],
  ['/a%00.js', 'GET', 400],
])('%s by %s gives %s', (path, method, outcome) => {
  const asset = resolveRendererAsset(root, path, method)
  expect('status' in asset ? asset.status : asset.filePath).toBe(
    typeof outcome === 'number' ? outcome : join(root, outcome),
  )
})
