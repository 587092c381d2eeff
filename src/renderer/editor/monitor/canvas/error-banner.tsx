import { createEffect, createSignal, on, Show } from "solid-js"
import { isOffered } from "../../layout/panels"
import { showPanel } from "../../layout/shell"
import { Button, IconButton } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import { Said } from "../../ui/notices/said"
import styles from "./error-banner.module.css"

/** Why the picture isn't that of the newest source. It covers as little of it as it can. */
export function ErrorBanner(props: {
  title: string
  error: string
  isStillShowing: boolean
  /** Has an agent look into it. */
  onAsk: () => void
}) {
  const [isOpen, setIsOpen] = createSignal(true)
  createEffect(
    on(
      () => props.error,
      () => setIsOpen(true),
    ),
  )
  return (
    <div class={styles.banner} role="alert">
      <header>
        <Icon name="error" />
        <p>
          <strong>{props.title}</strong>{" "}
          <Show when={props.isStillShowing}>The last working version is still showing.</Show>
        </p>
        <div>
          <Show when={isOffered("left", "files")}>
            <Button onClick={() => showPanel("left", "files")}>Show Files</Button>
          </Show>
          <Button onClick={props.onAsk}>Ask the Agent</Button>
        </div>
        <IconButton
          icon={isOpen() ? "close" : "chevronDown"}
          iconSize={14}
          label={isOpen() ? "Collapse" : "Expand"}
          onClick={() => setIsOpen(!isOpen())}
        />
      </header>
      <Show when={isOpen() && props.error} keyed>
        {(error) => <Detail error={error} />}
      </Show>
    </div>
  )
}

/** The sentence, and the code that it is about: each line whole, so that the caret stays under its place. */
function Detail({ error }: { error: string }) {
  const [, said = error, before, caret, after] = /^(.*?)\n\n(.*?\n *\| *)(\^+)(.*)$/s.exec(error) ?? []
  // Only sideways: the sentence above stays in view.
  const show = (place: HTMLElement) =>
    requestAnimationFrame(() => {
      const code = place.parentElement!
      code.scrollLeft = place.offsetLeft - code.offsetLeft - code.clientWidth / 2
    })
  return (
    <div class={styles.detail}>
      <p>
        <Said text={said} />
      </p>
      <Show when={caret}>
        <pre>
          {before}
          <em ref={show}>{caret}</em>
          {after}
        </pre>
      </Show>
    </div>
  )
}
