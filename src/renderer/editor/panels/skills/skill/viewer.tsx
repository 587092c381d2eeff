import { createSignal, Match, onCleanup, onMount, Show, Switch } from "solid-js"
import { mediaUrl } from "../../../../host/media-url"
import { IconButton } from "../../../ui/buttons/button"
import { Dialog } from "../../../ui/dialog/dialog"
import type { MediaKind } from "./skill-files"
import styles from "./viewer.module.css"

export interface Viewed {
  /** Full paths of files of one kind. */
  paths: readonly string[]
  kind: MediaKind
  title: string
}

/** Shows pictures, a film or a sound of a skill above the page. */
export function Viewer(props: { item: Viewed; close: () => void }) {
  const [at, setAt] = createSignal(0)
  const count = () => props.item.paths.length
  const step = (by: number) => setAt((now) => (now + by + count()) % count())

  // A player in the dialog would take the arrow keys for itself.
  function press(event: KeyboardEvent): void {
    const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    if (!by || count() < 2) return
    event.preventDefault()
    event.stopPropagation()
    step(by)
  }
  onMount(() => {
    addEventListener("keydown", press, { capture: true })
    onCleanup(() => removeEventListener("keydown", press, { capture: true }))
  })

  const address = () => mediaUrl(props.item.paths[at()]!)
  return (
    <Dialog title={props.item.title} width={960} closesOnPressBeside hasCloseButton onClose={props.close}>
      <div class={styles.media}>
        <Switch>
          <Match when={props.item.kind === "image"}>
            <img src={address()} alt={props.item.title} />
          </Match>
          <Match when={props.item.kind === "video"}>
            {/* biome-ignore lint/a11y/useMediaCaption: it is somebody's own footage. */}
            <video src={address()} controls autoplay />
          </Match>
          <Match when={props.item.kind === "audio"}>
            {/* biome-ignore lint/a11y/useMediaCaption: it is somebody's own sound. */}
            <audio src={address()} controls autoplay />
          </Match>
        </Switch>
      </div>
      <Show when={count() > 1}>
        <div class={styles.steps}>
          <IconButton icon="chevronLeft" label="Previous" tip="Previous (←)" onClick={() => step(-1)} />
          {at() + 1} of {count()}
          <IconButton icon="chevronRight" label="Next" tip="Next (→)" onClick={() => step(1)} />
        </div>
      </Show>
    </Dialog>
  )
}
