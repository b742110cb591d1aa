import type { DesktopHost } from '../../../desktop/index.ts'
import { warnErrorMetadata } from '../../runtime/index.ts'
import type { BrowserSignIn } from './browser-sign-in.ts'

const SCHEME = 'larkspindle'

/**
 * Makes the system start this program for its links; false where it won't. A Store package says so in its own
 * manifest.
 */
export async function initDesktopAuthDeepLinks(
  host: Pick<DesktopHost, 'registerLinkScheme'>,
  isStorePackage: boolean,
): Promise<boolean> {
  if (isStorePackage) return true
  try {
    await host.registerLinkScheme(SCHEME)
    return true
  } catch (error) {
    warnErrorMetadata('[auth] The system did not take the sign-in links', error)
    return false
  }
}

/** A second start ends at once and leaves what it was started with: perhaps a link, always the wish to be seen. */
export async function takeSecondStart(
  args: readonly string[],
  host: Pick<DesktopHost, 'windows'>,
  browser: Pick<BrowserSignIn, 'handleDeepLink'>,
): Promise<void> {
  const link = args.find((arg) => arg.startsWith(`${SCHEME}://`))
  if (link) browser.handleDeepLink(link)
  await host.windows[0]?.bringToFront()
}
