interface Told {
  /** How many chapters there are. */
  count: number
  titleOf: (number: number) => string
  /** People enter one after the other, and some go again. */
  people: readonly string[]
  /** What happens between two of them; the number says when. */
  lines: readonly ((who: string, other: string, number: number) => string)[]
  /** What the report quotes, by chapter. */
  quoted: Readonly<Record<number, string>>
}

/** The chapters of a made book: no two are of the same length, and everybody is in some of them. */
export const chaptersOf = ({ count, titleOf, people, lines, quoted }: Told) =>
  Array.from({ length: count }, (_, at) => {
    const number = at + 1
    const present = people.filter(
      (_name, place) => place / people.length <= number / count && (number * (place + 3)) % 7 < 4,
    )
    const cast = present.length > 1 ? present : people.slice(0, 2)
    const paragraphs = Array.from({ length: 5 + ((number * 5) % 9) }, (_line, line) => {
      const tell = lines[(number * 3 + line * line) % lines.length]!
      return tell(cast[line % cast.length]!, cast[(line + 1) % cast.length]!, number)
    })
    return { title: titleOf(number), text: [quoted[number], ...paragraphs].filter(Boolean).join('\n') }
  })
