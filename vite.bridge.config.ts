import { defineConfig } from 'vite'

// The bridge script: one classic script with everything inside, loaded before a page's own code.
export default defineConfig({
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
