/*
 * Titles in several languages and numeral systems are checked against the number that readers
 * would know the chapter by, and against the number and name that a list shows. A null is as
 * binding as a number: it keeps years, times, names and side stories from counting as chapters.
 */
import { expect, test } from 'vitest'
import { numberInTitle, splitTitle } from './index.ts'

test.each<[string, number | null]>([
  ['Chapter 12: Rain', 12],
  ['CHAPTER XLIV.', 44],
  ['Chapter Twenty-One — Rain', 21],
  ['Chapter One Hundred and Twelve', 112],
  ['Book Two, Chapter 3', 3],
  ['Part Two · 12', 12],
  ['12', 12],
  ['XII. The Storm', 12],
  ['Seven', 7],
  ['第812章', 812],
  ['正文 第八百一十二章 归来', 812],
  ['第一卷 第三章回家', 3],
  ['第一〇五话', 105],
  ['第１２話', 12],
  ['第一万零二十回', 10_020],
  ['十二、灯塔', 12],
  ['제12장 비', 12],
  ['12화', 12],
  ['Chương IV: Mưa', 4],
  ['บทที่ ๑๒ ฝน', 12],
  ['Kapitel 3', 3],
  ['Prologue', null],
  ['Part Two', null],
  ['第二卷', null],
  ['第一回合', null],
  ['第二节课', null],
  ['番外 第一章', null],
  ['Chapters of life', null],
  ['Chapter Mixed', null],
  ['3 Days Later', null],
  ['12.30 to York', null],
  ['1984', null],
  ['Li', null],
  ['I had forgotten', null],
  ['One Last Time', null],
  ['', null],
])('the title "%s" gives its chapter the number %j', (title, number) => {
  expect(numberInTitle(title)).toBe(number)
})

// The name is cut from the title as written, not from its NFKC form, so "…" does not become three
// dots.
test.each([
  ['第一千五百八十四章 灯塔…', 1584, '灯塔…'],
  ['正文 第八百一十二章：归来', 812, '归来'],
  ['第一卷 第１２章回家', 12, '回家'],
  ['Chapter 1500: The Bell', 1500, 'The Bell'],
  ['XII. The Storm', 12, 'The Storm'],
  ['บทที่ ๑๒ ฝน', 12, 'ฝน'],
])('a list shows "%s" as %i and "%s"', (title, number, name) => {
  expect(splitTitle(title)).toEqual({ number, name })
})

// No numeral, no name left after it, or other words before it that would be lost.
test.each(['The Bell', 'Chapter 12', 'Wren, Chapter 12: Rain'])('a list shows "%s" as it is', (title) => {
  expect(splitTitle(title)).toBeNull()
})
