/** The tasks of a page's main thread while it does something, in milliseconds of work. */
export async function mainThreadTasks(page, act, argument) {
  const browser = page.context().browser()
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
  await page.evaluate(act, argument)
  return tasksOf(JSON.parse((await browser.stopTracing()).toString()).traceEvents)
}

/** The same of what was traced in other ways. */
export function tasksOf(traceEvents) {
  const main = traceEvents.find(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
  return traceEvents
    .filter(({ name, tid, pid }) => name === 'RunTask' && tid === main.tid && pid === main.pid)
    .map(({ tdur = 0 }) => tdur / 1000)
}
