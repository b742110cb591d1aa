import { spawn } from 'node:child_process'
import { compareVersions } from '../../shared/versions.ts'
import { inFreshContext } from '../fresh-context.ts'
import { clearDownloads, downloadRelease, readDownload } from './downloads.ts'
import { feedFolder, fetchLatest, type PublishedRelease } from './feed.ts'

/** Finds newer versions of this program, fetches them and starts what installs them. */
export interface Updater {
  /** The latest release, when it is newer than this program. */
  check(): Promise<PublishedRelease | undefined>
  /** Resolves when the file is here, whole and as it was published. */
  download(release: PublishedRelease, onProgress: (percent: number) => void): Promise<void>
  /** Takes up what an earlier run has downloaded, and deletes what is of no use any more. */
  restore(): Promise<PublishedRelease | undefined>
  /** Resolves when the installer runs. It waits by itself until this program has ended. */
  install(): Promise<void>
}

interface UpdaterSettings {
  /** The address of the folder where releases are published. */
  feed: () => string
  /** Holds the download and nothing else. */
  folder: string
  currentVersion: string
}

export function createUpdater({ feed, folder, currentVersion }: UpdaterSettings): Updater {
  let installer: string | undefined
  const isNewer = ({ version }: PublishedRelease) => compareVersions(version, currentVersion) > 0
  return {
    async check() {
      const release = await fetchLatest(feedFolder(feed()))
      return release && isNewer(release) ? release : undefined
    },
    async download(release, onProgress) {
      installer = undefined
      installer = await downloadRelease(release, { feed: feedFolder(feed()), folder }, onProgress)
    },
    async restore() {
      const found = await readDownload(feedFolder(feed()), folder)
      if (found && isNewer(found.release)) {
        installer = found.path
        return found.release
      }
      await clearDownloads(folder)
      return undefined
    },
    async install() {
      if (!installer) throw new Error('No update has been downloaded')
      await start(process.platform === 'darwin' ? ['open', installer] : [installer])
    },
  }
}

/** It outlives this program. */
function start([program = '', ...args]: readonly string[]): Promise<void> {
  return inFreshContext(
    () =>
      new Promise((resolve, reject) => {
        const child = spawn(program, args, { stdio: 'ignore', detached: true })
        child.once('error', reject)
        child.once('spawn', () => {
          child.unref()
          resolve()
        })
      }),
  )
}
