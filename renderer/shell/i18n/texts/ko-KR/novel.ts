/*
 * Korean texts for creating a work and for moving one to the trash, optionally with its reference
 * material.
 */
import type { novel as source } from '../zh-CN/novel.ts'

/**
 * The delete message writes 이(가) after the title because the right particle depends on its last
 * sound. The title slot stands inside 《》.
 */
export const novel = {
  'dashboard.createNovel.title': '새 작품',
  'dashboard.createNovel.subtitle': '모두 나중에 바꿀 수 있습니다.',
  'dashboard.createNovel.close': '닫기',
  'dashboard.createNovel.titleLabel': '제목',
  'dashboard.createNovel.titlePlaceholder': '임시 제목도 괜찮습니다',
  'dashboard.createNovel.genreLabel': '장르',
  'dashboard.createNovel.languageLabel': '집필 언어',
  'dashboard.createNovel.wordCountLabel': '예정 글자 수',
  'dashboard.createNovel.ideaLabel': '떠오른 생각',
  'dashboard.createNovel.submit': '생성',
  'dashboard.createNovel.createFailed': '작품을 만들 수 없습니다. 다시 시도하세요.',
  'project.delete.title': '이 작품을 삭제할까요?',
  'project.delete.message': '《{title}》이(가) 모든 회차와 함께 휴지통으로 이동합니다.',
  'project.delete.withAssetsLabel': '자료도 함께 삭제',
  'project.delete.withAssetsDescription': '다른 작품에서도 쓰는 자료는 남습니다.',
  'project.delete.confirm': '삭제',
  'project.delete.confirmWithAssets': '모두 삭제',
} satisfies Record<keyof typeof source, string>
