import type { MessageBox } from '../../../desktop/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import { dialogLanguage } from '../../runtime/index.ts'
import type { ResetFailure } from './local-data-reset.ts'

/** Said in place of a start that opens no data. */
export function resetRecoveryCopy(locale: string): MessageBox {
  const { title, detail, quit } = RECOVERY[dialogLanguage(locale)]
  return { kind: 'error', title, message: title, detail, buttons: [quit] }
}

/** Said when a reset had begun and cleared nothing. */
export function resetFailureCopy(failure: ResetFailure, locale: string): MessageBox {
  const { title, detail, restart, ...reasons } = FAILURE[dialogLanguage(locale)]
  return { kind: 'error', title, message: reasons[failure], detail, buttons: [restart] }
}

const RECOVERY: Record<Language, Record<'title' | 'detail' | 'quit', string>> = {
  'zh-CN': {
    title: '无法安全启动',
    detail:
      '上一次「重置此设备上的应用」的状态无法判定，为避免误删，应用没有打开任何数据。你的资料没有被改动。请重新启动应用；若仍然出现这个提示，请联系支持。',
    quit: '退出',
  },
  'en-US': {
    title: 'Cannot start safely',
    detail:
      'The state of the last "reset the app on this device" could not be determined, so the app opened no data rather than risk removing the wrong copy. Nothing was changed. Restart the app; if this keeps happening, contact support.',
    quit: 'Quit',
  },
  'ja-JP': {
    title: '安全に起動できません',
    detail:
      '前回の「このデバイスのアプリをリセット」がどこまで進んだか確認できないため、誤って削除しないよう、データを開いていません。データは変更されていません。アプリを再起動してください。この表示が続く場合は、お問い合わせください。',
    quit: '終了',
  },
  'ko-KR': {
    title: '안전하게 시작할 수 없습니다',
    detail:
      '지난번 ‘이 기기의 앱 초기화’가 어디까지 진행되었는지 확인할 수 없어, 잘못 삭제하지 않도록 데이터를 열지 않았습니다. 데이터는 바뀌지 않았습니다. 앱을 다시 시작하세요. 이 메시지가 계속 나타나면 문의해 주세요.',
    quit: '종료',
  },
  'vi-VN': {
    title: 'Không thể khởi động an toàn',
    detail:
      'Không xác định được trạng thái của lần “đặt lại ứng dụng trên thiết bị này” gần nhất. Để tránh xóa nhầm, ứng dụng chưa mở dữ liệu nào. Dữ liệu của bạn không bị thay đổi. Vui lòng khởi động lại ứng dụng; nếu thông báo này vẫn xuất hiện, hãy liên hệ với chúng tôi.',
    quit: 'Thoát',
  },
  'th-TH': {
    title: 'ไม่สามารถเริ่มอย่างปลอดภัยได้',
    detail:
      'ตรวจสอบไม่ได้ว่าการ “รีเซ็ตแอปในอุปกรณ์นี้” ครั้งล่าสุดทำไปถึงไหน แอปจึงไม่ได้เปิดข้อมูลใดเพื่อไม่ให้ลบผิด ข้อมูลของคุณไม่มีการเปลี่ยนแปลง โปรดเริ่มแอปใหม่ หากยังพบข้อความนี้ โปรดติดต่อเรา',
    quit: 'ออก',
  },
}

const FAILURE: Record<Language, Record<'title' | 'detail' | 'restart' | ResetFailure, string>> = {
  'zh-CN': {
    title: '重置未执行',
    detail: '本地数据没有被清除，云端登录也没有撤销。应用会重新启动，你的作品和设置都还在。',
    QUIESCE_TIMED_OUT: '后台任务未能在限定时间内全部停止，因此没有开始清除。',
    QUIESCE_FAILED: '停止后台任务时出错，因此没有开始清除。',
    RESET_JOURNAL_WRITE_FAILED: '无法写下重置记录，因此没有开始清除。',
    restart: '重新启动',
  },
  'en-US': {
    title: 'Reset was not performed',
    detail:
      'No local data was cleared and your cloud sign-in was not revoked. The app will restart; your novels and settings are still here.',
    QUIESCE_TIMED_OUT: 'Background work did not stop in time, so nothing was cleared.',
    QUIESCE_FAILED: 'Stopping background work failed, so nothing was cleared.',
    RESET_JOURNAL_WRITE_FAILED: 'The reset record could not be written, so nothing was cleared.',
    restart: 'Restart',
  },
  'ja-JP': {
    title: 'リセットは行われませんでした',
    detail:
      'このデバイスのデータは消去されておらず、クラウドへのサインインもそのままです。アプリは再起動します。作品と設定は残っています。',
    QUIESCE_TIMED_OUT: 'バックグラウンドの作業が時間内に止まらなかったため、何も消去していません。',
    QUIESCE_FAILED: 'バックグラウンドの作業を止められなかったため、何も消去していません。',
    RESET_JOURNAL_WRITE_FAILED: 'リセットの記録を書き込めなかったため、何も消去していません。',
    restart: '再起動',
  },
  'ko-KR': {
    title: '초기화하지 않았습니다',
    detail:
      '이 기기의 데이터는 지워지지 않았고 클라우드 로그인도 그대로입니다. 앱이 다시 시작되며, 작품과 설정은 모두 남아 있습니다.',
    QUIESCE_TIMED_OUT: '백그라운드 작업이 제시간에 멈추지 않아 아무것도 지우지 않았습니다.',
    QUIESCE_FAILED: '백그라운드 작업을 멈추지 못해 아무것도 지우지 않았습니다.',
    RESET_JOURNAL_WRITE_FAILED: '초기화 기록을 쓸 수 없어 아무것도 지우지 않았습니다.',
    restart: '다시 시작',
  },
  'vi-VN': {
    title: 'Chưa đặt lại ứng dụng',
    detail:
      'Dữ liệu trên thiết bị chưa bị xóa và bạn vẫn đăng nhập trên đám mây. Ứng dụng sẽ khởi động lại; tác phẩm và cài đặt của bạn vẫn còn.',
    QUIESCE_TIMED_OUT: 'Các việc chạy nền không dừng kịp nên chưa có gì bị xóa.',
    QUIESCE_FAILED: 'Không dừng được các việc chạy nền nên chưa có gì bị xóa.',
    RESET_JOURNAL_WRITE_FAILED: 'Không ghi được bản ghi đặt lại nên chưa có gì bị xóa.',
    restart: 'Khởi động lại',
  },
  'th-TH': {
    title: 'ยังไม่ได้รีเซ็ต',
    detail: 'ข้อมูลในเครื่องไม่ได้ถูกลบ และคุณยังลงชื่อเข้าใช้คลาวด์อยู่ แอปจะเริ่มใหม่ นิยายและการตั้งค่าของคุณยังอยู่ครบ',
    QUIESCE_TIMED_OUT: 'งานเบื้องหลังหยุดไม่ทันเวลา จึงยังไม่ได้ลบอะไร',
    QUIESCE_FAILED: 'หยุดงานเบื้องหลังไม่ได้ จึงยังไม่ได้ลบอะไร',
    RESET_JOURNAL_WRITE_FAILED: 'เขียนบันทึกการรีเซ็ตไม่ได้ จึงยังไม่ได้ลบอะไร',
    restart: 'เริ่มแอปใหม่',
  },
}
