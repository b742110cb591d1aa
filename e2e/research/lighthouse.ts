/*
 * Makes up a small Japanese report of 12 chapters, the sparse counterpart to a full one: the
 * author is an empty string, and there are no promises, rhythm or footnotes.
 */
import { chaptersOf } from './told.ts'
import type { MadeReport } from './whole-reports.ts'

/**
 * The opening section quotes this sentence word for word as chapter 4, so both must change
 * together.
 */
const QUOTED = { 4: '船が着いても、誰ひとり彼のほうを見なかった。' }

/** Short, and without a headline of its own: its introduction is all that its first section says. */
export const LIGHTHOUSE: MadeReport = {
  title: '灯台の冬：言わない手紙 · 2026-12-20 08:00:00.000 UTC',
  bookTitle: '灯台の冬',
  bookAuthor: '',
  language: 'ja-JP',
  chapters: chaptersOf({
    count: 12,
    // Gives “第4章” for 4, the same form in which the opening names its source.
    titleOf: (number) => `第${number}章`,
    people: ['千代', '灯台守', '幸吉', 'おふみ'],
    quoted: QUOTED,
    lines: [
      (who, other) => `${who}は縄をもう一度数えた。${other}は誰を待っているのか聞かなかった。`,
      (who, other) => `「潮は待ってくれない」と${who}が言った。${other}は海を見ていた。`,
      (who) => `日が暮れると霧が出て、${who}には向こう岸の鐘が聞こえた。`,
      (who, other) => `手紙は缶の中にあった。${who}は知っていたし、${other}も知っていた。`,
    ],
  }),
  analysis: {
    metadata: { language: 'ja-JP', genre: '文芸', tags: ['手紙'] },
    positioning: `もう遅いと思っている読者のための本だ。最初のページが約束するのは、再会ではなく後片づけである。

それでも人は読みつづける。`,
    opening: `**最初の問いは、缶の中身だ。**

> 船が着いても、誰ひとり彼のほうを見なかった。
>
> — 第4章

見ないことで、読者に見せる。`,
    plot: `**近づくたびに、言えることが減っていく。**

鐘が鳴ると、誰かが話をやめる。

> [!TIP]
> 二人が話しはじめたら、どちらかに用事を言いつける。`,
    recipe: `**部屋をひとつ与えて、口実を取りあげる。**

> [!TIP]
> 片方が持っていて、もう片方がなくした物を決める。`,
    cast: [{ name: '千代' }, { name: '灯台守' }, { name: '幸吉' }, { name: 'おふみ' }],
    terms: [{ term: '鐘', gloss: '霧の日に鳴る。' }],
  },
}
