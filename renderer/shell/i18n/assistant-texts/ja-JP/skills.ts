/**
 * Japanese wording for skills, both in the general settings and for a single work: where a skill
 * comes from, why a change is refused, and how writing styles are switched. The object's type is
 * inferred from its own entries. `budgetFull` and `budgetBlocked` report the same kind of limit
 * with different placeholder names, so their values can't be swapped: with a budget of 1000, 900
 * used and 200 needed, the total of 1100 is too much. When a style is already followed,
 * `styleReplace` swaps it and `styleAdd` keeps both. `quoted` brackets one name, while
 * `styleFollowed` inserts {names} without adding brackets.
 */
export const skills = {
  'settings.skills.sourceBuiltIn': '内蔵スキル',
  'settings.skills.sourceMarketplace': 'マーケットのスキル',
  'settings.skills.sourceUser': '自分のスキル',
  'settings.skills.references.title': '参考資料',
  'settings.skills.references.viewHint': '必要なときだけアシスタントが読みます。',
  'settings.skills.references.untitled': '名称なし',
  'settings.skills.refused.nameReserved': '「{name}」はプログラムのコマンドです。別の名前にしてください。',
  'settings.skills.refused.nameAlwaysOn':
    '常に有効な内蔵スキルがこの名前を使っているため、同名のスキルは有効にできません。',
  'settings.skills.refused.noTrigger':
    'アシスタントに使いどきを任せるか、スラッシュコマンドで始められるようにしてください。',
  'settings.skills.refused.budgetFull':
    '有効なスキルが多すぎます。説明は合計 {budgetChars} 文字までで、{usedChars} 文字が使用済み、このスキルには {candidateChars} 文字必要です。ほかのスキルを無効にするか、説明を短くしてください。',
  'settings.skills.refused.catalogueFull':
    'スキルがいっぱいです（{count}/{cap}）。先に一つ削除してください。',
  'settings.skills.refused.notOwn': '適用先を変えられるのは自分のスキルだけです。',
  'settings.skills.refused.marketplaceText': 'マーケットのスキルの内容は変更できません。',
  'settings.skills.refused.builtInText': '内蔵スキルの内容は変更できません。',
  'settings.skills.refused.protected': 'このスキルは常に有効で、変更できません。',
  'settings.skills.refused.textChanged': 'このスキルは別の場所で変更されました。',
  'novel.settings.skills.description':
    'この作品でアシスタントが守ること。文体を選ぶと、そのとおりに書きます。',
  'novel.settings.skills.loadFailed':
    'スキルを読み込めませんでした。しばらくしてからもう一度お試しください。',
  'novel.settings.skills.loading': 'スキルを読み込んでいます…',
  'novel.settings.skills.groupProject': 'この作品で使うもの',
  'novel.settings.skills.groupAvailable': 'ほかに使えるもの',
  'novel.settings.skills.groupGlobal': 'すべての作品で有効',
  'novel.settings.skills.groupCommand': 'スラッシュで始めるもの',
  'novel.settings.skills.styleTag': '文体',
  'novel.settings.skills.toggleAria': '「{name}」をこの作品で使う',
  'novel.settings.skills.globallyEnabled':
    'すべての作品で有効です。無効にするにはスキルのページを開いてください。',
  'novel.settings.skills.builtinDisciplineHint': 'アシスタントが常に守ります。無効にはできません。',
  'novel.settings.skills.unresolved': 'このパソコンにありません',
  'novel.settings.skills.unresolvedHint':
    'この作品は、このパソコンにないスキルを使っています。スイッチを切ると外れます。',
  'novel.settings.skills.truncated': 'アシスタントに伝わりません',
  'novel.settings.skills.truncatedHint':
    '有効なスキルが多すぎて、これはアシスタントに伝わりません。ほかのスキルを無効にしてください。',
  'novel.settings.skills.commandCopy': 'コマンドをコピー',
  'novel.settings.skills.bodyUnavailable': '内容はこのパソコンにありません。',
  'novel.settings.skills.bodyLoading': '読み込んでいます…',
  'novel.settings.skills.bodyError':
    'スキルの内容を読み込めませんでした。しばらくしてからもう一度お試しください。',
  'novel.settings.skills.notBindable': 'この作品ではこのスキルを使えません。',
  'novel.settings.skills.budgetBlocked':
    '空きがありません。スキルの説明は合計 {budget} 文字までで、{used} 文字が使用済み、このスキルには {need} 文字必要です。ほかのスキルを無効にしてください。',
  'novel.settings.skills.bindFailed':
    'このスキルを使うようにできませんでした。しばらくしてからもう一度お試しください。',
  'novel.settings.skills.unbindFailed':
    'このスキルを外せませんでした。しばらくしてからもう一度お試しください。',
  'novel.settings.skills.derive': 'これを元に自分の文体を作る',
  'novel.settings.skills.derivePrompt': '「{name}」（{slug}）を元に、この作品の文体を書いてください。',
  'novel.settings.skills.styleQuestion': '「{name}」に替えますか？',
  'novel.settings.skills.styleFollowed': '今の文体：{names}',
  'novel.settings.skills.quoted': '「{name}」',
  'novel.settings.skills.styleReplace': 'これに替える',
  'novel.settings.skills.styleAdd': '両方使う',
}
