// Holds what a page loads before the shelf can be drawn, and that what is imported with import() really waits. An
// import through a folder's door brings that whole folder along when `sideEffects` in package.json lists it, so one
// small function may cost hundreds of kilobytes.
import { readFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { build } from 'vite'
import { root } from './setup.mjs'

/**
 * Our own files that may load at once: what always does when it is imported, what draws the shelf, and what the
 * editor can tell without its packages.
 */
const FILES = [
  ...JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).sideEffects,
  'renderer/assistant/*',
  'renderer/editor/**',
  'renderer/workspaces/home/**',
  'renderer/workspaces/settings/tabs.ts',
  'shared/**',
].map((pattern) => new RegExp(`^${pattern.replaceAll('.', '\\.').replaceAll(/\*\*?\/?/g, wildcard)}$`))

const PACKAGES =
  /^(@formatjs|@stylexjs|@tanstack|clsx|intl-messageformat|lucide-react|react|react-dom|scheduler|tabbable|tailwind-merge|use-sync-external-store|zustand)$/

function wildcard(stars) {
  return stars.startsWith('**') ? '.*' : `[^/]*${stars.slice(1)}`
}

const nameOf = (id) => relative(root, id).split(sep).join('/')

const packageOf = (id) => /.*node_modules\/([^/]+)/.exec(nameOf(id))?.[1]

function mayLoadAtOnce(id) {
  const name = packageOf(id)
  return name ? PACKAGES.test(name) : FILES.some((pattern) => pattern.test(nameOf(id)))
}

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
  for (const file of files) for (const name of bundle[file].imports) files.add(name)
  return [...files].flatMap((file) =>
    Object.entries(bundle[file].modules).flatMap(([id, { renderedLength }]) =>
      renderedLength > 0 ? id : [],
    ),
  )
}

/** One way to each package or file that has to wait. */
const tooEarly = new Map()
const notLate = []
const judge = {
  name: 'larkspindle:entry',
  generateBundle(_options, bundle) {
    const chunks = Object.values(bundle).filter(({ type }) => type === 'chunk')
    const entry = chunks.find(({ isEntry }) => isEntry)
    for (const id of loadedWith(entry, bundle)) {
      const late = packageOf(id) ?? id
      if (id.startsWith('\0') || mayLoadAtOnce(id) || tooEarly.has(late)) continue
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
  },
}
/** Scripts only: this is about what they import, and the styles take most of the time. */
const withoutStyles = {
  name: 'larkspindle:no-styles',
  enforce: 'pre',
  load: { filter: { id: /\.css$/ }, handler: () => '' },
}

await build({
  configFile: false,
  root: join(root, 'renderer'),
  logLevel: 'error',
  plugins: [withoutStyles, judge],
  build: { write: false, minify: false, rolldownOptions: { input: join(root, 'renderer/main.tsx') } },
})
report('This would load before the shelf. Import it where it is needed, with import():', [
  ...tooEarly.values(),
])
report('This import() loads nothing later, since an import beside it does so at once:', notLate)

function report(what, faults) {
  if (faults.length === 0) return
  console.error([what, ...faults].join('\n'))
  process.exitCode = 1
}
