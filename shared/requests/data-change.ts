/**
 * What pages show of an account's data. Whoever writes says which kinds it has touched, and a page names those that it
 * shows. News of a kind may come too often, never too seldom.
 */
export const DATA_KINDS = [
  /** Title, overview, rules, goals and settings of a novel. */
  'novels',
  /** Which volumes and chapters there are, their titles, places and outlines. */
  'outline',
  /** The text of chapters, as far as it is stored. */
  'prose',
  /** People, places, things and events, also which novel has them. */
  'assets',
  'relationships',
  /** What chapters tell: states, claims, who knows of what, mentions. */
  'ledger',
  'plotlines',
  'memories',
  /** What reviews have found, and what the author has said of it; also what a model has said of passages. */
  'findings',
  /** What prose is checked by: muted hints, lists of words, how much is told. */
  'style',
  'skills',
  'templates',
  'reports',
  'pictures',
  /** What two computers have changed apart, and what was replaced by it. */
  'conflicts',
] as const

export type DataKind = (typeof DATA_KINDS)[number]

/** Pushed to every window after the commit, once for each novel that a write has touched. */
export interface DataChange {
  /** Null for what belongs to no novel, or may belong to any. */
  projectId: string | null
  kinds: readonly DataKind[]
}
