import { createSocket } from 'node:dgram'

/** Kept free for examples: nobody is there, and nothing is sent. The system only says which way would lead out. */
const SOMEWHERE_OUTSIDE = '192.0.2.1'
const LOOK_EVERY_MS = 3000

/** The address under which this machine goes out, or null while no way leads there. */
function readOwnAddress(): Promise<string | null> {
  return new Promise((resolve) => {
    const socket = createSocket('udp4')
    const tell = (address: string | null) => {
      socket.close()
      resolve(address)
    }
    socket.once('error', () => tell(null))
    socket.once('connect', () => tell(socket.address().address))
    socket.connect(9, SOMEWHERE_OUTSIDE)
  })
}

/**
 * Tells when the network has come back, and whether it is another one: then the connections made before are dead,
 * though nothing says so on them.
 */
export function watchNetwork(
  onReturn: (isAnotherNetwork: boolean) => void,
  { readAddress = readOwnAddress, everyMs = LOOK_EVERY_MS } = {},
): () => void {
  let now: string | null | undefined
  let latest: string | undefined
  const look = async () => {
    const address = await readAddress()
    const hasReturned = address !== null && now !== undefined && address !== now
    const isAnother = latest !== undefined && address !== latest
    now = address
    latest = address ?? latest
    if (hasReturned) onReturn(isAnother)
  }
  void look()
  const timer = setInterval(() => void look(), everyMs).unref()
  return () => clearInterval(timer)
}
