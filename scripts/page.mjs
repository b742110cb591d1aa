// A page for one measurement. It is built like the program's own pages.

import { writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { root } from './setup.mjs'

/** Builds the module into a page.html that runs it, and answers their folder. */
export async function buildPage(entry) {
  const { build, loadConfigFromFile } = await import('vite')
  const before = process.env.NODE_ENV
  process.env.NODE_ENV = 'production'
  const file = join(root, 'vite.config.ts')
  const { config } = await loadConfigFromFile({ command: 'build', mode: 'production' }, file)
  const outDir = join(root, 'dist', 'scripts', `${basename(dirname(entry))}-page`)
  await build({
    ...config,
    configFile: false,
    // The same root, since that is where their styles are looked for.
    root: join(root, 'renderer'),
    logLevel: 'error',
    build: {
      ...config.build,
      outDir,
      cssCodeSplit: false,
      rolldownOptions: {
        input: entry,
        output: {
          entryFileNames: '[name].js',
          assetFileNames: '[name][extname]',
          strictExecutionOrder: true,
        },
      },
    },
  })
  process.env.NODE_ENV = before
  writeFileSync(join(outDir, 'page.html'), PAGE)
  return outDir
}

/** Opens it, ready to be measured. An error in it ends the run: whatever is measured after that means nothing. */
export async function openPage(browser, { origin }, viewport = { width: 1280, height: 900 }) {
  const page = await browser.newPage({ viewport })
  page.on('pageerror', (error) => {
    throw error
  })
  await page.goto(`${origin}/page.html`)
  await page.waitForFunction('window.page')
  return page
}

const PAGE = `<!doctype html>
<html lang="zh-CN" data-velmor-theme="larkspindle">
  <link rel="stylesheet" href="/style.css" />
  <div id="root" style="height: 100vh"></div>
  <script type="module" src="/page.js"></script>
</html>`
