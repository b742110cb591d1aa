import { useTranslation } from '../../../shell/index.ts'

/** What a tool without a view of its own was asked to do, for the author to decide on. */
export function ReviewInput({ input }: { input: object }) {
  const { t } = useTranslation()
  return (
    <dl className="grid grid-cols-[minmax(4rem,auto)_1fr] gap-x-4 gap-y-1">
      {shownMembers(input).map(([name, value]) => (
        <div key={name} className="contents">
          <dt className="text-(--color-text-secondary)">{readable(name)}</dt>
          <dd className="min-w-0 wrap-anywhere whitespace-pre-wrap">
            {!isObject(value) ? (
              String(value)
            ) : Array.isArray(value) && !value.some(isObject) ? (
              value.join(t('ai.assistant.ask.separator'))
            ) : (
              <ReviewInput input={value} />
            )}
          </dd>
        </div>
      ))}
    </dl>
  )
}

/** By these the program finds what is meant; they say nothing to an author. */
const HANDLE =
  /^(?:ids?|revision|cursor|path|ref|filter|origin|offset|limit)$|(?:Ids?|Revision|Cursor|Path|Ref)$/

export const shownMembers = (input: object): [string, unknown][] =>
  Object.entries(input).filter(
    ([name, value]) => !HANDLE.test(name) && value !== null && value !== undefined && value !== '',
  )

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Members of a list are counted from one. */
const readable = (name: string): string =>
  /^\d+$/.test(name)
    ? `${Number(name) + 1}.`
    : name
        .replaceAll(/([\da-z])([A-Z])/g, '$1 $2')
        .replaceAll(/[_-]+/g, ' ')
        .toLowerCase()
