import { defineConfig } from 'vite'
import { isLinked, sourceRoot } from './scripts/source-root.ts'

// The bridge script: one classic script with everything inside, loaded before a page's own code.
export default defineConfig({
  root: sourceRoot,
  resolve: { preserveSymlinks: isLinked },
  build: {
    outDir: 'dist/bridge',
    target: 'chrome130',
    lib: {
      entry: 'bridge/index.ts',
      formats: ['iife'],
      name: 'larkspindleBridge',
      fileName: () => 'bridge.js',
    },
  },
})
