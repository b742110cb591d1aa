import type { MessageBox } from '../../../desktop/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import { dialogLanguage } from '../../runtime/index.ts'
import type { LateFailure } from './installer.ts'

/** Said when an update was about to be installed, and all work had been stopped for it. */
export function installFailureCopy(failure: LateFailure, locale: string): MessageBox {
  const { title, detail, restart, ...reasons } = FAILURE[dialogLanguage(locale)]
  return { kind: 'error', title, message: reasons[failure], detail, buttons: [restart] }
}

const FAILURE: Record<Language, Record<'title' | 'detail' | 'restart' | LateFailure, string>> = {
  'zh-CN': {
    title: '更新没有安装',
    SHUTDOWN_FAILED: '应用没能及时停下所有工作，所以没有安装更新。',
    INSTALL_FAILED: '安装程序无法启动，所以没有安装更新。',
    detail: '应用会重新启动，你的作品和设置都还在。之后可以再次安装。',
    restart: '重新启动',
  },
  'en-US': {
    title: 'The update was not installed',
    SHUTDOWN_FAILED: 'The app could not stop all work in time, so the update was not installed.',
    INSTALL_FAILED: 'The installer could not start, so the update was not installed.',
    detail: 'The app restarts. Your novels and settings are all here, and you can install the update later.',
    restart: 'Restart',
  },
  'ja-JP': {
    title: 'アップデートはインストールされていません',
    SHUTDOWN_FAILED: '作業を時間内に停止できなかったため、アップデートをインストールしませんでした。',
    INSTALL_FAILED: 'インストーラーを起動できなかったため、アップデートをインストールしませんでした。',
    detail: 'アプリを再起動します。作品と設定はそのまま残っています。あとでもう一度インストールできます。',
    restart: '再起動',
  },
  'ko-KR': {
    title: '업데이트를 설치하지 않았습니다',
    SHUTDOWN_FAILED: '작업을 제때 멈추지 못해 업데이트를 설치하지 않았습니다.',
    INSTALL_FAILED: '설치 프로그램을 시작할 수 없어 업데이트를 설치하지 않았습니다.',
    detail: '앱을 다시 시작합니다. 작품과 설정은 그대로 있으며, 나중에 다시 설치할 수 있습니다.',
    restart: '다시 시작',
  },
  'vi-VN': {
    title: 'Chưa cài đặt bản cập nhật',
    SHUTDOWN_FAILED: 'Ứng dụng không dừng kịp mọi công việc nên chưa cài đặt bản cập nhật.',
    INSTALL_FAILED: 'Không thể chạy trình cài đặt nên chưa cài đặt bản cập nhật.',
    detail: 'Ứng dụng sẽ khởi động lại. Tác phẩm và cài đặt của bạn vẫn còn, bạn có thể cài đặt lại sau.',
    restart: 'Khởi động lại',
  },
  'th-TH': {
    title: 'ยังไม่ได้ติดตั้งอัปเดต',
    SHUTDOWN_FAILED: 'แอปหยุดงานทั้งหมดไม่ทันเวลา จึงไม่ได้ติดตั้งอัปเดต',
    INSTALL_FAILED: 'เปิดตัวติดตั้งไม่ได้ จึงไม่ได้ติดตั้งอัปเดต',
    detail: 'แอปจะเริ่มใหม่ นิยายและการตั้งค่าของคุณยังอยู่ครบ และติดตั้งอีกครั้งได้ภายหลัง',
    restart: 'เริ่มแอปใหม่',
  },
}
