import { authorLanguage } from '../../runtime/index.ts'
import { applicationPorts } from './ports.ts'

/** What each question says; its first button does it. */
const DESTRUCTIVE_PROMPTS = {
  purge_project: {
    'zh-CN': {
      message: '要永久删除《{title}》吗？',
      detail: '它的章节、大纲和故事设定会一并删除，之后无法恢复。已删除章节的副本在到期前仍会保留。',
      buttons: ['永久删除', '取消'],
    },
    'en-US': {
      message: 'Delete “{title}” forever?',
      detail:
        'Its chapters, outline and story world go with it and cannot come back. Copies of chapters that you deleted before stay until they expire.',
      buttons: ['Delete forever', 'Cancel'],
    },
    'ja-JP': {
      message: '『{title}』を完全に削除しますか？',
      detail:
        '章、アウトライン、世界観も一緒に削除され、元に戻せません。以前に削除した章のコピーは、期限まで残ります。',
      buttons: ['完全に削除', 'キャンセル'],
    },
    'ko-KR': {
      message: '《{title}》 작품을 영구 삭제할까요?',
      detail:
        '회차, 개요, 세계관도 함께 삭제되며 되돌릴 수 없습니다. 전에 삭제한 회차의 복구본은 기한까지 남습니다.',
      buttons: ['영구 삭제', '취소'],
    },
    'vi-VN': {
      message: 'Xóa vĩnh viễn “{title}”?',
      detail:
        'Các chương, dàn ý và thế giới truyện cũng bị xóa và không thể khôi phục. Bản sao của các chương đã xóa trước đó vẫn được giữ đến khi hết hạn.',
      buttons: ['Xóa vĩnh viễn', 'Hủy'],
    },
    'th-TH': {
      message: 'ลบ “{title}” ถาวรหรือไม่',
      detail: 'ตอน โครงเรื่อง และโลกของเรื่องจะถูกลบไปด้วยและกู้คืนไม่ได้ สำเนาของตอนที่ลบไปก่อนหน้านี้จะยังอยู่จนกว่าจะหมดอายุ',
      buttons: ['ลบถาวร', 'ยกเลิก'],
    },
  },
  empty_recycle_bin: {
    'zh-CN': {
      message: '要永久删除回收站中的所有作品吗？',
      detail: '它们的章节、大纲和故事设定会一并删除，之后无法恢复。已删除章节的副本在到期前仍会保留。',
      buttons: ['全部删除', '取消'],
    },
    'en-US': {
      message: 'Delete every novel in the trash forever?',
      detail:
        'Their chapters, outlines and story worlds go with them and cannot come back. Copies of chapters that you deleted before stay until they expire.',
      buttons: ['Delete all', 'Cancel'],
    },
    'ja-JP': {
      message: 'ゴミ箱の作品をすべて完全に削除しますか？',
      detail:
        '章、アウトライン、世界観も一緒に削除され、元に戻せません。以前に削除した章のコピーは、期限まで残ります。',
      buttons: ['すべて削除', 'キャンセル'],
    },
    'ko-KR': {
      message: '휴지통에 있는 작품을 모두 영구 삭제할까요?',
      detail:
        '회차, 개요, 세계관도 함께 삭제되며 되돌릴 수 없습니다. 전에 삭제한 회차의 복구본은 기한까지 남습니다.',
      buttons: ['모두 삭제', '취소'],
    },
    'vi-VN': {
      message: 'Xóa vĩnh viễn mọi tác phẩm trong thùng rác?',
      detail:
        'Các chương, dàn ý và thế giới truyện của chúng cũng bị xóa và không thể khôi phục. Bản sao của các chương đã xóa trước đó vẫn được giữ đến khi hết hạn.',
      buttons: ['Xóa tất cả', 'Hủy'],
    },
    'th-TH': {
      message: 'ลบนิยายทั้งหมดในถังขยะถาวรหรือไม่',
      detail: 'ตอน โครงเรื่อง และโลกของเรื่องจะถูกลบไปด้วยและกู้คืนไม่ได้ สำเนาของตอนที่ลบไปก่อนหน้านี้จะยังอยู่จนกว่าจะหมดอายุ',
      buttons: ['ลบทั้งหมด', 'ยกเลิก'],
    },
  },
  reset_all_data: {
    'zh-CN': {
      message: '真的要清除这台电脑上的全部数据吗？',
      detail: '所有账号的作品和设置都会清除，从没同步过的无法恢复。应用随后会重新启动。',
      buttons: ['全部清除', '取消'],
    },
    'en-US': {
      message: 'Clear all data on this computer?',
      detail:
        'The novels and settings of every account go, and what was never synced cannot come back. The app then restarts.',
      buttons: ['Clear everything', 'Cancel'],
    },
    'ja-JP': {
      message: 'このコンピューターのデータをすべて消去しますか？',
      detail:
        'すべてのアカウントの作品と設定が消去され、一度も同期していないものは元に戻せません。その後、アプリが再起動します。',
      buttons: ['すべて消去', 'キャンセル'],
    },
    'ko-KR': {
      message: '이 컴퓨터의 데이터를 모두 지울까요?',
      detail:
        '모든 계정의 작품과 설정이 지워지며, 한 번도 동기화하지 않은 것은 되돌릴 수 없습니다. 그런 다음 앱이 다시 시작됩니다.',
      buttons: ['모두 지우기', '취소'],
    },
    'vi-VN': {
      message: 'Xóa toàn bộ dữ liệu trên máy này?',
      detail:
        'Tác phẩm và cài đặt của mọi tài khoản sẽ bị xóa, những gì chưa từng đồng bộ không thể khôi phục. Sau đó ứng dụng khởi động lại.',
      buttons: ['Xóa tất cả', 'Hủy'],
    },
    'th-TH': {
      message: 'ลบข้อมูลทั้งหมดในเครื่องนี้หรือไม่',
      detail: 'นิยายและการตั้งค่าของทุกบัญชีจะถูกลบ ส่วนที่ไม่เคยซิงค์จะกู้คืนไม่ได้ จากนั้นแอปจะเริ่มใหม่',
      buttons: ['ลบทั้งหมด', 'ยกเลิก'],
    },
  },
} as const

type DestructiveAction = keyof typeof DESTRUCTIVE_PROMPTS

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
