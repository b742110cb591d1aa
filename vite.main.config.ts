import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { defineConfig } from 'vite'

const workers = 'main/workers'
const workerEntries = readdirSync(workers)
  .filter((name) => name.endsWith('-worker.ts'))
  .map((name) => [basename(name, '.ts'), join(workers, name)])

// The main process, its workers and the local backend: ES modules side by side, packages stay in node_modules.
export default defineConfig({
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
        ...Object.fromEntries(workerEntries),
      },
      output: { entryFileNames: '[name].js' },
    },
  },
})
