/**
 * A stretch of a chapter's prose. Whatever points at words counts like this, in pages and in the main process: no blank
 * line and no empty paragraph in between can move it.
 */
export interface ProsePlace {
  /** Counts the lines of the chapter from 0. Each paragraph and each entry of a list is one, also an empty one. */
  line: number
  /** In UTF-16 units of the line's text. A line break inside of a paragraph is one unit. */
  start: number
  end: number
}
