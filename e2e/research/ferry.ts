/*
 * Makes up one long English report for the tests, as a single object. `chaptersOf` builds the 24
 * chapters of the novel from the names and sentences given to it, and `analysis` says about them
 * what a report would say, in Markdown and in lists. The two halves must agree: chapters named in
 * the promises and the rhythm have to lie between 1 and 24, and quotations have to be found in the
 * book. Each footnote is defined in the section that refers to it, so a section can be moved or
 * shown alone without losing its notes.
 */
import { chaptersOf } from './told.ts'
import type { MadeReport } from './whole-reports.ts'

/**
 * The keys are chapter numbers. The same sentences stand in the analysis, where the opening quotes
 * the first as “— Chapter 3” and the prose section quotes the second as “— Chapter 9”. Whoever
 * changes a sentence or its number has to change both places, down to the curly quotation marks,
 * or the report cites words that its book doesn't hold at that place. The promises show the other
 * kind of reference: the letter is set up in chapter 2 and paid off in 23, while the bell from
 * chapter 8 has no payoff, so a promise that stays open is covered as well.
 */
const QUOTED = {
  3: 'When the boat came in at last, nobody on the quay turned to look at him.',
  9: '“You could have written,” said Odile, and went on counting the ropes.',
}

/** A report with every sign that reports know. */
export const FERRY: MadeReport = {
  title: 'The Last Ferry: holding back a letter · 2026-12-30 16:40:12.000 UTC',
  bookTitle: 'The Last Ferry',
  bookAuthor: 'Ann Lee',
  language: 'en-US',
  chapters: chaptersOf({
    count: 24,
    // Titles follow from the number alone, so chapter 3 is “Tide 3”. The sentences below are
    // patterns of the same kind, and each takes only as many arguments as it needs. With Odile,
    // Wren and 7, the first gives “Odile carried lamp oil to the north pier 7 times that week, and
    // Wren never asked for whom.” It is the only one that uses the number; the others read the
    // same whenever the same people meet. Among them are speech, a question and an exclamation, so
    // the book has more than plain statements. The people are those of the cast in the analysis,
    // and a name changed here must be changed there.
    titleOf: (number) => `Tide ${number}`,
    people: ['Odile', 'Captain Brand', 'Wren', 'Hobb', 'Mrs Sayer', 'Little Tom'],
    quoted: QUOTED,
    lines: [
      (who, other, number) =>
        `${who} carried lamp oil to the north pier ${number} times that week, and ${other} never asked for whom.`,
      (who, other) => `“The tide waits for nobody,” said ${who}. ${other} looked at the water instead.`,
      (who) => `By evening the fog lay on the harbour, and ${who} could hear the bell of the other boat.`,
      (who, other) =>
        `${who} had kept the letter in the tin with the harbour dues. ${other} knew it, had always known it, and polished the brass lamp until the light went.`,
      (who, other) => `“Is it his?” “Whose else?” ${who} closed the tin, and ${other} opened the door!`,
      (who) => `What would ${who} have said, if the ferry had been late that night?`,
    ],
  }),
  analysis: {
    metadata: {
      language: 'en-US',
      genre: 'Harbour novel',
      audience: 'Readers who think it is too late',
      tags: ['letters', 'second chances'],
    },
    positioning: `**A love story told after its ending, in which one letter does the work of a hundred scenes.**

Odile gave him up because sensible people advised it. The book never asks whether they still love each other.[^1] It asks who may say so, and lets twenty chapters pass before anyone does.

> [!NOTE]
> The cover promises a storm. There is none before chapter 19.

[^1]: They meet on the quay in chapter 3 and talk about rope.`,
    opening: `**We meet the heroine as a name in a list of harbour dues.**

Chapter 1 counts boats, barrels and people, in that order.[^dues] Whoever reads on wants to know why this name is underlined.

> When the boat came in at last, nobody on the quay turned to look at him.
>
> — Chapter 3

The sentence looks at nobody, and so we do.

> [!TIP]
> Let your heroine first appear in a document that somebody else has written for another reason.

[^dues]: The dues come back in chapter 22, *paid*. See [the harbour office](https://example.com/harbour).`,
    readerPayoff: `**He is in the room from chapter 7. He says it in chapter 23.**

The wait is paid for in small coins: a lamp that was filled, a rope that was tied[^2] by somebody.

1. In chapter 7 they share a boat and a silence.
2. In chapter 12 the silence is noticed by others.
3. In chapter 18 it costs somebody a hand.

[^2]: Always the same knot.`,
    differentiation: `> [!IMPORTANT]
> **The great quarrel is over eight years before page one.**
>
> Other such books build up to it.

What is left are its *manners*: who steps aside on the pier, who doesn't.`,
    worldbuilding: `**The tide is explained only when somebody misses it.**

A rule of the harbour is told through whoever breaks it. The slack water lasts for nine minutes; Hobb needs ten.

| Rule | Broken by | Price |
|---|---|---|
| No lamps on the north pier | Wren | a night in the harbour office |
| Dues before cargo | Captain Brand | a barrel of salt |`,
    characters: `**First nobody wants her, then nobody can do without her.**

In chapter 5 the family settles where Odile is to spend the winter. Seven chapters later grown men ask her what to do next. She hasn't changed. What they need has.

### The hand that knows

Little Tom falls from the pier, and everybody shouts. Odile ties a knot.

#### What she does

She asks for one thing only: the blue rope.

#### What the others do

They look for it. Nobody asks why it has to be blue.

### A letter carrier of your own

*Original example*

Your hero sorts the post of a town that has fallen out with itself. When the bridge breaks, he alone knows who still writes to whom.`,
    plot: `**Each turn brings them closer and leaves them less to say.**

Every turn of the plot takes one sentence away from them. First it is good manners, then it is Wren, who likes him and says so.

\`\`\`mermaid
flowchart LR
  a["The letter"] --> b["The tin"]
  b --> c["The fire"]
  b --> d["Hobb reads it"]
  d --> e["He says it"]
\`\`\`

> [!TIP]
> Whenever your two are about to talk, let somebody need one of them. It has to be a **duty**: an interruption is only bad luck.

> [!WARNING]
> Once is life, twice is fate. The third time, readers see the author.`,
    prose: `**The more it matters, the less of it is spoken aloud.**

> “You could have written,” said Odile, and went on counting the ropes.
>
> — Chapter 9

Her hands do the talking. Whole pages have no adjective but *wet*.`,
    recipe: `**Put both in one room and take away the right to speak.**

> [!TIP]
> Give them one room and no excuse to leave it.

> [!TIP]
> Choose a thing that one of them keeps and the other has lost.[^3]

[^3]: In this book it is the tin.`,
    cast: [
      { name: 'Odile' },
      { name: 'Captain Brand', aliases: ['Brand'] },
      { name: 'Wren' },
      { name: 'Hobb' },
      { name: 'Mrs Sayer' },
      { name: 'Little Tom', aliases: ['Tom'] },
    ],
    terms: [
      { term: 'slack water', gloss: 'The minutes in which the tide stands still.' },
      { term: 'north pier', gloss: 'Where no lamps are allowed.' },
      { term: 'harbour dues', gloss: 'What each boat pays before it may unload.' },
      { term: 'tin', gloss: 'The box in which the letter lies.' },
    ],
    promises: [
      { label: 'The letter', setup: 2, payoff: 23 },
      { label: 'The blue rope', setup: 5, payoff: 12 },
      { label: 'The bell of the other boat', setup: 8 },
    ],
    rhythm: [
      { chapter: 4, beat: 'setup', label: 'The tin is opened' },
      { chapter: 7, beat: 'rise', label: 'They share a boat' },
      { chapter: 12, beat: 'twist', label: 'Tom falls' },
      { chapter: 18, beat: 'rise', label: 'Hobb reads the letter' },
      { chapter: 23, beat: 'payoff', label: 'He says it' },
      { chapter: 24, beat: 'breather', label: 'The lamps are lit' },
    ],
    limitations: 'Only the *first edition* was read. What later ones have changed, this report can’t know.',
  },
}
