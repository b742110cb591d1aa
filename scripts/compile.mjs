// Lets a script use the program's own modules: they are TypeScript, which Node itself does not run.

import { join, relative, resolve, sep } from 'node:path'
import { isCurrent } from './build.mjs'
import { alone, root, run } from './setup.mjs'

const SOURCES = ['main', 'desktop', 'shared', 'bridge', 'proto', 'backend', 'scripts', 'e2e']

/**
 * Bundles a module with everything of ours that it imports, and answers where the result lies: beside the program,
 * whose threads it may start. Many tests ask at once, so it is made once and never written over while one runs it.
 */
export async function compile(entry) {
  const made = join(root, 'dist', 'main', `${nameOf(entry)}.js`)
  alone(() => {
    if (!isCurrent(made, SOURCES)) run('node', [import.meta.filename, entry])
  })
  return made
}

/** The program's own files lie there, too, and some have the same names. */
const nameOf = (entry) => relative(root, resolve(root, entry)).replace(/\.ts$/, '').replaceAll(sep, '-')

async function bundle(entry) {
  const { build } = await import('vite')
  const name = nameOf(entry)
  await build({
    root,
    configFile: false,
    logLevel: 'warn',
    build: {
      outDir: join(root, 'dist', 'main'),
      emptyOutDir: false,
      ssr: true,
      target: 'node20',
      sourcemap: true,
      rolldownOptions: {
        input: resolve(root, entry),
        output: { entryFileNames: `${name}.js`, chunkFileNames: `${name}-[name]-[hash].js` },
      },
    },
  })
}

if (process.argv[1] === import.meta.filename) await bundle(process.argv[2])
