/*
 * Words, in Japanese, the reset that erases the program's data on this computer, from the warning
 * and the typed confirmation to the notice shown afterwards. Cloud data is left alone, so the
 * texts keep apart what can be fetched again by signing in and what was never synced and is lost
 * for good.
 */
import type { device as source } from '../zh-CN/device.ts'

/**
 * The phrase to type is put into its label through {phrase}, so the two cannot drift apart in
 * translation. The facts take four separate numbers; if they cannot be read, another text still
 * says that all novels will be erased. The blocked texts state that nothing was erased or changed,
 * which holds only while the reset has not begun. The busy texts name running work and suit the
 * refusal, whose opening line ends in a colon and asks to stop the following tasks.
 */
export const device = {
  'settings.tab.local': 'このコンピューター',
  'settings.dataReset.title': 'このデバイスのアプリをリセット',
  'settings.dataReset.description':
    'このコンピューターにあるすべてのアカウントの作品と設定を消去します。クラウドのデータには影響しません。',
  'settings.dataReset.uninstallNote': 'アプリをアンインストールしても消去されません。',
  'settings.dataReset.keywords': '消去 削除 初期化 データ アンインストール リセット 譲渡',
  'settings.dataReset.action': 'リセット…',
  'settings.dataReset.confirmTitle': 'このデバイスのアプリをリセットしますか？',
  'settings.dataReset.confirmIntro': 'このコンピューターのデータをすべて消去し、アプリを再起動します。',
  'settings.dataReset.confirmAction': 'リセット',
  'settings.dataReset.confirmPhrase': 'このコンピューターを消去',
  'settings.dataReset.phraseLabel': '確認のため「{phrase}」と入力してください',
  'settings.dataReset.bullet.everything': 'すべてのアカウントの作品、画像、設定が消去されます。',
  'settings.dataReset.bullet.cloud': '同期済みの作品はクラウドに残ります。サインインすると戻せます。',
  'settings.dataReset.bullet.neverSynced': '一度も同期していないものは、元に戻せません。',
  'settings.dataReset.facts':
    'このコンピューターの作品：{projects}、アカウント：{accounts}。未同期の変更：{pending}。このコンピューターにしかない画像：{media}。',
  'settings.dataReset.factsUnavailable':
    'このコンピューターの作品数を確認できませんでした。消去されるのはすべての作品です。',
  'settings.dataReset.refusedTitle': 'まだリセットできません',
  'settings.dataReset.refusedIntro': '次の作業を止めてから、もう一度お試しください：',
  'settings.dataReset.failedTitle': 'リセットは始まりませんでした',
  'settings.dataReset.blocked.unknown':
    '問題が発生しました。何も消去していません。しばらくしてからもう一度お試しください。',
  'settings.dataReset.blocked.ending': 'アプリが終了またはアップデートの途中です。何も消去していません。',
  'settings.dataReset.blocked.folder':
    'データフォルダーがリンクまたは独立したディスクのため、アプリでは消去できません。何も変更していません。',
  'settings.dataReset.blocked.unsaved':
    '保存できない文章のあるウィンドウがあるため、何も消去していません。保存してから、もう一度お試しください。',
  'settings.dataReset.terminalTitle': 'リセットしています',
  'settings.dataReset.terminalBody': 'すべての作業を止めています。まもなくアプリが再起動します。',
  'settings.dataReset.notice.title': 'このデバイスのアプリをリセット',
  'settings.dataReset.notice.completed':
    'このコンピューターのデータを消去しました。サインインすると、クラウドにある作品を戻せます。',
  'settings.dataReset.notice.revokeUnconfirmed':
    'クラウドへのサインインがまだ有効な可能性があります。このコンピューターを人に渡す場合は、別のコンピューターでアカウントを確認してください。',
  'settings.dataReset.notice.trashPending': '古いファイルを削除しています。しばらくかかることがあります。',
  'settings.dataReset.notice.failed':
    '何も消去されておらず、作品はすべて残っています。本棚が空の場合は、サインインすると表示されます。',
  'device.busy.assistantRun': 'AIアシスタントが作業中です',
  'device.busy.waitingForAuthor': 'AIアシスタントが返事を待っています',
  'device.busy.generationStream': '別の案を書いています',
  'device.busy.consistencyReview': '章をチェックしています',
  'device.busy.voiceCapture': '音声入力中です',
  'device.busy.export': '作品を書き出しています',
} satisfies Record<keyof typeof source, string>
