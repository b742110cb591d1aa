import { defineConfig } from 'vite'

// The main process and the local backend: ES modules side by side, packages stay in node_modules.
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
      },
      // Modules find what lies beside them, such as the prepared database, whichever file they end up in.
      output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
    },
  },
})
