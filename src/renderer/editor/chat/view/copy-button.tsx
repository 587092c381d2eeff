import { createSignal, onCleanup } from "solid-js"
import { IconButton } from "../../ui/buttons/button"

const SAID_MS = 1500

/** Copies a text, and says for a moment that it has. */
export function CopyButton(props: {
  /** What it copies, for who can't see it. */
  label: string
  text: string
  tip?: string
  class?: string
}) {
  const [isCopied, setCopied] = createSignal(false)
  let saying: ReturnType<typeof setTimeout> | undefined
  onCleanup(() => clearTimeout(saying))

  async function copy(): Promise<void> {
    try {
      await navigator.clipboard.writeText(props.text)
    } catch {
      return
    }
    setCopied(true)
    clearTimeout(saying)
    saying = setTimeout(() => setCopied(false), SAID_MS)
  }

  return (
    <IconButton
      class={props.class}
      icon={isCopied() ? "check" : "copy"}
      iconSize={14}
      label={isCopied() ? "Copied" : props.label}
      tip={isCopied() ? "Copied" : (props.tip ?? "Copy")}
      onClick={copy}
    />
  )
}
