/*
 * Draws a card for each example in the shared project listing and nothing at all while there are
 * none. A click has the host make a project from the example's slug and then opens the id it
 * answers with. The slug being opened is kept in a signal, which both marks its card as busy and
 * holds off further clicks.
 */
import { createSignal, For, Show } from "solid-js"
import { bridge } from "../../../host/bridge"
import { mediaUrl } from "../../../host/media-url"
import { openProject } from "../../project/open-project"
import { attempt } from "../../ui/toast"
import { listing } from "../projects"
import styles from "./examples.module.css"

/** Finished films, each of which opens as a copy of one's own. */
export function Examples() {
  // Before the first listing has arrived this is an empty array, so the section stays hidden.
  const examples = () => listing()?.examples ?? []
  /** Its sounds are made on the spot, which takes a moment. */
  const [opening, setOpening] = createSignal<string | null>(null)

  async function open(slug: string): Promise<void> {
    // One at a time, whichever card is clicked: a second click would otherwise ask the host for
    // another copy.
    if (opening()) return
    setOpening(slug)
    await attempt(async () => {
      const { id } = await bridge.invoke("project:open-example", slug)
      await openProject(id)
    }, "Could not open the example")
    // This has to run after a failure, too, or the check at the top would turn away every later
    // click.
    setOpening(null)
  }

  return (
    <Show when={examples().length > 0}>
      <section class={styles.examples}>
        <h2>Examples</h2>
        <p>
          Finished pieces made entirely in Pelmor, with nothing to download. Each opens as your own copy to play and
          take apart.
        </p>
        <div class={styles.cards}>
          <For each={examples()}>
            {({ slug, title, blurb, aspect, seconds, poster }) => (
              <button type="button" aria-busy={opening() === slug} onClick={() => open(slug)}>
                <span class={styles.poster}>
                  <img src={mediaUrl(poster.path, poster.stamp)} alt="" draggable={false} />
                  <small>{opening() === slug ? "Opening…" : `${aspect} · ${seconds} s`}</small>
                </span>
                <b>{title}</b>
                <span>{blurb}</span>
              </button>
            )}
          </For>
        </div>
      </section>
    </Show>
  )
}
