/** Resolves at the start of a frame, before it is drawn. */
export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/** Resolves in a task of its own; asked for at the start of a frame, in the first one after its drawing. */
export const nextTask = () =>
  new Promise<void>((resolve) => {
    const channel = new MessageChannel()
    channel.port1.addEventListener('message', () => resolve())
    channel.port1.start()
    channel.port2.postMessage(undefined)
  })

export const painted = () => nextFrame().then(nextTask)
