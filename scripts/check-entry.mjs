// Holds what a page loads before the shelf can be drawn and what the main process loads before its first window, and
// that what is imported with import() really waits. An import through a folder's door brings that whole folder along
// when `sideEffects` in package.json lists it, so one small function may cost hundreds of kilobytes.

import { readFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { build } from 'vite'
import { root } from './setup.mjs'

/**
 * Our own files that a page may load at once: what always does when it is imported, what draws the shelf with its offer
 * of cloud sync, what a reset says, whether a tour leads the author, whether there is a pet, that there is a new version, and what the editor can tell without its packages.
 */
const PAGE_FILES = [
  ...JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).sideEffects,
  'renderer/assistant/*',
  'renderer/editor/**',
  'renderer/guide/tour/tour-store.ts',
  'renderer/guide/tours.tsx',
  'renderer/models/serving-model.ts',
  'renderer/pet/late-pet.tsx',
  'renderer/pet/pet-store.ts',
  'renderer/pet/preferences.ts',
  'renderer/shell/banners/*',
  'renderer/shell/chapters/arrange-chapters.ts',
  'renderer/shell/device/*',
  'renderer/shell/sync/*',
  'renderer/shell/unsaved/places.ts',
  'renderer/shell/unsaved/unsaved-texts.ts',
  'renderer/shell/unsaved/written-elsewhere.ts',
  'renderer/shell/updates/sidebar-update.tsx',
  'renderer/shell/updates/update-store.ts',
  'renderer/workspaces/home/**',
  'renderer/workspaces/references/search.ts',
  'renderer/workspaces/settings/tabs.ts',
  'shared/**',
].map((pattern) => new RegExp(`^${pattern.replaceAll('.', '\\.').replaceAll(/\*\*?\/?/g, wildcard)}$`))

const PAGE_PACKAGES =
  /^(@formatjs|@stylexjs|@tanstack|clsx|intl-messageformat|lucide-react|react|react-dom|scheduler|tabbable|tailwind-merge|use-sync-external-store|zustand)$/

const MAIN_PACKAGES = /^(@bufbuild|@connectrpc|better-sqlite3|ipaddr.js|jsonrepair|lib0|yjs|zod)$/

function wildcard(stars) {
  return stars.startsWith('**') ? '.*' : `[^/]*${stars.slice(1)}`
}

const nameOf = (id) => relative(root, id).split(sep).join('/')

const packageOf = (id) => /.*node_modules\/([^/]+)/.exec(nameOf(id))?.[1]

/** The shortest way of imports from the page to the module. */
function wayTo(wanted, entry, importsOf) {
  const ways = [[entry]]
  const seen = new Set([entry])
  for (const way of ways) {
    if (way.at(-1) === wanted) return way.map(nameOf).join(' → ')
    for (const id of importsOf(way.at(-1))) {
      if (seen.has(id)) continue
      seen.add(id)
      ways.push([...way, id])
    }
  }
  return nameOf(wanted)
}

/** The modules that load when this chunk does. */
function loadedWith(chunk, bundle) {
  const files = new Set([chunk.fileName])
  for (const file of files) for (const name of bundle[file].imports) if (bundle[name]) files.add(name)
  return [...files].flatMap((file) =>
    Object.entries(bundle[file].modules).flatMap(([id, { renderedLength }]) =>
      renderedLength > 0 ? id : [],
    ),
  )
}

/** Judges what is put together: only `packages` and `files` may load at once. */
const judge = ({ what, packages, files }) => ({
  name: 'larkspindle:entry',
  generateBundle(_options, bundle) {
    /** One way to each package or file that has to wait. */
    const tooEarly = new Map()
    const notLate = []
    const chunks = Object.values(bundle).filter(({ type }) => type === 'chunk')
    const entry = chunks.find(({ isEntry }) => isEntry)
    for (const id of loadedWith(entry, bundle)) {
      const name = packageOf(id)
      const mayLoad = name ? packages.test(name) : files.some((pattern) => pattern.test(nameOf(id)))
      const late = name ?? id
      if (id.startsWith('\0') || mayLoad || tooEarly.has(late)) continue
      const importsOf = (from) => this.getModuleInfo(from).importedIds
      tooEarly.set(late, wayTo(id, entry.facadeModuleId, importsOf))
    }
    for (const chunk of chunks) {
      const loaded = new Set(loadedWith(chunk, bundle))
      for (const id of Object.keys(chunk.modules)) {
        for (const late of this.getModuleInfo(id)?.dynamicallyImportedIds ?? []) {
          const early = this.getModuleInfo(late)?.importers.find((importer) => loaded.has(importer))
          if (early) notLate.push(`${nameOf(id)} waits with ${nameOf(late)}, ${nameOf(early)} does not`)
        }
      }
    }
    report(
      `This would load before ${what}. Import it late, or let it in at the top of check-entry.mjs when it is small:`,
      [...tooEarly.values()],
    )
    report('This import() loads nothing later, since an import beside it does so at once:', notLate)
  },
})

function report(what, faults) {
  if (faults.length === 0) return
  console.error([what, ...faults].join('\n'))
  process.exitCode = 1
}

/** The lists of words grow, and only workers and settings want them: these pages load none. */
const WITHOUT_WORD_LISTS = ['renderer/main.tsx', 'renderer/workspaces/novel/writing/chapter-prose.tsx']

const withoutWordLists = {
  name: 'larkspindle:no-word-lists',
  generateBundle(_options, bundle) {
    const chunks = Object.values(bundle).filter(({ type }) => type === 'chunk')
    for (const page of WITHOUT_WORD_LISTS) {
      const chunk = chunks.find(({ modules }) => join(root, page) in modules)
      const lists = loadedWith(chunk, bundle).filter((id) =>
        nameOf(id).startsWith('shared/lint/words/platform/'),
      )
      report(
        `${page} would load lists of words. Leave them to the worker of the prose check:`,
        lists.map(nameOf),
      )
    }
  },
}

/** Scripts only: this is about what they import, and the styles take most of the time. */
const withoutStyles = {
  name: 'larkspindle:no-styles',
  enforce: 'pre',
  load: { filter: { id: /\.css$/ }, handler: () => '' },
}

const quickly = { configFile: false, logLevel: 'error' }
await build({
  ...quickly,
  root: join(root, 'renderer'),
  plugins: [
    withoutStyles,
    withoutWordLists,
    judge({ what: 'the shelf', packages: PAGE_PACKAGES, files: PAGE_FILES }),
  ],
  build: { write: false, minify: false, rolldownOptions: { input: join(root, 'renderer/main.tsx') } },
})
await build({
  ...quickly,
  root,
  plugins: [judge({ what: 'the first window', packages: MAIN_PACKAGES, files: [/./] })],
  ssr: { noExternal: true, external: ['better-sqlite3', 'sharp', '@napi-rs/keyring', '@vscode/ripgrep'] },
  build: { write: false, ssr: 'main/index.ts', target: 'node20' },
})
