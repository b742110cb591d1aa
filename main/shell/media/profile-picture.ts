import type { PageAnswer } from '../../../desktop/index.ts'
import { registerAccountCache } from '../../runtime/index.ts'
import { authService } from '../account/index.ts'
import { PROFILE_PICTURE_BYTES, PROFILE_PICTURE_FETCH_MS } from './limits.ts'

/** Where the sign-in providers keep their profile pictures: a setting of the build, and the only place asked. */
const PICTURE_HOST: string | undefined = import.meta.env.VITE_LARKSPINDLE_AVATAR_HOST

let kept: { address: string; picture: Promise<PageAnswer> } | undefined
registerAccountCache(() => {
  kept = undefined
})

/** The picture of whoever is signed in. Pages have no network, and name no address either. */
export async function answerProfilePicture(
  address = authService().getAuthState().user?.avatarUrl ?? '',
  host = PICTURE_HOST,
): Promise<PageAnswer> {
  if (!isAllowed(address, host)) return { status: 404 }
  if (kept?.address !== address) kept = { address, picture: fetchPicture(address) }
  const current = kept
  try {
    return await current.picture
  } catch {
    // Tried anew the next time that a page asks.
    if (kept === current) kept = undefined
    return { status: 404 }
  }
}

function isAllowed(address: string, host: string | undefined): boolean {
  if (!host || !URL.canParse(address)) return false
  const url = new URL(address)
  return url.protocol === 'https:' && url.host === host && !url.username && !url.password
}

async function fetchPicture(address: string): Promise<PageAnswer> {
  const response = await fetch(address, {
    redirect: 'error',
    signal: AbortSignal.timeout(PROFILE_PICTURE_FETCH_MS),
  })
  const type = response.headers.get('content-type')?.split(';')[0] ?? ''
  if (!response.ok || !/^image\/(?:png|jpeg|webp|gif)$/.test(type)) throw new Error('There is no picture')
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of response.body ?? []) {
    size += part.length
    if (size > PROFILE_PICTURE_BYTES) throw new Error('The picture is too large')
    parts.push(part)
  }
  return {
    status: 200,
    headers: { 'Content-Type': type, 'Cache-Control': 'no-store' },
    body: Buffer.concat(parts),
  }
}
