interface AssetNameButtonProps {
  name: string
  /** Of its novel. */
  language: string | undefined
  onOpen: () => void
}

/** The name of an asset in a list. A click anywhere in its row, which is `relative`, opens the asset. */
export function AssetNameButton({ name, language, onOpen }: AssetNameButtonProps) {
  return (
    <button
      type="button"
      lang={language}
      onClick={onOpen}
      className="manuscript block max-w-full truncate text-start font-semibold outline-none after:absolute after:inset-0 focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-(--color-accent)"
    >
      {name}
    </button>
  )
}
