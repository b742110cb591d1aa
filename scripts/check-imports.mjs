// Holds the directions in which code may import. A top folder reaches only what is listed for it; inside
// main/ and renderer/ a subject reaches only the subjects named before it, and always through their index.ts.

import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { root } from './setup.mjs'

const REACHES = {
  shared: [],
  proto: [],
  desktop: ['shared'],
  bridge: ['shared'],
  renderer: ['bridge', 'shared'],
  main: ['desktop', 'proto', 'shared'],
  backend: ['proto', 'resources', 'shared', 'templates'],
}

const SUBJECTS = {
  main: [
    'texts',
    'runtime',
    'ipc',
    'network',
    'shell',
    'sync/outbox',
    'novel/manuscripts',
    'novel',
    'story',
    'skills',
    'templates',
    'prompts',
    'models',
    'assistant/record',
    'assistant/calls',
    'assistant',
    'tools',
    'rewriting',
    'subagents',
    'research',
    'web',
    'review',
    'sync',
  ],
  renderer: [
    'kit',
    'shell',
    'models',
    'skills',
    'voice',
    'story',
    'templates',
    'pet',
    'guide',
    'editor',
    'assistant',
    'workspaces',
  ],
}

/** Where the tests of other subjects start from; no program code may. */
const TEST_SCENES = [
  'main/assistant/record/author-says.ts',
  'main/ipc/ask-as-page.ts',
  'main/novel/documents/novel-on-disk.ts',
  'main/novel/manuscripts/archive-of.ts',
  'main/research/measure/measured-here.ts',
  'main/runtime/migrations/database-at.ts',
  'main/story/story-on-paper.ts',
  'main/sync/histories/history.ts',
  'main/sync/synced-computer.ts',
  'main/tools/scripted-conversation.ts',
  'main/web/pages/page-read-here.ts',
  'renderer/shell/data/scripted-news.ts',
]
const isTest = (file) => /\.test\.tsx?$/.test(file) || TEST_SCENES.includes(file.split(sep).join('/'))

const IMPORT =
  /(?:^|\n)\s*(?:import|export)\s[^;'"]*?from\s*['"](\.[^'"]+)['"]|import\s*\(?\s*['"](\.[^'"]+)['"]/g

function sourceFiles(folder) {
  return readdirSync(join(root, folder), { recursive: true })
    .map((name) => join(folder, name))
    .filter((name) => /\.tsx?$/.test(name) && !name.includes(`${sep}gen${sep}`))
}

/** `sync/outbox` is a subject of its own inside `sync`: the longest name wins. */
function subjectOf(top, path) {
  const inside = relative(top, path).split(sep).join('/')
  return SUBJECTS[top]
    ?.filter((subject) => inside.startsWith(`${subject}/`))
    .sort((one, other) => other.length - one.length)[0]
}

function forbiddenImport(from, to) {
  const [fromTop] = from.split(sep)
  const [toTop] = to.split(sep)
  // What stands in for the world outside: the main process is tested against the real local backend.
  if (toTop === 'backend' && isTest(from)) return undefined
  if (fromTop !== toTop) {
    return REACHES[fromTop]?.includes(toTop) ? undefined : `${fromTop}/ does not import from ${toTop}/`
  }
  const subjects = SUBJECTS[fromTop]
  const fromSubject = subjectOf(fromTop, from)
  const toSubject = subjectOf(fromTop, to)
  // Files at the top of main/ and renderer/ put the subjects together and may import all of them.
  if (!subjects || !fromSubject || !toSubject || fromSubject === toSubject) return undefined
  if (subjects.indexOf(toSubject) > subjects.indexOf(fromSubject)) {
    return `${fromSubject} comes before ${toSubject}: use a slot or a port that ${fromSubject} declares`
  }
  if (isTest(from) && TEST_SCENES.includes(to.split(sep).join('/'))) return undefined
  const door = join(fromTop, toSubject, 'index.ts')
  return to === door ? undefined : `import ${toSubject} through its index.ts`
}

const faults = []
for (const top of Object.keys(REACHES)) {
  for (const file of sourceFiles(top)) {
    for (const [, from, bare] of readFileSync(join(root, file), 'utf8').matchAll(IMPORT)) {
      const target = relative(root, resolve(root, dirname(file), from ?? bare))
      const fault = forbiddenImport(file, target)
      if (fault) faults.push(`${file}: ${from ?? bare}: ${fault}`)
    }
  }
}
if (faults.length) {
  console.error(faults.join('\n'))
  process.exitCode = 1
}
