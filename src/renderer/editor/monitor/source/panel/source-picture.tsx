/*
 * Shows what is open in the Source monitor: a hint when there is nothing, a waveform for sound, a
 * canvas for the rest. SourcePicture opens a player for the current item and file and hands it to
 * the source. Screen then paints with that player, at most once for each frame of the display.
 */
import { createEffect, Match, on, onCleanup, Switch, untrack } from "solid-js"
import type { Size } from "../../../../../runtime/draw/box"
import type { EditorProject } from "../../../project/editor-project"
import { createElementSize } from "../../../ui/element-size"
import { Empty } from "../../../ui/notices/empty"
import { monitorView } from "../../view/monitor-view"
import { drawSafeMargins } from "../../view/safe-margins"
import { openPlayer } from "../players/open-player"
import { sourceOf } from "../source-monitor"
import { bufferSize, pictureSize } from "./picture-size"
import styles from "./source-picture.module.css"
import { Waveform } from "./waveform"

/** What is open, as a picture or as the shape of its sound. */
export function SourcePicture(props: { project: EditorProject }) {
  const { project } = props
  const source = sourceOf(project)
  let area!: HTMLDivElement
  const room = createElementSize(() => area)

  // Only the item and the file are tracked. The time read inside doesn't open a new player with
  // every tick.
  createEffect(
    on([source.item, source.file], () => {
      const player = openPlayer(project, source)
      if (!player) return
      // The player is brought to the playhead before the source gets it, so it isn't handed over
      // at another time.
      player.stand(source.time())
      source.setPlayer(player)
      // Runs before the next player opens and when the panel goes. The source lets go of the
      // player before it closes, so nothing paints with a closed one.
      onCleanup(() => {
        untrack(source.pause)
        source.setPlayer(null)
        player.close()
      })
    }),
  )

  return (
    <div ref={area} class={styles.area}>
      <Switch fallback={<Screen project={project} room={room()} />}>
        <Match when={!source.item()}>
          <Empty title="(no clips)">Double-click a clip in the Project panel, or drop one here.</Empty>
        </Match>
        <Match when={source.item()?.kind === "audio"}>
          <Waveform project={project} />
        </Match>
      </Switch>
    </div>
  )
}

function Screen(props: { project: EditorProject; room: Size }) {
  const source = sourceOf(props.project)
  const view = () => monitorView("source")
  const shown = () => {
    const { zoom } = view()
    // A zoom other than "fit" is a percentage: 50 becomes a scale of 0.5.
    return pictureSize(props.room, source.size(), zoom === "fit" ? zoom : Number(zoom) / 100)
  }
  let canvas!: HTMLCanvasElement
  let drawing = 0

  function draw(): void {
    // Cleared first, so that a later change can ask for the next frame.
    drawing = 0
    // Shown 400 wide at a density of 2, a picture of 1920 at resolution 0.5 gets 400 pixels: 800
    // is below 1920, and half of it is drawn.
    const { width, height } = bufferSize(shown(), source.size(), devicePixelRatio || 1, view().res)
    // Setting a canvas's size clears and reallocates it, even to the same value.
    if (canvas.width !== width) canvas.width = width
    if (canvas.height !== height) canvas.height = height
    const ctx = canvas.getContext("2d")!
    ctx.reset()
    source.player()?.paint(ctx)
    // The margins are measured in buffer pixels, so no transform of the player's may remain.
    ctx.resetTransform()
    if (view().safeMargins) drawSafeMargins(ctx, 0, 0, width, height, width / Math.max(1, shown().width))
  }

  createEffect(
    on([source.tick, source.player, source.size, shown, view], () => {
      // Further changes before the frame comes join the request that stands.
      drawing ||= requestAnimationFrame(() => untrack(draw))
    }),
  )
  onCleanup(() => cancelAnimationFrame(drawing))

  return (
    <canvas
      ref={canvas}
      class={styles.picture}
      aria-label="Source picture"
      style={{ width: `${shown().width}px`, height: `${shown().height}px` }}
    />
  )
}
