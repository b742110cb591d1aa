// What it costs to find passages that a model has copied inexactly.

import { applyDocumentEdits } from '../../../main/tools/documents/edits/edits.ts'
import { median } from '../figures.mjs'

const ROUNDS = 25
const paragraph = (index: number) =>
  `第${index}段，她说：“潮水在${index * 7}点退去……”——没有人回答。灯塔　亮了${index}次；`
const text = Array.from({ length: 4400 }, (_, index) => paragraph(index))
  .join('\n')
  .slice(0, 200_000)

/** A whole request of inexact edits against one of them, in turns. */
export function run() {
  const times = { one: [] as number[], all: [] as number[] }
  for (let round = 0; round < ROUNDS; round++) {
    times.one.push(timeOf([inexact(2500)]))
    times.all.push(timeOf(Array.from({ length: 20 }, (_, index) => inexact(index * 200))))
  }
  const ratio = median(times.all) / median(times.one)
  return [{ name: '20 inexact edits in 200,000 characters / one', ratio, target: 2 }]
}

const inexact = (index: number) => ({
  oldText: paragraph(index).replace('，', ',').replace(/[“”]/g, '"').replace('……', '...'),
  newText: '',
})

function timeOf(edits: Parameters<typeof applyDocumentEdits>[1]): number {
  const started = performance.now()
  applyDocumentEdits(text, edits, { maxChars: 200_000 })
  return performance.now() - started
}
