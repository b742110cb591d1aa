/** What preferences say to whoever acts on them; until a subject connects, a change is only kept. */
export interface PreferencePorts {
  /** Switched on or off, or chosen again as it was. */
  cloudSyncChanged(): void
  automaticUpdatesChanged(isEnabled: boolean): void
}

export const preferencePorts: PreferencePorts = {
  cloudSyncChanged: () => {},
  automaticUpdatesChanged: () => {},
}

export function connectPreferencePorts(ports: Partial<PreferencePorts>): void {
  Object.assign(preferencePorts, ports)
}
