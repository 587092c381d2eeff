/*
 * Holds the camera of the scene on show, which either follows the room (`fitted`) or stays where
 * people put it. Moves by hand go through `look`, which ends the fitting and asks for a delayed
 * save. A change of scene writes what is still waiting, then reads the stored view of the new one;
 * a change of room or frame fits again or shifts the camera.
 */
import { type Accessor, batch, createEffect, createMemo, createSignal, on, onCleanup } from "solid-js"
import type { Rect, Size } from "../../../../runtime/draw/box"
import type { Point } from "../../../../runtime/draw/matrix"
import { sceneFrame } from "../../elements/scene-frame"
import type { Picture } from "../../project/picture/picture"
import type { ViewState } from "../../project/view/view-state"
import { setProgramZoom } from "../view/monitor-view"
import { type Camera, cameraOf, DEFAULT_CAMERA, framing, panned, readView, viewOf, zoomed } from "./camera"

const FIT_PAD = 24
const SAVE_AFTER_MS = 400

/** How the scene on show is looked at. Every scene comes back as it was left. */
export interface SceneView {
  camera: Accessor<Camera>
  fit(): void
  /** Shows a rectangle of the stage. */
  show(rect: Rect, padding: number): void
  /** About a point of the monitor; about its middle without one. */
  zoomAt(factor: number, at?: Point): void
  panBy(x: number, y: number): void
}

export function createSceneView(picture: Picture, view: ViewState, room: Accessor<Size>): SceneView {
  const [camera, setCamera] = createSignal(DEFAULT_CAMERA)
  const [fitted, setFitted] = createSignal(true)
  const address = createMemo(() => picture.scene()?.source)
  // Compared by its numbers, so a new build whose frame has the same place and size wakes nothing
  // that depends on it.
  const frame = createMemo(
    () => {
      const scene = picture.scene()
      if (!scene) return undefined
      picture.follow(scene)
      return sceneFrame(scene)
    },
    undefined,
    { equals: isSameRect },
  )
  let saving: ReturnType<typeof setTimeout> | undefined
  let save: (() => void) | undefined

  const fitFrame = () => {
    const shown = frame()
    const size = room()
    if (shown && size.width > 0) setCamera(framing(shown, size, FIT_PAD))
  }

  function look(next: Camera): void {
    // Together, so that the effect which reports the zoom runs once, with both values new.
    batch(() => {
      setFitted(false)
      setCamera(next)
    })
    saveSoon()
  }

  function saveSoon(): void {
    const scene = address()
    if (!scene) return
    const look = fitted() ? "fit" : viewOf(camera(), room())
    clearTimeout(saving)
    // Holds on to the scene and the view of this moment: run late, after another scene has come
    // up, it still writes to the right one.
    save = () => {
      save = undefined
      clearTimeout(saving)
      const stored = view.elements()[scene]?.program
      if (JSON.stringify(stored) !== JSON.stringify(look)) view.save(scene, { program: look })
    }
    saving = setTimeout(save, SAVE_AFTER_MS)
  }

  const hasRoom = createMemo(() => room().width > 0)
  // A new build of the same scene changes nothing here: nobody loses sight of what they are at.
  createEffect(
    on([address, hasRoom], ([scene, isReady]) => {
      // Before anything is read: the next `saveSoon` would clear this timer, and the last move in
      // the old scene would be lost.
      save?.()
      // Without a width no view can be placed. `hasRoom` turns true later and runs this again.
      if (!isReady) return
      const look = readView(view.elements()[scene ?? ""]?.program)
      batch(() => {
        setFitted(look === "fit")
        if (look === "fit") fitFrame()
        else setCamera(cameraOf(look, room()))
      })
    }),
  )
  createEffect(
    on([room, frame], ([size], before) => {
      if (fitted()) fitFrame()
      else if (before?.[0].width) {
        // Keeps the same spot in the middle: a room that grows from 800 to 1000 pixels moves the
        // picture 100 to the right.
        const [by, down] = [(size.width - before[0].width) / 2, (size.height - before[0].height) / 2]
        setCamera(({ scale, x, y }) => ({ scale, x: x + by, y: y + down }))
      }
    }),
  )
  createEffect(() => setProgramZoom(fitted() ? "fit" : String(Math.round(camera().scale * 100))))
  onCleanup(() => save?.())

  return {
    camera,
    fit() {
      // Setting this moves nothing by itself, since the effect on room and frame doesn't track it;
      // hence the call that follows.
      setFitted(true)
      fitFrame()
      saveSoon()
    },
    show: (rect, padding) => look(framing(rect, room(), padding)),
    zoomAt: (factor, at = { x: room().width / 2, y: room().height / 2 }) => look(zoomed(camera(), factor, at)),
    panBy(x, y) {
      const shown = frame()
      if (shown) look(panned(camera(), { x, y }, shown, room()))
    },
  }
}

function isSameRect(a: Rect | undefined, b: Rect | undefined): boolean {
  return a?.x === b?.x && a?.y === b?.y && a?.width === b?.width && a?.height === b?.height
}
