import { defineConfig } from 'vite'
import { isLinked, sourceRoot } from './scripts/source-root.ts'

// The main process and the local backend: ES modules side by side. Packages are built in, because finding and
// reading their hundreds of files took a fifth of a second at every start; those with an addon stay outside.
export default defineConfig({
  root: sourceRoot,
  resolve: { preserveSymlinks: isLinked },
  ssr: { noExternal: true, external: ['better-sqlite3', 'sharp', '@napi-rs/keyring', '@vscode/ripgrep'] },
  build: {
    outDir: 'dist/main',
    ssr: true,
    target: 'node20',
    sourcemap: true,
    rolldownOptions: {
      input: {
        index: 'main/index.ts',
        backend: 'backend/index.ts',
        migrate: 'main/runtime/migrations/command.ts',
        diagnostics: 'main/assistant/diagnostics/command.ts',
        'export-worker': 'main/novel/export/export-worker.ts',
        'import-worker': 'main/novel/import/import-worker.ts',
        'measure-worker': 'main/research/measure/measure-worker.ts',
        'plain-text-worker': 'main/novel/manuscripts/plain-text-worker.ts',
        'page-worker': 'main/web/pages/page-worker.ts',
        'results-worker': 'main/web/search/results-worker.ts',
        'source-worker': 'main/novel/manuscripts/source-worker.ts',
        'web-parser-worker': 'main/web/novels/web-parser-worker.ts',
      },
      // Modules find what lies beside them, such as the prepared database, whichever file they end up in.
      output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
    },
  },
})
