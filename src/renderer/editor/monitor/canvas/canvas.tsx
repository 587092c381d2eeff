/*
 * Shows the scene on one canvas and the editing marks on a second one above it, and joins view,
 * monitor, typing and pointing around them. A change to a listed signal leads through `schedule`
 * to `draw`, which paints the picture, publishes where everything stands through
 * `monitor.setDrawn`, and then draws the overlay. Mounting creates what needs real canvases,
 * follows the size of the wrapper and offers the canvas API to the project; cleanup takes all of
 * that back.
 */
import { createEffect, createSignal, on, onCleanup, onMount, Show, untrack } from "solid-js"
import type { Size } from "../../../../runtime/draw/box"
import { SteadyCanvas } from "../../../host/steady-canvas"
import type { EditorProject } from "../../project/editor-project"
import { filmIsShown } from "../../project/picture/film-first"
import { createTyping } from "../typing/typing"
import { TypingBox } from "../typing/typing-box"
import { monitorView } from "../view/monitor-view"
import styles from "./canvas.module.css"
import { createCanvasApi } from "./canvas-api"
import { drawPicture, showGround } from "./draw-picture"
import { allowAssets, dropAssets } from "./drop"
import { Overlay } from "./overlay"
import { createPointing } from "./pointing"
import { createProgramMonitor } from "./program-monitor"
import { createSceneView } from "./scene-view"

/** The scene at the playhead, to be looked at and worked on. */
export function Canvas(props: { project: EditorProject }) {
  const { project } = props
  // Zero until the observer first reports a size, in CSS pixels.
  const [room, setRoom] = createSignal<Size>({ width: 0, height: 0 })
  // Canvas pixels for one CSS pixel: a screen ratio of 2 at a resolution of 0.5 gives 1.
  const density = () => (devicePixelRatio || 1) * monitorView("program").res
  const view = createSceneView(project.picture, project.view, room)
  const monitor = createProgramMonitor(project, view)
  const typing = createTyping(monitor)
  const pointing = createPointing(monitor, typing)
  let wrap!: HTMLDivElement
  let picture!: HTMLCanvasElement
  let chrome!: HTMLCanvasElement
  let steady: SteadyCanvas
  let overlay: Overlay
  // The id of the frame that is asked for, or 0 when none is waiting; `schedule` relies on the 0.
  let drawing = 0

  function draw(): void {
    cancelAnimationFrame(drawing)
    drawing = 0
    // A side is never below one pixel, even while the room is empty. 800 at a density of 1.5
    // becomes 1200.
    const [width, height] = [room().width, room().height].map((side) => Math.max(1, Math.round(side * density())))
    const options = { camera: view.camera(), density: density(), typed: typing.typed() }
    const frame = {
      width: width!,
      height: height!,
      media: project.picture.mount()?.media,
      isPlaying: project.playhead.playing(),
    }
    // Starts from the last result, so those places stay in force if the callback below doesn't
    // run.
    let drawn = monitor.drawn()
    const isWhole = steady.draw(frame, (ctx, media) => {
      drawn = drawPicture(ctx, project, media, options)
    })
    if (isWhole) filmIsShown()
    showGround(picture, project.picture, drawn)
    // Only now: the scopes look at the canvas as soon as they hear of it.
    monitor.setDrawn(drawn)
    // Comes after `setDrawn`, because it is handed the monitor and should find the boxes of this
    // draw there.
    overlay.draw(room(), monitor, typing.writing()?.source)
  }
  /** However much changed, a frame is drawn once for each that the display shows. */
  const schedule = () => {
    // While stepping, the picture is drawn at once, and `draw` drops a frame that is still
    // waiting. Otherwise a nonzero `drawing` keeps a second frame from being asked for.
    if (project.playhead.isStepping()) untrack(draw)
    else drawing ||= requestAnimationFrame(() => untrack(draw))
  }

  // `on` follows only what is listed, so a signal that should cause a new picture by itself has to
  // stand here; reading it in `draw` is not enough.
  createEffect(
    on(
      [
        project.playhead.tick,
        project.picture.scene,
        project.selection.nodes,
        room,
        view.camera,
        density,
        () => monitorView("program").safeMargins,
        typing.typed,
        typing.writing,
        monitor.hovered,
        monitor.guides,
        monitor.band,
      ],
      schedule,
    ),
  )

  // The canvases and the wrapper exist only from here on, and `draw` needs the two objects made
  // first.
  onMount(() => {
    overlay = new Overlay(chrome)
    steady = new SteadyCanvas(picture, schedule)
    const observer = new ResizeObserver(([entry]) => {
      const { width, height } = entry!.contentRect
      // Setting the room also sets off the effect above, which may ask for a frame; the draw below
      // makes that one needless.
      setRoom({ width, height })
      // Before the page is painted, or it would show the last picture stretched.
      cancelAnimationFrame(drawing)
      untrack(draw)
    })
    // It hears, too, when the window goes to a sharper screen.
    observer.observe(wrap, { box: "device-pixel-content-box" })
    // Text drawn before its font had loaded is drawn again with it.
    document.fonts.addEventListener("loadingdone", schedule)
    const api = createCanvasApi(monitor, typing, picture, density)
    project.setCanvas(api)
    onCleanup(() => {
      observer.disconnect()
      steady.close()
      document.fonts.removeEventListener("loadingdone", schedule)
      cancelAnimationFrame(drawing)
      // Clears only its own API, so one that another canvas has set in the meantime stays.
      if (project.canvas() === api) project.setCanvas(null)
    })
  })

  return (
    <div
      ref={wrap}
      class={styles["canvas-wrap"]}
      data-place="picture"
      on:dragover={allowAssets}
      on:drop={(event) => dropAssets(monitor, event)}
      on:wheel={{ handleEvent: pointing.wheel, passive: false }}
    >
      <canvas
        ref={picture}
        class={styles.picture}
        width={0}
        tabIndex={-1}
        aria-label="Picture"
        style={{ cursor: pointing.cursor() }}
        on:pointerdown={pointing.press}
        on:pointermove={pointing.move}
        on:pointerup={pointing.release}
        on:pointerleave={pointing.leave}
        on:pointercancel={pointing.leave}
        on:dblclick={pointing.open}
        // The middle button would scroll the page.
        on:mousedown={(event) => event.button === 1 && event.preventDefault()}
      />
      <canvas ref={chrome} class={styles["canvas-chrome"]} />
      <Show when={typing.writing()?.source} keyed>
        <TypingBox monitor={monitor} typing={typing} onEnd={() => picture.focus({ preventScroll: true })} />
      </Show>
    </div>
  )
}
