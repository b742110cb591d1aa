/*
 * Turns the path of a page's request into a file below one root folder and reads it. Resolving
 * touches no disk and settles refusals first; only a resolved path is read.
 */
import { readFile } from 'node:fs/promises'
import { extname, join, resolve, sep } from 'node:path'
import type { PageAnswer } from '../../../desktop/index.ts'

const MIME_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.txt': 'text/plain; charset=utf-8',
}

type ResolvedAsset = { filePath: string; mimeType: string } | { status: 400 | 404 | 405 }

/** Finds the file behind a page's address; every refusal is a bare status. */
export function resolveRendererAsset(root: string, path: string, method: string): ResolvedAsset {
  if (method !== 'GET' && method !== 'HEAD') return { status: 405 }
  let decoded: string
  try {
    decoded = decodeURIComponent(path)
  } catch {
    return { status: 400 }
  }
  // Tested after decoding, so "%2e%2e" counts as "..". Only a whole segment is refused: "a..b"
  // passes.
  if (/[\0\\]/.test(decoded) || decoded.split('/').includes('..')) return { status: 400 }
  // The leading dot keeps the path relative; resolve would drop the root before an absolute one.
  const file = resolve(root, `.${decoded.startsWith('/') ? '' : '/'}${decoded}`)
  // Asks the decoded path, because resolve has removed the closing slash.
  const target = decoded === '' || decoded.endsWith('/') ? join(file, 'index.html') : file
  // With the separator, a sibling such as "pages2" does not pass for "pages".
  if (!target.startsWith(resolve(root) + sep)) return { status: 404 }
  return {
    filePath: target,
    mimeType: MIME_TYPES[extname(target).toLowerCase()] ?? 'application/octet-stream',
  }
}

/** Serves the built pages below `root`. */
export function createPageFiles(root: string) {
  return async function answerPageFile(path: string, method: string): Promise<PageAnswer> {
    const asset = resolveRendererAsset(root, path, method)
    if ('status' in asset) return { status: asset.status }
    try {
      const body = await readFile(asset.filePath)
      return { status: 200, headers: { 'Content-Type': asset.mimeType }, body }
    } catch {
      return { status: 404 }
    }
  }
}
