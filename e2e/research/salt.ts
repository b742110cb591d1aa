import { chaptersOf } from './told.ts'
import type { MadeReport } from './whole-reports.ts'

const QUOTED = { 2: '盐船靠岸的时候，没有一个人看他。', 640: '“账还没算完。”沈砚说，把灯吹灭了。' }

/** A long serial, as it is read on the web. */
export const SALT: MadeReport = {
  title: '盐路：一笔账怎么算了一千章 · 2026-12-28 09:12:00.000 UTC',
  bookTitle: '盐路',
  bookAuthor: '南渡',
  language: 'zh-CN',
  chapters: chaptersOf({
    count: 1000,
    titleOf: (number) => `第${number}章 ${['潮信', '盐引', '夜渡', '旧账'][number % 4]}`,
    people: ['沈砚', '阿苇', '老秦', '陆三娘', '顾怀远', '小满', '哑巴船工', '周主簿', '谢云舟', '崔婆'],
    quoted: QUOTED,
    lines: [
      (who, other, number) => `${who}把缆绳又数了一遍，一共${number}根。${other}没有问他在等谁。`,
      (who, other) => `“潮水不等人。”${who}说。${other}看着水面，没有接话。`,
      (who) => `天黑以后起了雾，${who}听见对岸盐场的钟响了三声。`,
      (who, other) => `那张盐引一直压在账本底下，${who}知道，${other}也知道，谁都没有动它。`,
      (who, other) => `“是他的字？”“还能是谁的！”${who}合上账本，${other}推开了门。`,
      (who) => `要是那天晚上船没有来，${who}会怎么说呢？`,
    ],
  }),
  analysis: {
    metadata: { language: 'zh-CN', genre: '古代言情', tags: ['经商', '慢热'] },
    positioning: `**写给相信欠账总要还的人：一张盐引，让读者追了一千章。**

第一页许诺的不是复仇，是算账。每一章都还一笔，又欠下一笔新的。[^1]

[^1]: 第 2 章欠下的第一笔，到第 988 章才还清。`,
    opening: `**第一章只问一句话：这张盐引是谁的？**

盐引放在桌上，满屋子的人都不看它。读者偏要看。

> 盐船靠岸的时候，没有一个人看他。
>
> — 第 2 章

没人看的人，读者替他们看。

> [!TIP]
> 让所有人都避开一样东西，不解释，第三章再有人伸手去拿。`,
    readerPayoff: `**读者等的是对账，每五十章对一次。**

对账的时候，赢的人往往先吃亏。第 50 章沈砚赔了半船盐，却换来一个不再骗他的人。`,
    worldbuilding: `**规矩都借着违规的人讲出来。**

谁动了盐引，谁就得去盐场守夜。老秦守了三年，读者才明白守夜是什么意思。`,
    characters: `**没人要的人，最后谁也离不开。**

阿苇出场时是搭头：买盐送一个会记账的丫头。到第 400 章，三家盐商抢着请她坐上席。`,
    plot: `**每一笔账都逼出下一笔。**

还清一个人，就得罪另一个人。章末总停在“还差多少”上。

\`\`\`mermaid
flowchart LR
  a["盐引"] --> b["对账"]
  b --> c["守夜"]
  b --> d["翻脸"]
\`\`\`

> [!WARNING]
> 欠账要越来越贵。连着两笔一样大，读者就开始跳着看。`,
    prose: `**越要紧的话，说得越少。**

> “账还没算完。”沈砚说，把灯吹灭了。
>
> — 第 640 章

灯灭了，话才算说完。`,
    recipe: `**给两个人一笔算不清的账，再让他们天天见面。**

> [!TIP]
> 先定下谁欠谁，再定下为什么不能直接还。

> [!TIP]
> 每还一笔，都让旁边的人看见。`,
    cast: ['沈砚', '阿苇', '老秦', '陆三娘', '顾怀远', '小满', '周主簿', '谢云舟', '崔婆'].map((name) => ({
      name,
    })),
    terms: [
      { term: '盐引', gloss: '官府发的凭据，没有它不能贩盐。' },
      { term: '守夜', gloss: '犯了规矩的人去盐场看一夜的火。' },
      { term: '盐场', gloss: '海边晒盐的地方，对岸能听见它的钟。' },
    ],
    promises: [
      { label: '第一张盐引', setup: 2, payoff: 988 },
      { label: '老秦的三年', setup: 40, payoff: 412 },
      { label: '对岸的钟', setup: 130, payoff: 640 },
    ],
    rhythm: [
      { chapter: 50, beat: 'payoff', label: '第一次对账' },
      { chapter: 230, beat: 'twist', label: '阿苇认出字迹' },
      { chapter: 412, beat: 'payoff', label: '老秦回来' },
      { chapter: 640, beat: 'rise', label: '灯灭' },
      { chapter: 988, beat: 'payoff', label: '还清' },
    ],
  },
}
