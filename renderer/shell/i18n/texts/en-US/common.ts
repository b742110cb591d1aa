/*
 * English texts shared across the app: the crash page, common buttons, general errors and page
 * navigation.
 */
import type { common as source } from '../zh-CN/common.ts'

/**
 * The `common.error` texts are worded by kind of failure and name no feature, so they must fit
 * wherever such an error appears. conflict asks for a refresh first, since the item changed
 * meanwhile. The two `assets.batch` keys keep their own prefix although they sit with the paging
 * texts.
 */
export const common = {
  'app.crash.title': 'Something went wrong on this page',
  'app.crash.body': 'Everything that was saved is safe. Reload the page to go on writing.',
  'app.crash.reload': 'Reload',
  'common.loading': 'Loading',
  'common.close': 'Close',
  'common.cancel': 'Cancel',
  'common.retry': 'Try again',
  'common.error.auth': 'Please sign in again.',
  'common.error.network': 'The server cannot be reached. Check your connection and try again.',
  'common.error.rateLimited': 'Too many requests. Please wait a moment.',
  'common.error.notFound': 'This item cannot be found. It may have been deleted.',
  'common.error.conflict': 'This has changed in the meantime. Refresh and try again.',
  'common.error.validation': 'Something you entered is not valid. Please check it.',
  'common.error.provider': 'The model provider did not answer. Check the model settings and try again.',
  'common.error.server': 'Something went wrong. Please try again later.',
  'common.pagination': 'Pages',
  'common.pageNumber': 'Page {page}',
  'assets.batch.previousPage': 'Previous page',
  'assets.batch.nextPage': 'Next page',
} satisfies Record<keyof typeof source, string>
