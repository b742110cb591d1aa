/**
 * Milliseconds from the click on `trigger` to the picture in which one of the elements that `selector` finds begins with
 * this text; with `isWhole` it says nothing else.
 */
export const timeClick = (trigger, selector, text, isWhole = false) =>
  trigger.evaluate(
    async (element, wanted) => {
      const isThere = () =>
        [...document.querySelectorAll(wanted.selector)].some(({ textContent }) =>
          wanted.isWhole ? textContent === wanted.text : textContent.startsWith(wanted.text),
        )
      const afterPaint = () =>
        new Promise((resolve) => {
          requestAnimationFrame(() => {
            const channel = new MessageChannel()
            channel.port1.addEventListener('message', resolve)
            channel.port1.start()
            channel.port2.postMessage(undefined)
          })
        })
      const start = performance.now()
      element.click()
      do await afterPaint()
      while (!isThere())
      return performance.now() - start
    },
    { selector, text, isWhole },
  )
