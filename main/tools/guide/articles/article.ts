/**
 * One page of the guide. `{nav.home}` stands for a name on the screen, by the key of the pages' texts: each reader gets it
 * as their own screen shows it. `npm run check` says when a name has no text, or a new one is missing here.
 */
export interface Article {
  /** The same in every language. */
  id: string
  title: string
  intro: string
  stepsTitle?: string
  steps: readonly string[]
  comparison?: Comparison
  byok?: OwnKeyGuide
  tips?: string
  example?: { label?: string; body: string }
}

/** What is good for what. The second and third heading stand before what speaks for a row, and against it. */
export interface Comparison {
  title: string
  intro: string
  headings: readonly [string, string, string]
  rows: readonly {
    name: string
    models: readonly string[]
    strength: string
    tradeoff: string
    source?: string
  }[]
  sourceLabel?: string
}

/** How an author uses a model with a key of their own, and who then reads what. */
export interface OwnKeyGuide {
  title: string
  intro: string
  quickStartTitle: string
  quickStart: readonly { text: string; href?: string; linkLabel?: string }[]
  exampleTitle: string
  exampleIntro: string
  exampleRows: readonly { field: string; value: string; note: string }[]
  exampleNote: string
  paramsTitle: string
  paramsIntro: string
  params: readonly { name: string; badge?: string; desc: string }[]
  freeSourcesTitle: string
  freeSourcesIntro: string
  freeSources: readonly { name: string; tag: string; desc: string; linkLabel: string; href: string }[]
  privacyTitle: string
  privacyNotice: string
}

export type Articles = readonly { title: string; sections: readonly Article[] }[]
