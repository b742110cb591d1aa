import { authorLanguage } from '../../runtime/index.ts'
import { applicationPorts } from './ports.ts'

/** What each question says in every language. The first button does it, the second leaves everything as it is. */
const DESTRUCTIVE_PROMPTS = {
  purge_project: {
    'zh-CN': {
      message: '要永久删除《{title}》吗？',
      detail: '它的章节、大纲和故事设定会一起删除，之后无法恢复。',
      buttons: ['永久删除', '取消'],
    },
    'en-US': {
      message: 'Delete “{title}” forever?',
      detail: 'Its chapters, outline and story world are deleted with it and cannot be restored.',
      buttons: ['Delete forever', 'Cancel'],
    },
    'ja-JP': {
      message: '『{title}』を完全に削除しますか？',
      detail: '章、アウトライン、物語の資料も一緒に削除され、後から復元できません。',
      buttons: ['完全に削除', 'キャンセル'],
    },
    'ko-KR': {
      message: '영구 삭제할 작품: 《{title}》',
      detail: '회차, 개요, 이야기 자료가 함께 삭제되며 나중에 복원할 수 없습니다.',
      buttons: ['영구 삭제', '취소'],
    },
    'vi-VN': {
      message: 'Xóa vĩnh viễn “{title}”?',
      detail: 'Các chương, dàn ý và thế giới truyện bị xóa theo và không thể khôi phục.',
      buttons: ['Xóa vĩnh viễn', 'Hủy'],
    },
    'th-TH': {
      message: 'ลบ “{title}” ถาวรหรือไม่',
      detail: 'ตอน โครงเรื่อง และข้อมูลเรื่องจะถูกลบไปด้วยและกู้คืนไม่ได้',
      buttons: ['ลบถาวร', 'ยกเลิก'],
    },
    'ja-JP': {
      title: '作品の完全な削除',
      message: 'この作品を完全に削除しますか？',
      detail:
        '章、アウトライン、世界観も一緒に削除され、元に戻せません。以前に削除した章のコピーは、期限まで残ります。',
      buttons: ['完全に削除', 'キャンセル'],
    },
    'ko-KR': {
      title: '작품 영구 삭제',
      message: '이 작품을 영구 삭제할까요?',
      detail:
        '회차, 개요, 세계관도 함께 삭제되며 되돌릴 수 없습니다. 전에 삭제한 회차의 복구본은 기한까지 남습니다.',
      buttons: ['영구 삭제', '취소'],
    },
    'vi-VN': {
      title: 'Xóa vĩnh viễn tác phẩm',
      message: 'Xóa vĩnh viễn tác phẩm này?',
      detail:
        'Các chương, dàn ý và thế giới truyện cũng bị xóa và không thể khôi phục. Bản sao của các chương đã xóa trước đó vẫn được giữ đến khi hết hạn.',
      buttons: ['Xóa vĩnh viễn', 'Hủy'],
    },
    'th-TH': {
      title: 'ลบนิยายถาวร',
      message: 'ลบนิยายเรื่องนี้ถาวรหรือไม่',
      detail: 'ตอน โครงเรื่อง และโลกของเรื่องจะถูกลบไปด้วยและกู้คืนไม่ได้ สำเนาของตอนที่ลบไปก่อนหน้านี้จะยังอยู่จนกว่าจะหมดอายุ',
      buttons: ['ลบถาวร', 'ยกเลิก'],
    },
  },
  empty_recycle_bin: {
    'zh-CN': {
      message: '要永久删除回收站里的所有作品吗？',
      detail: '它们的章节、大纲和故事设定会一起删除，之后无法恢复。',
      buttons: ['全部永久删除', '取消'],
    },
    'en-US': {
      message: 'Delete every novel in the trash forever?',
      detail: 'Their chapters, outlines and story worlds are deleted with them and cannot be restored.',
      buttons: ['Delete all forever', 'Cancel'],
    },
    'ja-JP': {
      message: 'ゴミ箱の作品をすべて完全に削除しますか？',
      detail: '章、アウトライン、物語の資料も一緒に削除され、後から復元できません。',
      buttons: ['すべて完全に削除', 'キャンセル'],
    },
    'ko-KR': {
      message: '휴지통의 작품을 모두 영구 삭제할까요?',
      detail: '회차, 개요, 이야기 자료가 함께 삭제되며 나중에 복원할 수 없습니다.',
      buttons: ['모두 영구 삭제', '취소'],
    },
    'vi-VN': {
      message: 'Xóa vĩnh viễn mọi tác phẩm trong thùng rác?',
      detail: 'Các chương, dàn ý và thế giới truyện bị xóa theo và không thể khôi phục.',
      buttons: ['Xóa vĩnh viễn tất cả', 'Hủy'],
    },
    'th-TH': {
      message: 'ลบนิยายทั้งหมดในถังขยะถาวรหรือไม่',
      detail: 'ตอน โครงเรื่อง และข้อมูลเรื่องจะถูกลบไปด้วยและกู้คืนไม่ได้',
      buttons: ['ลบถาวรทั้งหมด', 'ยกเลิก'],
    },
    'ja-JP': {
      title: 'ゴミ箱を空にする',
      message: 'ゴミ箱の作品をすべて完全に削除しますか？',
      detail: '章、アウトライン、世界観も一緒に削除され、元に戻せません。',
      buttons: ['すべて削除', 'キャンセル'],
    },
    'ko-KR': {
      title: '휴지통 비우기',
      message: '휴지통에 있는 작품을 모두 영구 삭제할까요?',
      detail: '회차, 개요, 세계관도 함께 삭제되며 되돌릴 수 없습니다.',
      buttons: ['모두 삭제', '취소'],
    },
    'vi-VN': {
      title: 'Dọn sạch thùng rác',
      message: 'Xóa vĩnh viễn mọi tác phẩm trong thùng rác?',
      detail: 'Các chương, dàn ý và thế giới truyện của chúng cũng bị xóa và không thể khôi phục.',
      buttons: ['Xóa tất cả', 'Hủy'],
    },
    'th-TH': {
      title: 'ล้างถังขยะ',
      message: 'ลบนิยายทั้งหมดในถังขยะถาวรหรือไม่',
      detail: 'ตอน โครงเรื่อง และโลกของเรื่องจะถูกลบไปด้วยและกู้คืนไม่ได้',
      buttons: ['ลบทั้งหมด', 'ยกเลิก'],
    },
  },
} as const

export type DestructiveAction = keyof typeof DESTRUCTIVE_PROMPTS

/**
 * Asks outside the page before something is gone for good. Enter, Escape and closing the question mean no, and so
 * does a program without anybody to ask.
 */
export async function confirmDestructiveAction(
  action: DestructiveAction,
  windowId: string,
  /** What is about to go. */
  title = '',
): Promise<boolean> {
  const { application } = applicationPorts
  if (!application) return false
  const prompt = DESTRUCTIVE_PROMPTS[action][authorLanguage(application.locale)]
  const message = prompt.message.replace('{title}', () => title)
  const answer = await application.ask(
    { kind: 'warning', ...prompt, message, defaultButton: 1, cancelButton: 1 },
    windowId,
  )
  return answer === 0
}
