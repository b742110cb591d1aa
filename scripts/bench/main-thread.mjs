/** The tasks of a page's main thread while the page does something, in milliseconds of work. */
export async function mainThreadTasks(page, act, argument) {
  const browser = page.context().browser()
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
  await page.evaluate(act, argument)
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString())
  const main = traceEvents.find(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
  return traceEvents
    .filter(({ name, tid, pid }) => name === 'RunTask' && tid === main.tid && pid === main.pid)
    .map(({ tdur = 0 }) => tdur / 1000)
}
