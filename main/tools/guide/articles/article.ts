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
  tips?: string
  example?: { label?: string; body: string }
}

export type Articles = readonly { title: string; sections: readonly Article[] }[]
