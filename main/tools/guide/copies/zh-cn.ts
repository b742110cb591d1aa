/*
 * The guide in Simplified Chinese, again as plain data; its page keeps the id daily-goal, since
 * guidePages uses ids as paths and they are not translated.
 */
import type { GuideCopy } from '../copy.ts'

export const zhCN: GuideCopy = {
  sidebarTitle: '使用指南',
  stepLabel: '操作步骤',
  tipsLabel: '小贴士',
  exampleLabel: '示例',
  categories: [
    {
      title: '每天写一点',
      sections: [
        {
          id: 'daily-goal',
          title: '每日字数目标',
          intro: '每天的目标是 2000 字，目前还不能修改。在任何一部小说、任何一章里写的字都算在内。',
          steps: ['在侧栏打开**首页**。', '**今天的目标**显示今天写了多少字，大约几点能写完。'],
          tips: '删掉的字会从当天的字数里扣除。目标下方可以看到这个月每天写了多少。',
        },
      ],
    },
  ],
}
