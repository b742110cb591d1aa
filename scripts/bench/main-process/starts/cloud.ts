import { TestCloud } from '../../../../backend/test-cloud.ts'
import type { SignedInAccount } from '../../../../main/sync/synced-computer.ts'

/** A cloud in a process of its own, as in life. Told to, it loses everything and begins anew. */
const cloud = await TestCloud.start()
const { userId, accessToken, backend } = cloud
process.on('message', () => {
  backend.cloud.beginDataset(userId)
  process.send!('empty')
})
process.on('disconnect', () => void cloud.stop())
process.send!({ userId, accessToken, backend: { addresses: backend.addresses } } satisfies SignedInAccount)
