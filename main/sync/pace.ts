/** How long the cycles of sync rest, in parts of their usual time: whoever waits for one computer to hear of another sets less. */
export const SYNC_PACE = Number(process.env.LARKSPINDLE_SYNC_PACE ?? 1)
