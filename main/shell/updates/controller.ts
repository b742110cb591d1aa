import type { PublishedRelease, Updater } from '../../../desktop/index.ts'
import type { Release, UpdateState } from '../../../shared/updates/index.ts'

const CHECK_EVERY_MS = 6 * 60 * 60_000

/** How updates stand before anybody has looked, and where nobody ever will. */
export const untouchedState = (
  status: 'idle' | 'unsupported' | 'package-managed',
  currentVersion: string,
  storeProductId: string | null = null,
): UpdateState => ({
  status,
  currentVersion,
  storeProductId,
  info: null,
  progress: null,
  error: null,
  skipped: false,
})

interface ControllerDeps {
  updater: Updater
  currentVersion: string
  /** Hears of every change. */
  broadcast: (state: UpdateState) => void
  /** Tells the author that an update is ready. */
  notify: (release: Release) => Promise<void>
}

/** Where updates stand in this process: one check and one download at a time, whoever asks for them. */
export class UpdateController {
  readonly #deps: ControllerDeps
  #state: UpdateState
  #offered: PublishedRelease | undefined
  #skippedVersion: string | null = null
  #isAutomatic = false
  #timer: NodeJS.Timeout | undefined
  #checking: Promise<UpdateState> | undefined
  #downloading: Promise<UpdateState> | undefined

  constructor(deps: ControllerDeps) {
    this.#deps = deps
    this.#state = untouchedState('idle', deps.currentVersion)
  }

  get state(): UpdateState {
    return this.#state
  }

  #set(change: Partial<UpdateState>): void {
    const next = { ...this.#state, ...change }
    this.#state = { ...next, skipped: next.info !== null && next.info.version === this.#skippedVersion }
    this.#deps.broadcast(this.#state)
  }

  /** Takes up what an earlier run has downloaded. */
  async restore(): Promise<void> {
    const release = await this.#deps.updater.restore()
    if (release) this.#setDownloaded(release)
  }

  /** Resolves when the check has ended, and the download that it may have begun. */
  check(): Promise<UpdateState> {
    if (this.#checking) return this.#checking
    const { status, skipped } = this.#state
    // One that is ready but unwanted must not stand in the way of the next.
    if (this.#downloading || (status === 'downloaded' && !skipped)) return Promise.resolve(this.#state)
    this.#checking = this.#look().finally(() => (this.#checking = undefined))
    return this.#checking
  }

  async #look(): Promise<UpdateState> {
    this.#set({ status: 'checking', error: null })
    try {
      this.#offered = await this.#deps.updater.check()
    } catch {
      return this.#fail()
    }
    const info = this.#offered ? infoOf(this.#offered) : null
    this.#set({ status: info ? 'available' : 'not-available', info, progress: null })
    // Nobody asked for the one that its author does not want.
    return info && this.#isAutomatic && !this.#state.skipped ? this.download() : this.#state
  }

  download(): Promise<UpdateState> {
    if (this.#downloading) return this.#downloading
    const release = this.#offered
    if (!release || this.#state.status === 'downloaded') return Promise.resolve(this.#state)
    this.#downloading = this.#fetch(release).finally(() => (this.#downloading = undefined))
    return this.#downloading
  }

  async #fetch(release: PublishedRelease): Promise<UpdateState> {
    this.#set({ status: 'downloading', progress: { percent: 0 }, error: null })
    try {
      await this.#deps.updater.download(release, (percent) => {
        if (percent !== this.#state.progress?.percent) this.#set({ progress: { percent } })
      })
    } catch {
      return this.#fail()
    }
    this.#setDownloaded(release)
    await this.announce()
    return this.#state
  }

  #setDownloaded(release: PublishedRelease): void {
    this.#offered = release
    this.#set({ status: 'downloaded', info: infoOf(release), progress: null, error: null })
  }

  /** The offer stays, to be tried again. */
  #fail(): UpdateState {
    this.#set({ status: 'error', error: 'UPDATE_FAILED', progress: null })
    return this.#state
  }

  /** Tells the author of an update that is ready, unless it is the one that they don't want. */
  async announce(): Promise<void> {
    const { status, info, skipped } = this.#state
    if (status !== 'downloaded' || !info || skipped) return
    await this.#deps.notify(info).catch(() => this.#set({ error: 'NOTIFICATION_SAVE_FAILED' }))
  }

  setSkipped(version: string | null): void {
    if (version === this.#skippedVersion) return
    this.#skippedVersion = version
    this.#set({})
  }

  /** Looks now and then, at once when this was just switched on, and downloads what it finds. */
  setAutomatic(isAutomatic: boolean): void {
    const wasAutomatic = this.#isAutomatic
    this.#isAutomatic = isAutomatic
    this.stopChecks()
    if (!isAutomatic) return
    this.#timer = setInterval(() => void this.check(), CHECK_EVERY_MS)
    this.#timer.unref()
    if (!wasAutomatic) void this.check()
  }

  stopChecks(): void {
    clearInterval(this.#timer)
  }
}

const infoOf = ({ version, releaseName, releaseDate, releaseNotes }: PublishedRelease): Release => ({
  version,
  releaseName,
  releaseDate,
  releaseNotes,
})
