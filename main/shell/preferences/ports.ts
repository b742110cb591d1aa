import { definePorts } from '../../runtime/index.ts'

/** What preferences say to whoever acts on them; until a subject connects, a change is only kept. */
interface PreferencePorts {
  /** Switched on or off, or chosen again as it was. */
  cloudSyncChanged(): void
  reconcileAutomaticUpdates(isEnabled: boolean): void
}

export const { ports: preferencePorts, connect: connectPreferencePorts } = definePorts<PreferencePorts>({
  cloudSyncChanged: () => {},
  reconcileAutomaticUpdates: () => {},
})
