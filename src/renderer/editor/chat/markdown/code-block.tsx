import { createResource, createSignal, For, Show } from "solid-js"
import { CopyButton } from "../view/copy-button"
import type { Block } from "./blocks"
import styles from "./code.module.css"

/** Longer code shows its beginning first. */
const LINE_CAP = 14

/** Code in a reply. While it is still being written it has no colours, and all of it shows. */
export function CodeBlock(props: { code: Extract<Block, { tag: "code" }> }) {
  const { lang, v, open } = props.code
  const lines = v.split("\n").length
  const [isWhole, setWhole] = createSignal(open || lines <= LINE_CAP)
  const [coloured] = createResource(!open, async () => (await import("./highlight")).highlighted(v, lang))
  return (
    <div class={styles.block} data-clipped={isWhole() ? undefined : ""}>
      <header>
        {lang || "text"}
        <CopyButton label="Copy code" text={v} />
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it. */}
      <pre tabIndex={0}>
        <For each={coloured.latest ?? [{ text: v, look: undefined }]}>
          {({ text, look }) => (look ? <span class={look}>{text}</span> : text)}
        </For>
      </pre>
      <Show when={!open && lines > LINE_CAP}>
        <button type="button" aria-expanded={isWhole()} onClick={() => setWhole(!isWhole())}>
          {isWhole() ? "Show less" : `Show all ${lines} lines`}
        </button>
      </Show>
    </div>
  )
}
