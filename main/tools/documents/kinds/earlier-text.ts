import { DocumentError } from '../../../assistant/calls/index.ts'
import type { DocumentFamily } from '../family.ts'

/** For texts that are short enough to stay with the receipt of the write that replaced them, as `before`. */
export const earlierTextInReceipt: Pick<DocumentFamily, 'overwritten' | 'undo'> = {
  overwritten: (_scope, { details }) => details.before as string,
  async undo(this: DocumentFamily, scope, path, { revision, details }) {
    await this.write!(scope, path, {
      apply(now) {
        if (now.revision !== revision)
          throw new DocumentError('CONFLICT', 'The document has changed since this write.')
        return details.before as string
      },
      commit: (task) => scope.database.writeTransaction(task),
    })
  },
}
