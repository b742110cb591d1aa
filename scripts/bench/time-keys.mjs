/**
 * Presses a key 25 times while the browser traces input latency, then pairs begin and end events
 * into one duration per press.
 */
const KEYS = 25

/** Milliseconds from each key to the picture, as the browser itself notes them. */
export async function timeKeys(page) {
  const devtools = await page.context().browser().newBrowserCDPSession()
  const noted = []
  const note = ({ value }) => noted.push(...value.filter(({ name }) => name === 'InputLatency::KeyDown'))
  devtools.on('Tracing.dataCollected', note)
  await devtools.send('Tracing.start', { categories: 'latencyInfo' })
  for (let key = 0; key < KEYS; key++) {
    await page.keyboard.press('m')
    await page.waitForTimeout(60)
  }
  // Listens before the trace ends, or the event could pass unheard.
  const complete = new Promise((resolve) => devtools.once('Tracing.tracingComplete', resolve))
  await devtools.send('Tracing.end')
  await complete
  await devtools.detach()
  // Sorted by time, the nth begin meets the nth end; timestamps are in microseconds.
  const [pressed, shown] = ['b', 'e'].map((phase) =>
    noted.flatMap(({ ph, ts }) => (ph === phase ? ts : [])).sort((one, other) => one - other),
  )
  return shown.map((at, key) => (at - pressed[key]) / 1000)
}
