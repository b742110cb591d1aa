/*
 * Gives the sign-in pages their words in English or Chinese. Both sets have the same keys: plain
 * strings, and functions where a sentence names the provider. textsFor picks one set from the
 * Accept-Language header of a request, and the routes hand that set to the page they build.
 */
import type { Provider } from '../identity/accounts.ts'

/**
 * As a Record over Provider, this does not compile until a new provider has its name here.
 */
const PROVIDERS: Record<Provider, string> = { google: 'Google', apple: 'Apple' }

/**
 * Its type is the pattern for CHINESE, and without 'as const' lang stays a string, so that 'zh-CN'
 * fits. The fault messages must keep their keys, since emailField looks them up by the name of the
 * fault.
 */
const ENGLISH = {
  lang: 'en',
  signIn: 'Sign in to Larkspindle',
  link: (provider: Provider) => `Link ${PROVIDERS[provider]} to your account`,
  confirmDeletion: 'Confirm that it’s you',
  aboutAccounts: (provider: Provider) =>
    `This copy runs from source. Its accounts live on this computer, and nothing is sent to ${PROVIDERS[provider]}.`,
  aboutLink: (provider: Provider) => `Afterwards you can sign in with ${PROVIDERS[provider]}, too.`,
  aboutDeletion: 'Choose the account that you want to delete. Larkspindle asks you once more before it does.',
  accounts: 'Accounts',
  notLinked: (provider: Provider) => `Not linked with ${PROVIDERS[provider]} yet`,
  newAccount: 'New account',
  name: 'Name',
  email: 'Email',
  emailOptional: 'Email (optional)',
  create: 'Create and sign in',
  linkAction: 'Link',
  cancel: 'Cancel',
  nameMissing: 'Enter a name.',
  emailInvalid: 'Enter an email address such as lin@example.com.',
  emailTaken: 'An account with this email already exists. Choose it above, or use another email.',
  accountsLost:
    'The list of accounts on this computer was damaged. If yours is missing, create it again with the same name and email as before, and your novels will be there.',
  returning: 'Back to Larkspindle',
  returningNote: 'You can close this page.',
  open: 'Open Larkspindle',
  over: 'Nothing more to do here',
  overNote: 'Go on in Larkspindle. If you aren’t signed in yet, start again there.',
}

const CHINESE: typeof ENGLISH = {
  lang: 'zh-CN',
  signIn: '登录 Larkspindle',
  link: (provider) => `给账号关联 ${PROVIDERS[provider]}`,
  confirmDeletion: '确认是你本人',
  aboutAccounts: (provider) =>
    `这一份程序从源代码运行，账号只保存在这台电脑上，不会向 ${PROVIDERS[provider]} 发送任何内容。`,
  aboutLink: (provider) => `关联以后，也可以用 ${PROVIDERS[provider]} 登录。`,
  aboutDeletion: '请选择要删除的账号。删除之前，Larkspindle 会再问一次。',
  accounts: '账号',
  notLinked: (provider) => `还没有关联 ${PROVIDERS[provider]}`,
  newAccount: '创建账号',
  name: '名字',
  email: '邮箱',
  emailOptional: '邮箱（选填）',
  create: '创建并登录',
  linkAction: '关联',
  cancel: '取消',
  nameMissing: '请填写名字。',
  emailInvalid: '请填写邮箱地址，比如 lin@example.com。',
  emailTaken: '已经有账号用了这个邮箱。请在上面选择它，或者换一个邮箱。',
  accountsLost: '这台电脑上的账号列表损坏了。如果找不到你的账号，请用原来的邮箱重新创建，你的作品都会回来。',
  returning: '回到 Larkspindle',
  returningNote: '可以关闭这个页面了。',
  open: '打开 Larkspindle',
  over: '这一步已经结束',
  overNote: '请回到 Larkspindle。如果还没有登录，请从那里重新开始。',
}

export type Texts = typeof ENGLISH

/** The first of the browser's languages that we speak. */
export function textsFor(acceptLanguage = ''): Texts {
  // The order in the header decides, and only the first two letters of an entry count: 'fr-FR,
  // zh-TW;q=0.9, en;q=0.8' becomes fr, zh, en, the filter drops fr, and first is zh.
  const [first] = acceptLanguage
    .split(',')
    .map((entry) => entry.trim().slice(0, 2).toLowerCase())
    .filter((language) => language === 'zh' || language === 'en')
  // With neither language in the header, or no header at all, first is undefined and English is
  // what remains.
  return first === 'zh' ? CHINESE : ENGLISH
}
