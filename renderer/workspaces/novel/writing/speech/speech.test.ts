/*
 * Covers the path from a chapter's text to spoken pieces: how text is split, how each piece gets
 * its language, which voice is preferred and how the controller reacts to interruptions. Detection
 * and speech are stand-alone fakes, so nothing here needs a browser voice.
 */
import { expect, test, vi } from 'vitest'
import { buildLanguageAwareTtsQueue, scriptLanguage, splitSpeechSegments } from './segments.ts'
import { createTtsController } from './tts-controller.ts'
import { selectPreferredVoice, type SpeechAdapter } from './voices.ts'

test('a long paragraph is cut behind sentences and what closes them, else behind clauses, else between words', () => {
  // The first 10 characters hold a full stop and its closing quote, so the cut falls behind both.
  // The rest is exactly 10 long and stays whole despite its comma.
  expect(splitSpeechSegments('他说：“走吧。”我们就走了，没有回头', 10)).toEqual([
    '他说：“走吧。”',
    '我们就走了，没有回头',
  ])
  expect(splitSpeechSegments('一直走，一直走到海边', 8)).toEqual(['一直走，', '一直走到海边'])
  expect(splitSpeechSegments('the lighthouse keeper', 10)).toEqual(['the ', 'lighthouse', ' keeper'])
  // Thai has no blanks, so the word segmenter decides: position 13 lies inside the word that
  // begins at 11, and the cut goes back to 11.
  expect(splitSpeechSegments('น้ำขึ้นแล้วเขากลับบ้าน', 13)).toEqual(['น้ำขึ้นแล้ว', 'เขากลับบ้าน'])
  // A single word begins at 0, which would give an empty piece and no progress, so it is cut at
  // the limit.
  expect(splitSpeechSegments('a'.repeat(300), 100)).toHaveLength(3)
})

test.each([
  ['潮水退到底，沈渡踩空了 on the twentieth step', 'zh'],
  ['The tide went out at last.', 'en'],
  ['潮', undefined],
  ['Why?', undefined],
  ['灯が揺れた', undefined],
])('the letters of “%s” say %s', (text, language) => {
  // In the first row 10 Chinese characters, doubled, outweigh 18 letters. One character or a
  // three-letter word is too little to tell, and kana rules out both languages.
  expect(scriptLanguage(text)).toBe(language)
})

test('a Chinese chapter is read from the caret by fitting voices, a Thai one in Thai', async () => {
  const unknown = { language: null, confidence: 0 }
  const detect = vi.fn(async ({ paragraphs }: { paragraphs: string[] }) => ({
    paragraphs: paragraphs.map((text) => (text === 'Ja.' ? { language: 'en', confidence: 0.5 } : unknown)),
    context: unknown,
  }))
  const paragraphs = ['开头。', '', 'Letters never reach the dead.', 'Ja.', '信总会到的。']
  const input = { paragraphs, selectionText: '', caretParagraphIndex: 1 }
  const languages = async (novel: string) =>
    (await buildLanguageAwareTtsQueue(input, detect, novel)).map(({ language }) => language)
  // The empty line is dropped. "Ja." is found with 0.5, below the needed 0.8, so it takes the
  // language of a neighbour; both are equally near, and the earlier, English one wins.
  expect(await languages('zh-CN')).toEqual(['en', 'en', 'zh'])
  expect(await languages('th-TH')).toEqual(['th', 'th', 'th'])
  // The one call is from the Chinese novel, as Thai skips detection.
  expect(detect).toHaveBeenCalledTimes(1)
  const selected = { ...input, selectionText: '信总会到的。' }
  expect(await buildLanguageAwareTtsQueue(selected, () => Promise.reject(new Error('no')), 'en-US')).toEqual([
    { text: '信总会到的。', language: 'zh' },
  ])
  const name = { paragraphs: ['潮水退到底，Ada 踩空了。'], selectionText: 'Ada', caretParagraphIndex: 0 }
  // Three letters decide nothing, so the paragraph around the selection does, even against the
  // novel's own English.
  expect(await buildLanguageAwareTtsQueue(name, detect, 'en-US')).toEqual([{ text: 'Ada', language: 'zh' }])
})

test('the voice of the country is preferred, whatever the system calls its language', () => {
  const voices = [
    { name: 'Cantonese', lang: 'zh-HK' },
    { name: 'Mandarin', lang: 'cmn_CN' },
  ]
  // The Hong Kong voice comes first in the list, so taking the first Chinese voice would fail
  // here.
  expect(selectPreferredVoice(voices, 'zh')?.name).toBe('Mandarin')
  expect(selectPreferredVoice([{ name: 'Thai', lang: 'th' }], 'th')?.name).toBe('Thai')
})

test('what interrupts a piece has it said again, and nothing of an earlier reading is heard', async () => {
  const said: string[] = []
  let finish: (isWhole: boolean) => void = () => {}
  const speech: SpeechAdapter = {
    speak: ({ text }, { rate }, onEnd) => {
      said.push(`${text} ${rate}`)
      finish = onEnd
    },
    cancel: () => {},
  }
  const reader = createTtsController(speech)
  const segments = ['one', 'two'].map((text) => ({ text, language: 'en' }))
  await reader.start(async () => segments)
  // Kept aside because resuming speaks again and puts a new callback into finish. Calling the old
  // one with false after the pause must not count as a failure.
  const interrupted = finish
  reader.pause()
  interrupted(false)
  reader.setRate(1.5)
  expect(reader.getState().status).toBe('paused')
  reader.resume()
  finish(true)
  // Changing the voice while "two" is being said begins that piece again, hence its second entry.
  // The rate changed during the pause added none until resume.
  reader.setVoice('en', 'daniel')
  expect(said).toEqual(['one 1', 'one 1.5', 'two 1.5', 'two 1.5'])
  finish(true)
  expect(reader.getState()).toMatchObject({ status: 'idle', hasFailed: false })

  let prepare: (prepared: typeof segments) => void = () => {}
  const starting = reader.start(() => new Promise((resolve) => (prepare = resolve)))
  // Stopped before the pieces are ready; when they arrive nothing may be said, so the count stays
  // at 4.
  reader.stop()
  prepare(segments)
  await starting
  expect([said.length, reader.getState().status]).toEqual([4, 'idle'])
  await reader.start(async () => segments)
  // Nobody interrupted this piece, so its unfinished end is a real failure.
  finish(false)
  expect(reader.getState()).toMatchObject({ status: 'idle', hasFailed: true })
})
