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
        '章、プロット、世界観も一緒に削除され、元に戻せません。以前に削除した章のコピーは、期限まで残ります。',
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
        '章、プロット、世界観も一緒に削除され、元に戻せません。以前に削除した章のコピーは、期限まで残ります。',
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

/** Added where other computers follow. */
const GOES_EVERYWHERE = {
  'zh-CN': '云同步已打开，其他电脑上的也会一并删除。如果那边又写了新内容，作品会回到回收站。',
  'en-US':
    'Cloud sync is on, so the same happens on your other computers. A novel that has new words there comes back to the trash.',
  'ja-JP':
    'クラウド同期がオンのため、ほかのコンピューターからも削除されます。そこで新しく書き足された作品は、ゴミ箱に戻ります。',
  'ko-KR':
    '클라우드 동기화가 켜져 있어 다른 컴퓨터에서도 삭제됩니다. 그곳에서 새로 쓴 내용이 있는 작품은 휴지통으로 돌아옵니다.',
  'vi-VN':
    'Đồng bộ đám mây đang bật, nên nội dung này cũng bị xóa trên các máy khác của bạn. Tác phẩm có nội dung mới viết ở đó sẽ trở lại thùng rác.',
  'th-TH': 'การซิงค์กับคลาวด์เปิดอยู่ จึงจะถูกลบจากเครื่องอื่นของคุณด้วย นิยายที่มีเนื้อหาใหม่ในเครื่องเหล่านั้นจะกลับมาที่ถังขยะ',
} as const

/** Said instead where the cloud has a copy that this computer does not follow. */
const COMES_BACK = {
  'zh-CN': '云同步已关闭，所以只从这台电脑上删除。再打开云同步，云端还有的会回来。',
  'en-US':
    'Cloud sync is off, so this concerns only this computer. What the cloud still has comes back when you turn sync on again.',
  'ja-JP':
    'クラウド同期がオフのため、削除されるのはこのコンピューターだけです。もう一度オンにすると、クラウドに残っているものは戻ってきます。',
  'ko-KR':
    '클라우드 동기화가 꺼져 있어 이 컴퓨터에서만 삭제됩니다. 다시 켜면 클라우드에 남아 있는 작품이 돌아옵니다.',
  'vi-VN':
    'Đồng bộ đám mây đang tắt nên chỉ xóa trên máy này. Những gì đám mây còn giữ sẽ quay về khi bạn bật lại.',
  'th-TH': 'การซิงค์กับคลาวด์ปิดอยู่ จึงลบเฉพาะในเครื่องนี้ สิ่งที่คลาวด์ยังเก็บไว้จะกลับมาเมื่อคุณเปิดอีกครั้ง',
} as const

type DestructiveAction = keyof typeof DESTRUCTIVE_PROMPTS

interface Circumstances {
  /** What is about to go. */
  title?: string
  /** How cloud sync stands where the data has ever been in the cloud. */
  sync?: 'on' | 'paused' | undefined
}

/**
 * Asks outside the page before something is gone for good. Enter, Escape and closing the question mean no, and so
 * does a program without anybody to ask.
 */
export async function confirmDestructiveAction(
  action: DestructiveAction,
  windowId: string,
  { title = '', sync }: Circumstances = {},
): Promise<boolean> {
  const { application } = applicationPorts
  if (!application) return false
  const language = authorLanguage(application.locale)
  const prompt = DESTRUCTIVE_PROMPTS[action][language]
  const detail =
    sync === 'paused'
      ? COMES_BACK[language]
      : [prompt.detail, ...(sync === 'on' ? [GOES_EVERYWHERE[language]] : [])].join('\n')
  const message = prompt.message.replace('{title}', () => title)
  const answer = await application.ask(
    { kind: 'warning', ...prompt, message, detail, defaultButton: 1, cancelButton: 1 },
    windowId,
  )
  return answer === 0
}
