import { readFile } from 'node:fs/promises'
import type { Socket } from 'node:net'

/**
 * Whether somebody else who works on this computer is at the other end of a connection. The address of a page
 * stands in the process list while the browser opens it, and there everybody can read it. Only Linux says
 * whose a connection is.
 */
export async function isFromAnotherUser({ remotePort, localPort }: Socket): Promise<boolean> {
  const tables = await Promise.all(
    ['/proc/net/tcp', '/proc/net/tcp6'].map((path) => readFile(path, 'latin1').catch(() => '')),
  )
  const ends = `:${portInTable(remotePort)} [0-9A-F]+:${portInTable(localPort)}`
  const owners = tables.join('').matchAll(new RegExp(`${ends}(?: +\\S+){4} +(\\d+)`, 'g'))
  return [...owners].some(([, uid]) => Number(uid) !== 0 && Number(uid) !== process.getuid?.())
}

function portInTable(port = 0): string {
  return port.toString(16).toUpperCase().padStart(4, '0')
}
