import stylex from '@stylexjs/unplugin/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'
import { stylexOptions } from './renderer/kit/stylex-options.ts'

// Without this the style compiler's development server keeps a finished run open for ten seconds.
const styles = { ...stylex(stylexOptions), configureServer: undefined }

/** Newer versions of Node have a storage of their own, which is empty and hides that of the page. */
const withoutOwnStorage = process.allowedNodeEnvironmentFlags.has('--experimental-webstorage')
  ? ['--no-experimental-webstorage']
  : []

export default defineConfig({
  plugins: [styles, react()],
  test: {
    // Most of a run is compiling what has not changed since the last one.
    experimental: { fsModuleCache: true },
    // What is waited for is there in a moment, unless the machine has other things to do.
    expect: { poll: { timeout: 60_000 } },
    testTimeout: 180_000,
    hookTimeout: 120_000,
    // A background task may still log when its test has ended; that must not count as a failure.
    disableConsoleIntercept: true,
    setupFiles: ['scripts/logs-of-failures.ts'],
    reporters: [
      'default',
      {
        onTestRunEnd(modules, errors) {
          const states = modules.flatMap((module) =>
            [...module.children.allTests()].map((test) => test.result().state),
          )
          const count = (state: string) => states.filter((other) => other === state).length
          // A file that fails outside its tests, or an unhandled error, is a failure too.
          const broken = modules.filter((module) => module.errors().length > 0).length + errors.length
          console.log(`\n${count('passed')} passed, ${count('failed') + broken} failed`)
        },
      },
    ],
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          include: ['{desktop,main,bridge,shared,proto,backend,scripts}/**/*.test.ts'],
          pool: 'forks',
        },
      },
      {
        extends: true,
        test: {
          name: 'page',
          environment: 'happy-dom',
          include: ['renderer/**/*.test.{ts,tsx}'],
          setupFiles: ['renderer/test-setup.ts'],
          execArgv: withoutOwnStorage,
        },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          globalSetup: ['e2e/program-starts.ts'],
          // Playwright reads the traces of its own calls, which the set-up can't have of modules from that cache.
          experimental: { fsModuleCache: false },
          // After all others: each runs a browser, or the whole program.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
          testTimeout: 240_000,
        },
      },
    ],
  },
})
