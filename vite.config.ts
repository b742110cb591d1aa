import { join, relative } from 'node:path'
import stylex from '@stylexjs/unplugin/vite'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { stylexOptions } from './renderer/kit/stylex-options.ts'
import { productThemePlugin } from './renderer/kit/theme/product/build-plugin.ts'
import { isLinked, sourceRoot } from './scripts/source-root.ts'

/** The stylesheet that every page loads. Left alone, the kit's styles go to whichever comes first. */
const cssInjectionTarget = (file: string) => /(^|\/)kit-[^/]*\.css$/.test(file)

/** Others that a page could reach at once it needs only later. */
const OF_FIRST_PICTURE =
  /[\\/]node_modules[\\/](?:@tanstack|@formatjs|@stylexjs|clsx|intl-messageformat|lucide-react|tabbable|tailwind-merge|use-sync-external-store|zustand)[\\/]/

// The pages. They are served by the main process at the root of a private origin.
export default defineConfig({
  root: join(sourceRoot, 'renderer'),
  plugins: [productThemePlugin(), stylex({ ...stylexOptions, cssInjectionTarget }), tailwind(), react()],
  resolve: { dedupe: ['yjs', 'lexical', 'react', 'react-dom'], preserveSymlinks: isLinked },
  build: {
    outDir: '../dist/pages',
    emptyOutDir: true,
    target: 'chrome130',
    // A page takes its faces and pictures from files of its own origin, never from within a stylesheet.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4000,
    rolldownOptions: {
      input: {
        index: join(sourceRoot, 'renderer/index.html'),
        gallery: join(sourceRoot, 'renderer/gallery.html'),
      },
      output: {
        codeSplitting: {
          // What a page loads before it draws. By itself the bundler makes a file for each set of late pages that want the
          // same modules, and the browser takes its time for every one of fifty. Several are compiled side by side.
          // Nothing that is awaited before the first picture may import the last: it has that wait in it.
          groups: [
            {
              name: 'react',
              tags: ['$initial'],
              test: /^\0|[\\/]node_modules[\\/](?:react|react-dom|scheduler)[\\/]/,
            },
            { name: 'packages', tags: ['$initial'], test: OF_FIRST_PICTURE },
            { name: 'kit', tags: ['$initial'], test: /[\\/]renderer[\\/]kit[\\/]/ },
            {
              name: 'shelf',
              tags: ['$initial'],
              // From here: the folders above may have any name.
              test: (id) => /^(?:renderer|shared)[\\/](?!gallery)/.test(relative(sourceRoot, id)),
              includeDependenciesRecursively: false,
            },
          ],
        },
      },
      // Words of packages to compilers that do not read them here.
      checks: { moduleLevelDirective: false },
    },
  },
})
