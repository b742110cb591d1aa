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
  const isNewer = ({ version }: PublishedRelease) => compareVersions(version, currentVersion) > 0
  /** Read as a whole each time: what lies there may have changed since. */
  const findDownload = async () => {
    const found = await readDownload(feedFolder(feed()), folder)
    return found && isNewer(found.release) ? found : undefined
  }
  return {
    async check() {
      const release = await fetchLatest(feedFolder(feed()))
      return release && isNewer(release) ? release : undefined
    },
    async download(release, onProgress) {
      await downloadRelease(release, { feed: feedFolder(feed()), folder }, onProgress)
    },
    async restore() {
      const found = await findDownload()
      if (!found) await clearDownloads(folder)
      return found?.release
    },
    async install() {
      const found = await findDownload()
      if (!found) throw new Error('No update is here as it was published')
      await start(process.platform === 'darwin' ? ['open', found.path] : [found.path])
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
