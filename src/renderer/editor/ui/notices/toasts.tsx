/*
 * Draws the current toast, which lives in the shared state of the toast module, into the top
 * layer. The keyed condition builds the element anew for each new toast object, and so runs its
 * ref again. A click outside the buttons copies the text, while a toast with a way on also gets a
 * button for it and a cross.
 */
import { Show } from "solid-js"
import { Portal } from "solid-js/web"
import { Button, IconButton } from "../buttons/button"
import { Icon } from "../icon"
import { attempt, closeToast, notify, toast } from "../toast"
import { raise, topLayer } from "../top-layer"
import { Said } from "./said"
import styles from "./toasts.module.css"

async function copy(text: string): Promise<void> {
  if (await attempt(() => navigator.clipboard.writeText(text))) notify("Copied")
}

/** What the editor has to say for a moment. Stands once in the page. */
export function Toasts() {
  // Only an explicit false hides the toast: one without a way, or whose way has no such check,
  // gives undefined here and is shown.
  const shown = () => (toast()?.way?.isHere?.() === false ? null : toast())
  return (
    <Show when={shown()} keyed>
      {({ text, kind, way }) => (
        <Portal mount={topLayer()}>
          <p
            ref={raise}
            popover="manual"
            class={styles.toast}
            role={kind === "error" ? "alert" : "status"}
            data-tip={way ? text : "Click to copy"}
            on:click={({ target }) => (target as Element).closest("button") || void copy(text)}
          >
            <Icon name={kind} />
            <span>
              <Said text={text} />
            </span>
            <Show when={way}>
              {(way) => (
                <span class={styles.ways}>
                  <Button
                    onClick={() => {
                      // Closing comes first, so that a toast raised by the action isn't the one
                      // that gets closed.
                      closeToast()
                      way().go()
                    }}
                  >
                    {way().label}
                  </Button>
                  <IconButton icon="close" label="Close" onClick={closeToast} />
                </span>
              )}
            </Show>
          </p>
        </Portal>
      )}
    </Show>
  )
}
