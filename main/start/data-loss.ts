import type { DesktopHost } from '../../desktop/index.ts'
import type { Language } from '../../shared/text/index.ts'
import { authorLanguage, type Loss } from '../runtime/index.ts'

/** "deleted": while the program ran, and it is there again. "unsaved": it could not be written again. */
type Trouble = Loss | 'damage' | 'deleted' | 'unsaved'

/** Tells the author what is missing and where the files lie as they were found, if they do. Resolves when they have read it. */
export async function tellOfLoss(host: DesktopHost, loss: Trouble, folder?: string): Promise<void> {
  const texts = TEXTS[authorLanguage(host.locale)]
  const { message, detail } = texts[loss]
  const answer = await host.showMessage(
    {
      kind: 'warning',
      message,
      detail: folder ? `${detail}\n\n${texts.kept}\n${folder}` : detail,
      buttons: folder ? [texts.understood, texts.show] : [texts.understood],
    },
    host.windows[0],
  )
  if (folder && answer === 1) await host.openOutside(folder)
}

type Texts = Record<Trouble, Record<'message' | 'detail', string>> &
  Record<'kept' | 'understood' | 'show', string>

const TEXTS: Record<Language, Texts> = {
  'zh-CN': {
    novels: {
      message: '这个账号的作品读不出来，所以书架是空的。',
      detail: '数据文件已损坏。文件没有删除，也许还能恢复：请先联系我们，再继续写作。',
    },
    'last-words': {
      message: '最近写的部分内容读不出来。',
      detail: '数据文件有一处已损坏。请检查最近写的章节。损坏的文件没有删除，也许还能恢复：请联系我们。',
    },
    damage: {
      message: '这台电脑上的数据有损坏。',
      detail: '现在还能继续写作，但请尽快导出你的作品，然后联系我们。',
    },
    deleted: {
      message: '程序运行时，存放作品的文件被删除了。',
      detail:
        '文件已经重新写好，内容都在。可能是这台电脑上的清理或同步软件删除的：请查明原因，并备份你的作品。',
    },
    unsaved: {
      message: '程序运行时，存放作品的文件被删除了。',
      detail: '文件没能重新写好，作品现在只在运行中的程序里。退出之前，请先导出所有作品。',
    },
    kept: '原来的文件保存在：',
    understood: '知道了',
    show: '打开文件夹',
  },
  'en-US': {
    novels: {
      message: 'The novels of this account could not be read, so the bookshelf is empty.',
      detail:
        'The data files are damaged. Nothing was deleted, and the novels can perhaps be rescued: please contact us before you write on.',
    },
    'last-words': {
      message: 'Some of what you wrote last could not be read.',
      detail:
        'A data file is damaged in one place. Please check the chapters you wrote last. Nothing was deleted, and the text can perhaps be rescued: please contact us.',
    },
    damage: {
      message: 'The data on this computer is damaged.',
      detail: 'You can still write, but please export your novels soon, then contact us.',
    },
    deleted: {
      message: 'The file with your novels was deleted while the program was running.',
      detail:
        'It has been written again, with everything in it. Perhaps a program that cleans up or syncs folders has deleted it: please find out which, and make a backup of your novels.',
    },
    unsaved: {
      message: 'The file with your novels was deleted while the program was running.',
      detail:
        'It could not be written again, and your novels are only in the running program. Please export all of them before you quit.',
    },
    kept: 'The files as they were found are kept in:',
    understood: 'Got it',
    show: 'Open folder',
  },
  'ja-JP': {
    novels: {
      message: 'このアカウントの作品を読み込めなかったため、本棚が空になっています。',
      detail:
        'データファイルが壊れています。削除されたものはなく、復元できる可能性があります。執筆を続ける前にお問い合わせください。',
    },
    'last-words': {
      message: '最後に書いた文章の一部を読み込めませんでした。',
      detail:
        'データファイルの一部が壊れています。最近書いた章を確認してください。削除されたものはなく、復元できる可能性があります。お問い合わせください。',
    },
    damage: {
      message: 'このコンピューター上のデータに壊れた部分があります。',
      detail: '執筆は続けられますが、早めに作品を書き出してから、お問い合わせください。',
    },
    deleted: {
      message: 'アプリの実行中に、作品を保存しているファイルが削除されました。',
      detail:
        'ファイルは書き直され、内容はすべて残っています。掃除や同期をするソフトが削除した可能性があります。原因を確かめて、作品のバックアップを取ってください。',
    },
    unsaved: {
      message: 'アプリの実行中に、作品を保存しているファイルが削除されました。',
      detail:
        'ファイルを書き直せず、作品は実行中のアプリの中にしかありません。終了する前に、すべての作品を書き出してください。',
    },
    kept: '元のファイルの保存先：',
    understood: 'わかりました',
    show: 'フォルダーを開く',
  },
  'ko-KR': {
    novels: {
      message: '이 계정의 작품을 읽을 수 없어 책장이 비어 있습니다.',
      detail:
        '데이터 파일이 손상되었습니다. 삭제된 파일은 없으며 복구할 수도 있습니다. 글을 계속 쓰기 전에 문의해 주세요.',
    },
    'last-words': {
      message: '마지막에 쓴 글의 일부를 읽을 수 없습니다.',
      detail:
        '데이터 파일의 한 부분이 손상되었습니다. 최근에 쓴 회차를 확인하세요. 삭제된 파일은 없으며 복구할 수도 있으니 문의해 주세요.',
    },
    damage: {
      message: '이 컴퓨터의 데이터가 일부 손상되었습니다.',
      detail: '글은 계속 쓸 수 있지만, 되도록 빨리 작품을 내보낸 다음 문의해 주세요.',
    },
    deleted: {
      message: '프로그램이 실행되는 동안 작품이 담긴 파일이 삭제되었습니다.',
      detail:
        '파일을 다시 만들었고 내용은 모두 그대로입니다. 정리나 동기화 프로그램이 삭제했을 수 있습니다. 원인을 확인하고 작품을 백업해 주세요.',
    },
    unsaved: {
      message: '프로그램이 실행되는 동안 작품이 담긴 파일이 삭제되었습니다.',
      detail:
        '파일을 다시 만들지 못해 작품이 실행 중인 프로그램에만 있습니다. 종료하기 전에 모든 작품을 내보내 주세요.',
    },
    kept: '원래 파일을 보관한 위치:',
    understood: '확인',
    show: '폴더 열기',
  },
  'vi-VN': {
    novels: {
      message: 'Không đọc được tác phẩm của tài khoản này nên kệ sách đang trống.',
      detail:
        'Tệp dữ liệu bị hỏng. Không có gì bị xóa và có thể vẫn khôi phục được: vui lòng liên hệ với chúng tôi trước khi viết tiếp.',
    },
    'last-words': {
      message: 'Không đọc được một phần nội dung bạn viết gần đây nhất.',
      detail:
        'Tệp dữ liệu bị hỏng một chỗ. Vui lòng kiểm tra các chương viết gần đây. Không có gì bị xóa và có thể vẫn khôi phục được: hãy liên hệ với chúng tôi.',
    },
    damage: {
      message: 'Dữ liệu trên máy này bị hỏng một phần.',
      detail: 'Bạn vẫn viết tiếp được, nhưng hãy sớm xuất tác phẩm ra tệp rồi liên hệ với chúng tôi.',
    },
    deleted: {
      message: 'Tệp chứa tác phẩm của bạn đã bị xóa trong khi chương trình đang chạy.',
      detail:
        'Tệp đã được ghi lại với đầy đủ nội dung. Có thể một phần mềm dọn dẹp hoặc đồng bộ đã xóa tệp: hãy tìm hiểu nguyên nhân và sao lưu tác phẩm của bạn.',
    },
    unsaved: {
      message: 'Tệp chứa tác phẩm của bạn đã bị xóa trong khi chương trình đang chạy.',
      detail:
        'Không thể ghi lại tệp, và tác phẩm của bạn chỉ còn trong chương trình đang chạy. Hãy xuất tất cả tác phẩm ra tệp trước khi thoát.',
    },
    kept: 'Các tệp ban đầu được giữ tại:',
    understood: 'Đã hiểu',
    show: 'Mở thư mục',
  },
  'th-TH': {
    novels: {
      message: 'อ่านนิยายของบัญชีนี้ไม่ได้ ชั้นหนังสือจึงว่างเปล่า',
      detail: 'ไฟล์ข้อมูลเสียหาย แต่ไม่มีไฟล์ใดถูกลบ และอาจกู้คืนได้ โปรดติดต่อเราก่อนเขียนต่อ',
    },
    'last-words': {
      message: 'อ่านข้อความบางส่วนที่เขียนล่าสุดไม่ได้',
      detail: 'ไฟล์ข้อมูลเสียหายบางส่วน โปรดตรวจสอบตอนที่เขียนล่าสุด ไม่มีไฟล์ใดถูกลบ และอาจกู้คืนได้ โปรดติดต่อเรา',
    },
    damage: {
      message: 'ข้อมูลในเครื่องนี้เสียหายบางส่วน',
      detail: 'คุณยังเขียนต่อได้ แต่โปรดส่งออกนิยายโดยเร็ว แล้วติดต่อเรา',
    },
    deleted: {
      message: 'ไฟล์ที่เก็บนิยายของคุณถูกลบขณะที่โปรแกรมทำงานอยู่',
      detail:
        'เขียนไฟล์ขึ้นใหม่แล้วและเนื้อหายังอยู่ครบ โปรแกรมล้างไฟล์หรือซิงค์โฟลเดอร์อาจเป็นตัวที่ลบ โปรดหาสาเหตุและสำรองนิยายของคุณไว้',
    },
    unsaved: {
      message: 'ไฟล์ที่เก็บนิยายของคุณถูกลบขณะที่โปรแกรมทำงานอยู่',
      detail: 'เขียนไฟล์ขึ้นใหม่ไม่ได้ ตอนนี้นิยายอยู่ในโปรแกรมที่ทำงานอยู่เท่านั้น โปรดส่งออกนิยายทั้งหมดก่อนออกจากโปรแกรม',
    },
    kept: 'ไฟล์เดิมเก็บไว้ที่:',
    understood: 'รับทราบ',
    show: 'เปิดโฟลเดอร์',
  },
}
