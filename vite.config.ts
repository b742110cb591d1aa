import stylex from '@stylexjs/unplugin/vite'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { stylexOptions } from './renderer/kit/stylex-options.ts'
import { productThemePlugin } from './renderer/kit/theme/product/build-plugin.ts'

/** The stylesheet that every page loads. Left alone, the kit's styles go to whichever comes first. */
const cssInjectionTarget = (file: string) => /(^|\/)page-[^/]*\.css$/.test(file)

// The pages. They are served by the main process at the root of a private origin.
export default defineConfig({
  root: 'renderer',
  plugins: [productThemePlugin(), stylex({ ...stylexOptions, cssInjectionTarget }), tailwind(), react()],
  resolve: { dedupe: ['yjs', 'lexical', 'react', 'react-dom'] },
  build: {
    outDir: '../dist/pages',
    emptyOutDir: true,
    target: 'chrome130',
    // A page takes its faces and pictures from files of its own origin, never from within a stylesheet.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4000,
    rolldownOptions: {
      input: { index: 'renderer/index.html', gallery: 'renderer/gallery.html' },
      // Words of packages to compilers that do not read them here.
      checks: { moduleLevelDirective: false },
    },
  },
})
