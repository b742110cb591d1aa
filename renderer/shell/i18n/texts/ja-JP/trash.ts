/*
 * Japanese texts for the trash, covering deleted works, chapters and volumes. Works are described
 * as staying until purged, chapters and volumes for 30 days. The recovery texts separate a full
 * restore from one that brings back the body text alone.
 */
import type { trash as source } from '../zh-CN/trash.ts'

/**
 * Several texts state consequences the user relies on: restoring one chapter of a deleted volume
 * returns just its text and ends the chance to restore that volume as a whole. With {purged} 3 and
 * {failed} 1, the partial result reads 3作品 purged and 1作品 still in the trash.
 */
export const trash = {
  'trash.keptFor': '作品は完全に削除するまで、章と巻は30日間ゴミ箱に残ります。',
  'trash.isEmpty': 'ゴミ箱は空です。',
  'trash.novels': '作品',
  'trash.chapters': '章',
  'trash.volumes': '巻',
  'trash.deleted': '削除日',
  'trash.from': '作品',
  'trash.daysLeft': '残り日数',
  'trash.chapterCount': '{count}章',
  'trash.goneNovel': '完全に削除された作品',
  'trash.deletedAt': '{novel} · 削除：{time}',
  'trash.restore': '復元',
  'trash.purge': '完全に削除',
  'trash.purgeAll': 'すべて削除',
  'trash.restored': '「{title}」を復元しました。',
  'trash.restoreFailed': '作品を復元できませんでした。しばらくしてからもう一度お試しください。',
  'trash.purgeFailed': '完全に削除できませんでした。しばらくしてからもう一度お試しください。',
  'trash.purgePartlyFailed':
    '{purged}作品を完全に削除しました。{failed}作品は削除できず、ゴミ箱に残っています。',
  'trash.recoveryLoadFailed':
    '削除した章と巻を読み込めませんでした。しばらくしてからもう一度お試しください。',
  'trash.recoveryRestoreFailed': '復元できませんでした。復元用コピーはゴミ箱に残っています。',
  'trash.recoveryFactsMissing':
    'この章の資料が、その後に削除されたものに触れています。本文だけなら復元できます。',
  'trash.recoveryBodyOnlyDone': '「{title}」の本文を復元しました。',
  'trash.recoveryChangedPayoffs':
    '「{title}」を復元しました。この章で回収した約束はその後変更されたため、そのままにしてあります。確認してください。',
  'trash.textAlone': '本文だけ復元',
  'trash.destination': '元の位置に復元する作品',
  'trash.destinationTextAlone': '本文だけを最後の章として復元する作品',
  'trash.noDestination': 'この章を入れられる作品がありません。先に作品を復元するか作成してください。',
  'trash.novelFirst': '先に作品『{title}』を復元すると、この章を資料ごと復元できます。',
  'trash.volumeFirst': '巻「{volume}」と一緒に削除された章',
  'trash.volumeFirstNote': '章だけを復元すると本文しか戻らず、その後は巻をまとめて復元できなくなります。',
  'trash.volumeFactsMissing':
    'この巻の資料が、その後に削除されたものに触れています。各章の本文は1章ずつ復元できます。',
  'trash.restoreVolume': '巻をまとめて復元',
  'trash.volumeInParts': '一部の章が個別に復元または削除されています。残りは1章ずつ復元してください。',
  'trash.purgeChapterConfirm': '「{title}」を完全に削除しますか？',
  'trash.purgeChapterNote': '後から復元することはできません。',
  'trash.purgeChapterOfVolume': '後から復元することはできず、巻「{volume}」もまとめて復元できなくなります。',
} satisfies Record<keyof typeof source, string>
