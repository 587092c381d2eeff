import { createSignal, onCleanup, onMount, Show } from "solid-js"
import { Portal } from "solid-js/web"
import { topLayer } from "../top-layer"
import styles from "./tips.module.css"

const DELAY_MS = 500
/** Whoever moves on from one tip to the next sees it at once. */
const STILL_WARM_MS = 300

/** Whoever steps through a list reads on, and a tip would lie on the next rows. */
const TOLD_BY_KEY = ":focus-visible:not(input, [role=option], [role=treeitem])"

interface Tip {
  owner: HTMLElement
  text: string
  keys?: string
}

/**
 * Shows the words of `data-tip`, and the shortcut of `data-keys`, beside whatever element has them and lies under the
 * pointer or has the focus by key. Stands once in the page.
 */
export function Tips() {
  const [tip, setTip] = createSignal<Tip | null>(null)
  let waiting: ReturnType<typeof setTimeout> | undefined
  let hiddenAt = -Infinity

  function hide(): void {
    clearTimeout(waiting)
    if (tip()) hiddenAt = performance.now()
    setTip(null)
  }

  function offer(target: EventTarget | null): void {
    const owner = target instanceof Element ? target.closest<HTMLElement>("[data-tip]") : null
    if (owner === (tip()?.owner ?? null) && owner) return
    hide()
    if (!owner?.dataset.tip) return
    const isWarm = performance.now() - hiddenAt < STILL_WARM_MS
    const show = () => {
      const { tip: text, keys } = owner.dataset
      // Whoever has a menu open reads that.
      const isBusy = owner.getAttribute("aria-expanded") === "true" || document.querySelector("[role=menu]") !== null
      if (owner.isConnected && text && !isBusy) setTip({ owner, text, keys })
    }
    waiting = setTimeout(show, isWarm ? 0 : DELAY_MS)
  }

  onMount(() => {
    const listening = new AbortController()
    const options = { signal: listening.signal, capture: true, passive: true }
    addEventListener("pointerover", (event) => event.buttons === 0 && offer(event.target), options)
    addEventListener(
      "focusin",
      ({ target }) => target instanceof Element && target.matches(TOLD_BY_KEY) && offer(target),
      options,
    )
    for (const end of ["pointerdown", "keydown", "wheel", "focusout", "blur"]) addEventListener(end, hide, options)
    document.documentElement.addEventListener("pointerleave", hide, { signal: listening.signal })
    onCleanup(() => listening.abort())
  })
  onCleanup(hide)

  return (
    <Show when={tip()} keyed>
      {(shown) => (
        <Portal mount={topLayer()}>
          <Bubble {...shown} />
        </Portal>
      )}
    </Show>
  )
}

function Bubble({ owner, text, keys }: Tip) {
  let bubble!: HTMLDivElement
  onMount(() => {
    bubble.showPopover()
    const at = owner.getBoundingClientRect()
    const { width, height } = bubble.getBoundingClientRect()
    const hasRoomBelow = at.bottom + 6 + height <= innerHeight - 4
    const left = Math.min(Math.max(4, at.left + (at.width - width) / 2), innerWidth - width - 4)
    bubble.style.left = `${Math.round(left)}px`
    bubble.style.top = `${Math.round(hasRoomBelow ? at.bottom + 6 : at.top - 6 - height)}px`
  })
  return (
    <div ref={bubble} popover="manual" role="tooltip" class={styles.tip}>
      {text}
      <Show when={keys}>
        <kbd>{keys}</kbd>
      </Show>
    </div>
  )
}
