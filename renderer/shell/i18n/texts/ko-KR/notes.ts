/*
 * Korean texts for the author's note that goes out with a chapter and for the one resume reminder
 * per work.
 */
import type { notes as source } from '../zh-CN/notes.ts'

/**
 * The {text} slot is already wrapped in ‘ ’, so pass the plain note.
 */
export const notes = {
  'editor.authorNote.label': '작가의 말',
  'editor.authorNote.placeholder': '독자에게 전할 말',
  'editor.authorNote.hint': '회차와 함께 공개되며 본문에는 들어가지 않습니다.',
  'editor.authorNote.loadFailed': '작가의 말을 읽지 못했습니다.',
  'editor.authorNote.saveFailed': '아직 회차에 저장되지 않았습니다. 여기에 남겨 둡니다.',
  'editor.authorNote.other': '여기에 이렇게도 쓰여 있었습니다: ‘{text}’',
  'product.resume.title': '다음에 이어 쓸 곳',
  'product.resume.placeholder': '다음에는 어디서부터 쓸까요?',
  'product.resume.scope': '작품 전체에 하나. 열면 바로 보입니다.',
  'product.resume.saved': '저장됨',
  'product.resume.save': '저장',
} satisfies Record<keyof typeof source, string>
