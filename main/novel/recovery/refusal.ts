import type { RecoveryRefusalReason } from '../../../shared/novel/index.ts'
import { AppIpcError } from '../../ipc/index.ts'

/** Says why something deleted does not come back. Nothing has changed then, and the copy is still there. */
export class RecoveryRefusal extends AppIpcError {
  override name = 'RecoveryRefusal'

  constructor(reason: RecoveryRefusalReason, message: string) {
    super('RECOVERY_REFUSED', message, { reason })
  }
}
