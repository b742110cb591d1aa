/*
 * Gives the normalizers untidy input and checks that blank questions and options fall away and
 * that answers find the questions that are left.
 */
import { expect, test } from 'vitest'
import { normalizeAskAnswers, normalizeAskQuestions } from './ask.ts'

const questions = normalizeAskQuestions({
  questions: [
    {
      question: ' Who leaves? ',
      options: [{ label: ' Mei ' }, { label: '' }, { label: 'Wren', description: ' ' }],
    },
    { question: ' ' },
    { question: 'What else?', options: 'none', variant: 'multiple' },
  ],
})

test('questions keep what can be asked, and answers find theirs', () => {
  expect(questions).toEqual([
    { question: 'Who leaves?', options: [{ label: 'Mei' }, { label: 'Wren' }], variant: 'single' },
    { question: 'What else?', options: [], variant: 'multiple' },
  ])
  // The first answer names no question and takes the one at index 0, losing its empty string. The
  // third holds only a blank and disappears.
  const given = [
    { answers: ['', 'Mei'] },
    { question: 'What else?', answers: ['Rain', 'Fog'] },
    { answers: [' '] },
  ]
  const answers = [
    { question: 'Who leaves?', answers: ['Mei'] },
    { question: 'What else?', answers: ['Rain', 'Fog'] },
  ]
  expect(normalizeAskAnswers(given, questions)).toEqual(answers)
  expect(normalizeAskAnswers(JSON.stringify(given), questions)).toEqual(answers)
  // Text that is not JSON gives an empty list instead of throwing.
  expect(normalizeAskAnswers('{', questions)).toEqual([])
})
