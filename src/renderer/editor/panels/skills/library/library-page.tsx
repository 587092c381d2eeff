/*
 * Draws the page of one library skill: preview, facts, main button, description and tags. Whether
 * the entry is installed decides if Remove, the project checkbox and the link to the Skills list
 * are there at all. Removing and switching go through the library object, while revealing is left
 * to the caller.
 */
import { For, Show } from "solid-js"
import { counted } from "../../../../../shared/numbers"
import { Button } from "../../../ui/buttons/button"
import { Checkbox } from "../../../ui/fields/checkbox"
import { blurb, size } from "../texts"
import type { LibraryEntry } from "./cards"
import type { Library } from "./library"
import { MainButton } from "./library-card"
import styles from "./library-page.module.css"

/** All that the library tells of one skill. */
export function LibraryPage(props: { entry: LibraryEntry; library: Library; reveal: (name: string) => void }) {
  // Taken out of props once, so the caller must keep the same library for as long as the page
  // lives; the entry is read through props each time and may change.
  const { library } = props
  const name = () => props.entry.name
  const facts = () => {
    const { author, version, size: bytes, category } = props.entry
    // The category is spread in as a list of none or one, so an entry without it ends at the size
    // and leaves no separator dangling.
    return [author, version, size(bytes), ...(category ? [category] : [])].join(" · ")
  }
  return (
    <div class={styles.page}>
      <Preview {...props.entry.preview} />
      <h4>{props.entry.title}</h4>
      <small>{facts()}</small>
      <div class={styles.buttons}>
        <MainButton entry={props.entry} library={library} />
        <Show when={props.entry.installed}>
          <Button onClick={() => library.remove(name())}>Remove</Button>
        </Show>
      </div>
      <Show when={props.entry.installed}>
        <Checkbox checked={library.isUsed(name())} onChange={(isOn) => library.use(name(), isOn)}>
          Use in This Project
        </Checkbox>
      </Show>
      <p>{blurb(props.entry.description)}</p>
      <Show when={props.entry.examples?.length}>
        {(count) => (
          <p>{counted(count(), "example project")}, which the agent reads to see how a video in this style is built.</p>
        )}
      </Show>
      <Show when={props.entry.tags.length > 0}>
        <ul>
          <For each={props.entry.tags}>{(tag) => <li>{tag}</li>}</For>
        </ul>
      </Show>
      <Show when={props.entry.installed}>
        <Button kind="link" onClick={() => props.reveal(name())}>
          Show in Skills
        </Button>
      </Show>
    </div>
  )
}

/**
 * A video wins, and the poster is then its still picture before it plays. Without a video the
 * poster shows alone, and with neither nothing is drawn.
 */
function Preview(props: { video?: string; poster?: string }) {
  return (
    <Show when={props.video} fallback={<Show when={props.poster}>{(poster) => <img src={poster()} alt="" />}</Show>}>
      {(video) => (
        // biome-ignore lint/a11y/useMediaCaption: it shows a style, and says nothing.
        <video src={video()} poster={props.poster} controls preload="metadata" />
      )}
    </Show>
  )
}
