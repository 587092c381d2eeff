/*
 * Draws the waveform and vectorscope of the monitor's picture. One effect offers the monitor's
 * frame to a FrameTap, which returns traces through a callback into a signal; another effect
 * redraws when the traces or the panel's size change.
 */
import { createEffect, createSignal, on, onCleanup, onMount, Show, untrack } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { createElementSize } from "../../ui/element-size"
import { sharpContext } from "../../ui/sharp-canvas"
import { drawScopes } from "./draw-scopes"
import { FrameTap } from "./frame-tap"
import styles from "./scopes-panel.module.css"
import type { ScopeTraces } from "./traces"

/** The light and the colours of the Program monitor's picture. */
export function ScopesPanel(props: { project: EditorProject }) {
  const { project } = props
  const [traces, setTraces] = createSignal<ScopeTraces>()
  let room!: HTMLDivElement
  const size = createElementSize(() => room)
  let canvas!: HTMLCanvasElement

  const tap = new FrameTap((next) => {
    // The old bitmaps are closed only after the signal has moved on, since a closed bitmap can't
    // be drawn.
    const last = traces()
    setTraces(next)
    last?.waveform.close()
    last?.vectorscope.close()
  })
  // Closing the tap also calls back with undefined, which releases the last pair of traces.
  onCleanup(() => tap.close())
  /** Runs with every picture that the monitor draws. */
  createEffect(() => {
    const monitor = project.canvas()
    const drawn = monitor?.bounds(project.picture.scene()?.source ?? "")
    const canvas = monitor?.frame()
    const frame = drawn && { x: drawn.x, y: drawn.y, width: drawn.w, height: drawn.h }
    // Untracked, so that neither the playing state nor the traces read in the callback make this
    // effect run again.
    untrack(() => tap.offer(canvas && frame && { canvas, frame, isPlaying: project.playhead.playing() }))
  })

  createEffect(
    on([size, traces], ([{ width, height }, shown]) => {
      if (width > 0 && height > 0) drawScopes(sharpContext(canvas, width, height), width, height, shown)
    }),
  )
  // A picture that stands still is counted, too.
  onMount(project.playhead.bump)

  return (
    <div ref={room} class={styles.scopes}>
      <canvas ref={canvas} role="img" aria-label="Waveform and vectorscope of the Program monitor" />
      <Show when={!project.picture.scene()}>
        <p>(no scene)</p>
      </Show>
    </div>
  )
}
