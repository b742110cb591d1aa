/** The tasks of a page's main thread while something is done to it, in milliseconds of work. */
export async function tasksWhile(page, act) {
  const browser = page.context().browser()
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
  await act()
  return tasksOf(JSON.parse((await browser.stopTracing()).toString()).traceEvents)
}

/** The same of what was traced in other ways. */
export function tasksOf(traceEvents) {
  const main = traceEvents.find(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
  return traceEvents
    .filter(({ name, tid, pid }) => name === 'RunTask' && tid === main.tid && pid === main.pid)
    .map(({ tdur = 0 }) => tdur / 1000)
}

/** The same for what the page does itself. */
export const mainThreadTasks = (page, act, argument) => tasksWhile(page, () => page.evaluate(act, argument))
