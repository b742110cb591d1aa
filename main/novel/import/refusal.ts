import type { ImportRefusal } from '../../../shared/novel/index.ts'

/** A manuscript that cannot become a novel as it is. The page gets the reason and says it in the author's words. */
export class ImportSplitRefusedError extends Error {
  override name = 'ImportSplitRefusedError'
  readonly code = 'IMPORT_SPLIT_REFUSED'
  readonly reason: ImportRefusal | undefined
  constructor(reason?: ImportRefusal) {
    super(`The manuscript was refused: ${reason ?? 'the program is ending'}`)
    this.reason = reason
  }
}

export function refuseManuscript(reason: ImportRefusal): never {
  throw new ImportSplitRefusedError(reason)
}
