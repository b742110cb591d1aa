// Lets a script use the program's own modules: they are TypeScript, which Node itself does not run.
import { basename, join } from 'node:path'
import { root } from './setup.mjs'

/** Bundles a module with everything of ours that it imports, and answers where the result lies. */
export async function compile(entry) {
  const { build } = await import('vite')
  const outDir = join(root, 'dist', 'scripts')
  const name = `${basename(entry, '.ts')}.js`
  await build({
    root,
    configFile: false,
    logLevel: 'warn',
    build: {
      outDir,
      emptyOutDir: false,
      ssr: true,
      target: 'node20',
      sourcemap: true,
      rolldownOptions: { input: entry, output: { entryFileNames: name } },
    },
  })
  return join(outDir, name)
}
