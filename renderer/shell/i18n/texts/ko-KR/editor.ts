/*
 * Korean texts for the chapter editor: opening and deleting a chapter, trouble with writing to
 * disk, continuing with AI, and find and replace. The footer texts all say that the latest writing
 * is still in the window; those about a failed write also ask the user to keep it open.
 */
import type { editor as source } from '../zh-CN/editor.ts'

/**
 * Keys are flat: editor.continueWithAi is a button label and also the prefix of
 * editor.continueWithAi.request, which is worded as a request to the assistant.
 */
export const editor = {
  'editor.prose': '회차 본문',
  'editor.openFailed': '이 회차를 열 수 없습니다.',
  'editor.openAgain': '다시 열기',
  'editor.chapter.deletedRemotely':
    '이 회차는 다른 곳에서 삭제되었습니다. 여기 있는 글은 더 이상 저장되지 않지만 복사할 수는 있습니다.',
  'editor.chapter.empty': '이 회차에는 아직 본문이 없습니다.',
  'editor.chapter.deleteConfirm': '‘{title}’ 회차를 삭제할까요?',
  'editor.chapter.deleteNote': '30일 동안 휴지통에 남습니다.',
  'editor.chapter.deleteFailed': '회차를 삭제할 수 없습니다. 잠시 후 다시 시도하세요.',
  'editor.footer.recoveryRequired':
    '디스크에 쓸 수 없습니다. 마지막에 쓴 글은 이 창에 남아 있습니다. 디스크 공간을 비우세요. 창은 닫지 마세요.',
  'editor.footer.diskFull':
    '디스크가 가득 찼습니다. 마지막에 쓴 글은 이 창에 남아 있습니다. 디스크 공간을 비우세요. 창은 닫지 마세요.',
  'editor.footer.diskReadOnly':
    '데이터 폴더에 쓸 수 없습니다. 마지막에 쓴 글은 이 창에 남아 있습니다. 폴더에 쓸 수 있게 하세요. 창은 닫지 마세요.',
  'editor.footer.dataDamaged':
    '이 컴퓨터의 데이터가 손상되었습니다. 마지막에 쓴 글은 이 창에 남아 있습니다. 다른 곳에 복사한 다음 문의해 주세요.',
  'editor.tree.resizeSidebar': '회차 목록 너비',
  'editor.continueWithAi': 'AI로 이어 쓰기',
  'editor.continueWithAi.request': '이 회차를 이어서 써 주세요.',
  'editor.platformCopy.openButton': '플랫폼용으로 복사',
  'editor.platformCopy.authorNote': '작가의 말',
  'editor.find.title': '회차에서 찾기',
  'editor.find.replacement': '바꿀 내용',
  'editor.find.previous': '이전 위치',
  'editor.find.next': '다음 위치',
  'editor.find.replace': '바꾸기',
  'editor.find.replaceAll': '모두 바꾸기',
  'editor.find.wholeWords': '단어 전체만 찾기',
  'editor.find.none': '찾을 수 없습니다',
  'editor.find.replaced': '바꾼 곳: {count}곳',
} satisfies Record<keyof typeof source, string>
