/*
 * Feeds the easing editor its own last answer: each change is appended to a list whose last entry
 * becomes the value, so that is undefined until the first change.
 */
import { createSignal } from "solid-js"
import { EasingEditor } from "./easing-editor"

/** What was written stands below, each change in a line. */
export function easing() {
  const [written, setWritten] = createSignal<(string | undefined)[]>([])
  return (
    <main style={{ padding: "16px", width: "280px", display: "grid", gap: "12px", "align-content": "start" }}>
      <EasingEditor value={written().at(-1)} onChange={(value) => setWritten([...written(), value])} />
      <output style={{ "white-space": "pre" }}>{written().map(String).join("\n")}</output>
    </main>
  )
}
