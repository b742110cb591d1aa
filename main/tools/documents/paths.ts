import { DocumentError } from '../../assistant/calls/index.ts'

/**
 * Documents lie at paths such as `app://projects/1f/rules.md`. The program makes them, so it accepts only those that it
 * would have made: one document never has two paths.
 */
export interface ParsedDocumentPath {
  /** What the author has, or a draft of this conversation. */
  scheme: 'app' | 'draft'
  segments: string[]
  directory: boolean
}

const MAX_LENGTH = 2048
/** Control characters and separators, as they are written. */
const FORBIDDEN = /%([01]|2F|5C)/

export const documentPath = (
  scheme: ParsedDocumentPath['scheme'],
  segments: readonly string[],
  directory = false,
): string => `${scheme}://${segments.map(encodeURIComponent).join('/')}${directory ? '/' : ''}`

export function parseDocumentPath(path: string): ParsedDocumentPath {
  const [, scheme, rest] = /^(app|draft):\/\/([^?#]+)$/s.exec(path) ?? []
  if (!rest || path.length > MAX_LENGTH) refuse('Use a document path returned by the tools.')
  const directory = rest.endsWith('/')
  const segments = rest
    .slice(0, directory ? -1 : undefined)
    .split('/')
    .map(decodedSegment)
  return { scheme: scheme as ParsedDocumentPath['scheme'], segments, directory }
}

function decodedSegment(written: string): string {
  let segment: string
  try {
    segment = decodeURIComponent(written)
  } catch {
    return refuse('Invalid path encoding.')
  }
  const isStep = segment === '' || segment === '.' || segment === '..'
  if (isStep || FORBIDDEN.test(written) || encodeURIComponent(segment) !== written)
    refuse('Use canonical document paths without traversal or separators in identifiers.')
  return segment
}

function refuse(message: string): never {
  throw new DocumentError('INVALID_PATH', message)
}
