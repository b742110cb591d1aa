/** Something that an author has written in a page, and neither saved nor given up. */
export interface UnsavedText {
  /** Of which field or form. */
  key: string
  /** Rises with each change of it, and follows the clock where that doesn't go back. */
  keptAt: number
  /** As JSON. Null: it was saved or given up, so an older copy must not come back. */
  json: string | null
}

export interface UnsavedTextRequests {
  unsavedTextList: { input: void; result: UnsavedText[] }
  unsavedTextKeep: { input: { texts: UnsavedText[] }; result: void }
}
