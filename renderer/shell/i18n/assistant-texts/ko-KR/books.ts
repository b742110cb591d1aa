/*
 * Korean texts for importing a book to analyse, and for the books and reports that a message can
 * refer to.
 */
import type { books as source } from '../zh-CN/books.ts'

/**
 * In `tooLong` a colon follows {name}, so no particle has to agree with the name's last sound.
 * `notInNovel` is answered by `takeApartThere`, which carries on in a new conversation.
 */
export const books = {
  'ai.assistant.books.import': '책 가져오기',
  'ai.assistant.books.inMemory':
    '본문은 AI 도우미만 읽으며 이 컴퓨터에 저장되지 않습니다. 다음에 프로그램을 열면 파일을 다시 선택하세요.',
  'ai.assistant.books.author': '저자',
  'ai.assistant.books.tooLong': '‘{name}’: 글이 너무 길어 읽을 수 없습니다. 여러 파일로 나누어 주세요.',
  'ai.assistant.books.known': '전에 가져온 책입니다. 제목과 저자를 그대로 씁니다.',
  'ai.assistant.books.notInNovel': '작품에 대한 대화에서는 책을 분석할 수 없습니다.',
  'ai.assistant.books.takeApartThere': '새 대화에서 계속',
  'ai.assistant.books.length': '{count}자(부호 포함)',
  'ai.assistant.books.several': '한 번에 한 권만 분석할 수 있습니다. 파일을 하나만 선택하세요.',
  'ai.assistant.composer.refGroupBooks': '참고 작품',
  'ai.assistant.composer.refTypeBook': '책',
  'ai.assistant.composer.refGroupReports': '연구 보고서',
  'ai.assistant.composer.refTypeReport': '보고서',
  'ai.assistant.reference.bookHere': '본문이 남아 있어 AI 도우미가 이어서 읽을 수 있습니다.',
  'ai.assistant.reference.bookGone': '본문이 더는 없습니다. 파일을 다시 선택하면 이어서 읽을 수 있습니다.',
} satisfies Record<keyof typeof source, string>
