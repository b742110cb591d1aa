type Follower = (isOn: boolean) => void

const followers = new Set<Follower>()

/** Whoever watches the sync learns here that the author has switched it. The result takes that back. */
export function followCloudSyncSwitch(follower: Follower): () => void {
  followers.add(follower)
  return () => void followers.delete(follower)
}

export function announceCloudSyncSwitch(isOn: boolean): void {
  for (const follower of followers) follower(isOn)
}
