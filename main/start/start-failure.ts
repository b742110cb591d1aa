import type { DesktopHost } from '../../desktop/index.ts'
import type { StorageTrouble } from '../../shared/requests/index.ts'
import type { Language } from '../../shared/text/index.ts'
import { authorLanguage, storageTroubleOf, WindowsStoreProfileError } from '../runtime/index.ts'
import { LocalDataUnavailableError } from './local-runtime.ts'

/** No window can be shown. The reason is the desktop's own and meant for whoever sits at the terminal. */
export class NoWindowError extends Error {
  override name = 'NoWindowError'
}

/**
 * Says why the program cannot start, also where nobody sees a terminal. When `maySignOut`, the author can leave the
 * account whose data cannot be opened; true when they want to.
 */
export async function showStartFailure(
  host: DesktopHost,
  error: unknown,
  { maySignOut = false } = {},
): Promise<boolean> {
  const texts = TEXTS[authorLanguage(host.locale)]
  const trouble = storageTroubleOf(error) ?? troubleOf(error)
  const { message, detail } = texts[trouble]
  const box = maySignOut
    ? { detail: `${detail}\n\n${texts.leave}`, buttons: [texts.quit, texts.signOut] }
    : { detail, buttons: [texts.quit] }
  const answer = await host
    .showMessage({ kind: 'error', title: texts.title, message, ...box }, host.windows[0])
    .catch(() => 0)
  return answer === 1
}

function troubleOf(error: unknown): 'closed' | 'package' | 'other' {
  if (error instanceof LocalDataUnavailableError) return 'closed'
  return error instanceof WindowsStoreProfileError ? 'package' : 'other'
}

type Said = Record<'message' | 'detail', string>
type Texts = Record<StorageTrouble | 'closed' | 'package' | 'other', Said> &
  Record<'title' | 'leave' | 'quit' | 'signOut', string>

const TEXTS: Record<Language, Texts> = {
  'zh-CN': {
    title: '无法打开 Larkspindle',
    full: {
      message: '磁盘已满，这台电脑上的数据打不开。你的作品没有改动。',
      detail: '请先腾出磁盘空间，再重新启动应用。',
    },
    'read-only': {
      message: '数据文件夹无法写入，这台电脑上的数据打不开。你的作品没有改动。',
      detail: '请检查磁盘和文件夹是否允许写入，再重新启动应用。',
    },
    damaged: {
      message: '这台电脑上的数据已损坏，打不开。应用没有改动这些文件。',
      detail: '请先备份数据文件夹，再联系我们。',
    },
    closed: {
      message: '这台电脑上的数据打不开。你的作品没有改动。',
      detail: '请重新启动应用。如果问题依旧，请先备份数据文件夹，再联系我们。',
    },
    package: {
      message: 'Windows 安装包有问题，应用打不开。你的作品没有改动。',
      detail: '请重新安装应用。',
    },
    other: {
      message: '启动时出了问题。你的作品没有改动。',
      detail: '请重新启动应用。如果问题依旧，请先备份数据文件夹，再联系我们。',
    },
    leave: '你也可以退出登录，先用其他账号写作。这个账号的数据会原样留在这台电脑上。',
    quit: '退出',
    signOut: '退出登录',
  },
  'en-US': {
    title: 'Unable to open Larkspindle',
    full: {
      message:
        'The disk is full, so the data on this computer cannot be opened. Your novels were not changed.',
      detail: 'Please free some disk space, then start the app again.',
    },
    'read-only': {
      message:
        'The data folder cannot be written to, so the data on this computer cannot be opened. Your novels were not changed.',
      detail: 'Please check that the disk and the folder allow writing, then start the app again.',
    },
    damaged: {
      message:
        'The data on this computer is damaged and cannot be opened. The app did not change these files.',
      detail: 'Please back up the data folder first, then contact us.',
    },
    closed: {
      message: 'The data on this computer cannot be opened. Your novels were not changed.',
      detail: 'Please start the app again. If this keeps happening, back up the data folder and contact us.',
    },
    package: {
      message: 'The Windows package is configured incorrectly. Your novels were not changed.',
      detail: 'Please reinstall the app.',
    },
    other: {
      message: 'Something went wrong while starting. Your novels were not changed.',
      detail: 'Please start the app again. If this keeps happening, back up the data folder and contact us.',
    },
    leave:
      'You can also sign out and write with another account. The data of this account stays on this computer as it is.',
    quit: 'Quit',
    signOut: 'Sign out',
  },
  'ja-JP': {
    title: 'Larkspindleを開けません',
    full: {
      message:
        'ディスクがいっぱいのため、このコンピューター上のデータを開けません。作品は変更されていません。',
      detail: 'ディスクの空き容量を増やしてから、アプリをもう一度起動してください。',
    },
    'read-only': {
      message:
        'データフォルダーに書き込めないため、このコンピューター上のデータを開けません。作品は変更されていません。',
      detail: 'ディスクとフォルダーに書き込めることを確認してから、アプリをもう一度起動してください。',
    },
    damaged: {
      message:
        'このコンピューター上のデータが壊れていて、開けません。アプリはこれらのファイルを変更していません。',
      detail: 'まずデータフォルダーをバックアップしてから、お問い合わせください。',
    },
    closed: {
      message: 'このコンピューター上のデータを開けません。作品は変更されていません。',
      detail:
        'アプリをもう一度起動してください。それでも開けない場合は、データフォルダーをバックアップしてから、お問い合わせください。',
    },
    package: {
      message: 'Windowsのパッケージに問題があるため、開けません。作品は変更されていません。',
      detail: 'アプリをもう一度インストールしてください。',
    },
    other: {
      message: '起動中に問題が発生しました。作品は変更されていません。',
      detail:
        'アプリをもう一度起動してください。それでも開けない場合は、データフォルダーをバックアップしてから、お問い合わせください。',
    },
    leave:
      'サインアウトして、別のアカウントで執筆することもできます。このアカウントのデータは、そのままこのコンピューターに残ります。',
    quit: '終了',
    signOut: 'サインアウト',
  },
  'ko-KR': {
    title: 'Larkspindle을 열 수 없습니다',
    full: {
      message: '디스크가 가득 차서 이 컴퓨터의 데이터를 열 수 없습니다. 작품은 바뀌지 않았습니다.',
      detail: '디스크 공간을 비운 다음 앱을 다시 시작하세요.',
    },
    'read-only': {
      message: '데이터 폴더에 쓸 수 없어 이 컴퓨터의 데이터를 열 수 없습니다. 작품은 바뀌지 않았습니다.',
      detail: '디스크와 폴더에 쓸 수 있는지 확인한 다음 앱을 다시 시작하세요.',
    },
    damaged: {
      message: '이 컴퓨터의 데이터가 손상되어 열 수 없습니다. 앱은 이 파일들을 바꾸지 않았습니다.',
      detail: '먼저 데이터 폴더를 백업한 다음 문의해 주세요.',
    },
    closed: {
      message: '이 컴퓨터의 데이터를 열 수 없습니다. 작품은 바뀌지 않았습니다.',
      detail: '앱을 다시 시작하세요. 문제가 계속되면 데이터 폴더를 백업한 다음 문의해 주세요.',
    },
    package: {
      message: 'Windows 패키지에 문제가 있어 앱을 열 수 없습니다. 작품은 바뀌지 않았습니다.',
      detail: '앱을 다시 설치하세요.',
    },
    other: {
      message: '시작하는 중에 문제가 생겼습니다. 작품은 바뀌지 않았습니다.',
      detail: '앱을 다시 시작하세요. 문제가 계속되면 데이터 폴더를 백업한 다음 문의해 주세요.',
    },
    leave:
      '로그아웃하고 다른 계정으로 글을 쓸 수도 있습니다. 이 계정의 데이터는 이 컴퓨터에 그대로 남습니다.',
    quit: '종료',
    signOut: '로그아웃',
  },
  'vi-VN': {
    title: 'Không thể mở Larkspindle',
    full: {
      message: 'Ổ đĩa đã đầy nên không thể mở dữ liệu trên máy này. Tác phẩm của bạn không bị thay đổi.',
      detail: 'Vui lòng giải phóng dung lượng rồi khởi động lại ứng dụng.',
    },
    'read-only': {
      message:
        'Không ghi được vào thư mục dữ liệu nên không thể mở dữ liệu trên máy này. Tác phẩm của bạn không bị thay đổi.',
      detail: 'Vui lòng kiểm tra quyền ghi của ổ đĩa và thư mục rồi khởi động lại ứng dụng.',
    },
    damaged: {
      message: 'Dữ liệu trên máy này bị hỏng nên không thể mở. Ứng dụng không thay đổi các tệp này.',
      detail: 'Vui lòng sao lưu thư mục dữ liệu trước, rồi liên hệ với chúng tôi.',
    },
    closed: {
      message: 'Không thể mở dữ liệu trên máy này. Tác phẩm của bạn không bị thay đổi.',
      detail:
        'Vui lòng khởi động lại ứng dụng. Nếu vẫn gặp lỗi, hãy sao lưu thư mục dữ liệu rồi liên hệ với chúng tôi.',
    },
    package: {
      message: 'Gói cài đặt Windows bị lỗi nên không mở được ứng dụng. Tác phẩm của bạn không bị thay đổi.',
      detail: 'Vui lòng cài đặt lại ứng dụng.',
    },
    other: {
      message: 'Đã xảy ra lỗi khi khởi động. Tác phẩm của bạn không bị thay đổi.',
      detail:
        'Vui lòng khởi động lại ứng dụng. Nếu vẫn gặp lỗi, hãy sao lưu thư mục dữ liệu rồi liên hệ với chúng tôi.',
    },
    leave:
      'Bạn cũng có thể đăng xuất và viết bằng tài khoản khác. Dữ liệu của tài khoản này vẫn giữ nguyên trên máy này.',
    quit: 'Thoát',
    signOut: 'Đăng xuất',
  },
  'th-TH': {
    title: 'ไม่สามารถเปิด Larkspindle ได้',
    full: {
      message: 'ดิสก์เต็ม จึงไม่สามารถเปิดข้อมูลในเครื่องนี้ได้ นิยายของคุณไม่มีการเปลี่ยนแปลง',
      detail: 'โปรดเพิ่มพื้นที่ว่างในดิสก์ แล้วเปิดแอปอีกครั้ง',
    },
    'read-only': {
      message: 'เขียนลงโฟลเดอร์ข้อมูลไม่ได้ จึงไม่สามารถเปิดข้อมูลในเครื่องนี้ได้ นิยายของคุณไม่มีการเปลี่ยนแปลง',
      detail: 'โปรดตรวจสอบว่าดิสก์และโฟลเดอร์อนุญาตให้เขียนได้ แล้วเปิดแอปอีกครั้ง',
    },
    damaged: {
      message: 'ข้อมูลในเครื่องนี้เสียหายและเปิดไม่ได้ แอปไม่ได้เปลี่ยนแปลงไฟล์เหล่านี้',
      detail: 'โปรดสำรองโฟลเดอร์ข้อมูลไว้ก่อน แล้วติดต่อเรา',
    },
    closed: {
      message: 'ไม่สามารถเปิดข้อมูลในเครื่องนี้ได้ นิยายของคุณไม่มีการเปลี่ยนแปลง',
      detail: 'โปรดเปิดแอปอีกครั้ง หากยังเกิดปัญหา โปรดสำรองโฟลเดอร์ข้อมูล แล้วติดต่อเรา',
    },
    package: {
      message: 'แพ็กเกจ Windows มีปัญหาจึงเปิดแอปไม่ได้ นิยายของคุณไม่มีการเปลี่ยนแปลง',
      detail: 'โปรดติดตั้งแอปอีกครั้ง',
    },
    other: {
      message: 'เกิดปัญหาขณะเริ่มต้น นิยายของคุณไม่มีการเปลี่ยนแปลง',
      detail: 'โปรดเปิดแอปอีกครั้ง หากยังเกิดปัญหา โปรดสำรองโฟลเดอร์ข้อมูล แล้วติดต่อเรา',
    },
    leave: 'คุณยังออกจากระบบแล้วเขียนด้วยบัญชีอื่นได้ ข้อมูลของบัญชีนี้จะอยู่ในเครื่องนี้ตามเดิม',
    quit: 'ออก',
    signOut: 'ออกจากระบบ',
  },
}
