import { createRoot, type Root } from 'react-dom/client'
import '../../../../renderer/kit/page.css'
import { PROSE_PARAGRAPH, ProseDiff } from '../../../../renderer/shell/prose-diff/index.ts'
import { painted } from '../../frames.ts'

const CHARACTERS = 10_000
const PER_PARAGRAPH = 100

/** Characters as even as in prose, and the same at every call. */
function proseOf(seed: number): string {
  let state = seed
  return Array.from({ length: PER_PARAGRAPH }, () => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648
    return String.fromCodePoint(0x4e00 + ((state >> 8) % 800))
  }).join('')
}
const chapter = Array.from({ length: CHARACTERS / PER_PARAGRAPH }, (_, index) => proseOf(index + 1))

const texts = {
  /** A few words in every third paragraph. */
  polished: chapter.map((text, index) =>
    index % 3 ? text : `${text.slice(0, 40)}像一只手${text.slice(46)}`,
  ),
  /** Three characters of every six stay: as much alike as two paragraphs can be without saying the same. */
  rewritten: chapter.map((text, index) =>
    Array.from(text, (character, at) => (at % 6 < 3 ? character : proseOf(index + 500)[at])).join(''),
  ),
}

let root: Root | undefined
const container = document.querySelector('#root')!

/** Milliseconds until the text is on the screen. */
async function show(kind: 'plain' | keyof typeof texts): Promise<number> {
  root?.unmount()
  container.textContent = ''
  await painted()
  const start = performance.now()
  root = createRoot(container)
  root.render(
    kind === 'plain' ? (
      <div className="h-full overflow-y-auto">
        {texts.polished.map((text, index) => (
          <p key={index} className={PROSE_PARAGRAPH}>
            {text}
          </p>
        ))}
      </div>
    ) : (
      <ProseDiff
        before={chapter.join('\n\n')}
        after={texts[kind].join('\n\n')}
        contextOnly={false}
        className="h-full"
      />
    ),
  )
  while (!container.querySelector('p')) await new Promise((resolve) => setTimeout(resolve))
  await painted()
  return performance.now() - start
}

Object.assign(window, { page: { show } })
