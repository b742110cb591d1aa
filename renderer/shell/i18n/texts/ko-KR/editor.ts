import type { editor as source } from '../zh-CN/editor.ts'

export const editor = {
  'editor.prose': '회차 본문',
  'editor.openFailed': '이 회차를 열지 못했습니다.',
  'editor.openAgain': '다시 열기',
  'editor.chapter.deletedRemotely':
    '이 회차는 다른 곳에서 삭제되었습니다. 여기 있는 글은 더 이상 저장되지 않지만 복사할 수는 있습니다.',
  'editor.chapter.deleteConfirm': '회차 “{title}”을(를) 삭제할까요?',
  'editor.chapter.deleteFailed': '회차를 삭제하지 못했습니다. 다시 시도하세요.',
  'editor.footer.recoveryRequired':
    '디스크에 쓸 수 없습니다. 마지막에 쓴 글은 이 창에 남아 있습니다. 공간을 확보하고 창을 닫지 마세요.',
  'editor.tree.resizeSidebar': '회차 목록 너비',
} satisfies Record<keyof typeof source, string>
