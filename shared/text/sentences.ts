/** A stretch of a text, without blanks around it. */
export interface TextSpan {
  start: number
  end: number
  text: string
}

export function trimSpan(text: string, from: number, to: number): TextSpan | undefined {
  const stretch = text.slice(from, to)
  const trimmed = stretch.trim()
  if (trimmed === '') return undefined
  const start = from + stretch.length - stretch.trimStart().length
  return { start, end: start + trimmed.length, text: trimmed }
}

/** What may end a sentence, with the quotation marks and brackets that close behind it. */
const ENDINGS = /([.!?…。！？｡．]+)([”’"'」』）)\]】》〉»]*)/g
/** Between these scripts' sentences stands no blank. */
const RUNS_ON = /^[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}“‘「『（《【]/u

/**
 * The sentences of a text; `offset` is added to their places. A line ends every sentence, "Mr." ends none, and what goes
 * on in small letters belongs to it: “Is he in?” said she.
 */
export function splitSentences(text: string, offset = 0): TextSpan[] {
  const sentences: TextSpan[] = []
  let lineStart = offset
  for (const line of text.split('\n')) {
    let from = 0
    const cut = (to: number) => {
      const span = trimSpan(line, from, to)
      if (span) sentences.push({ ...span, start: lineStart + span.start, end: lineStart + span.end })
      from = to
    }
    for (const ending of line.matchAll(ENDINGS)) {
      if (isEnd(line, from, ending)) cut(ending.index + ending[0].length)
    }
    cut(line.length)
    lineStart += line.length + 1
  }
  return sentences
}

function isEnd(line: string, from: number, ending: RegExpExecArray): boolean {
  const [all, marks = '', closers] = ending
  const end = ending.index + all.length
  const behind = line.slice(end, end + 8)
  if (/^\s*\p{Ll}/u.test(behind)) return false
  if (/[。！？｡．]/.test(marks)) return true
  const isPause = /^(?:…+|\.{2,})$/.test(marks)
  if (!/^\s/.test(behind) && !(RUNS_ON.test(behind) && (!isPause || closers !== ''))) return false
  return (
    marks !== '.' || closers !== '' || !isAbbreviation(line.slice(from, ending.index).trimStart(), behind)
  )
}

/** Always followed by what they belong to. Others, such as "etc.", may end a sentence. */
const TITLES = new Set(
  'Mr Mrs Ms Messrs Mme Mlle Dr Prof St Rev Hon Capt Col Gen Lt Sgt Maj Adm Gov Sen vs cf viz e.g i.e GS PGS TS ThS BS TP Tp'.split(
    ' ',
  ),
)

/** Whether the point behind these words belongs to the last of them: a title, an initial, the number of an entry. */
function isAbbreviation(words: string, behind: string): boolean {
  const word = /[\p{L}\p{M}\p{N}.]*$/u.exec(words.slice(-12))?.[0] ?? ''
  if (TITLES.has(word) || (word !== 'I' && /^\p{Lu}$/u.test(word))) return true
  return (word === 'No' && /^\s*\d/.test(behind)) || /^\d+$/.test(words)
}
