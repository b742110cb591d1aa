/*
 * The English text of the guide, as plain data of the shape GuideCopy: one category with one page,
 * daily-goal. Its steps carry no numbers, because guidePages in copy.ts counts them and sets the
 * headings from the labels given here.
 */
import type { GuideCopy } from '../copy.ts'

export const en: GuideCopy = {
  sidebarTitle: 'User guide',
  stepLabel: 'Steps',
  tipsLabel: 'Tips',
  exampleLabel: 'Example',
  categories: [
    {
      title: 'Writing every day',
      sections: [
        {
          id: 'daily-goal',
          title: 'Your daily word goal',
          intro:
            'Every day has a goal of 2,000 words. It can’t be changed yet. What you write in any chapter of any novel counts toward it.',
          steps: [
            'Open **Home** in the sidebar.',
            '**Today’s goal** shows how many words you have written today and when you are likely to be done.',
          ],
          tips: 'Words that you cut count against the day. Below the goal you see how much you wrote on each day of the month.',
        },
      ],
    },
  ],
}
