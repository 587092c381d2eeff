import { type Accessor, batch, createEffect, createMemo, createSignal, on, onCleanup, untrack } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { isPointerHeld } from "../../ui/pointer-drag"
import { fittedZoom, scrollTo, scrollWith, zoomWithin } from "../view/zoom"
import { createSteady } from "./steady"

/** A stretch of time in seconds. */
export interface Window {
  from: number
  to: number
}

/** Which part of the scene the timeline shows. Places are in pixels from the left edge of the lanes. */
export interface Viewport {
  /** Pixels for a second. */
  zoom: Accessor<number>
  setZoom(zoom: number): void
  /** The second at the left edge. */
  scroll: Accessor<number>
  setScroll(seconds: number): void
  /** The width of the lanes. */
  laneW: Accessor<number>
  setLaneW(width: number): void
  x(time: number): number
  timeAt(x: number): number
  /** Zooms while the time at that place stays there. */
  zoomAt(x: number, zoom: number): void

  /**
   * The place and the size of the strips that hold all that is drawn in time. Scrolling moves them and zooming widens
   * them, and neither touches what lies on them.
   */
  strip(): { width: string; transform: string }
  /** Where a time lies on a strip, in percent. Strips are a hundred seconds wide, so a second is one percent. */
  onStrip(time: number): number
  /** How much of what begins at a time is scrolled away. Only what lies there hears of every scroll. */
  hiddenBefore(time: number): number
  /** The zoom changes from frame to frame just now. */
  isZooming: Accessor<boolean>
  /** Somewhat more than what is in view. It moves in steps, not with every pixel. */
  drawn: Accessor<Window>

  /** Shows the whole scene, once. */
  fit(): void
  /** From now on nothing rescales by itself. */
  holdView(): void
  /** Scrolls a time into view. */
  reveal(time: number): void
  /** What it showed, for the next one to begin with; nothing while it shows the whole scene. */
  left(): View | undefined
}

interface View {
  scene?: string
  zoom: number
  scroll: number
}

const FIRST_ZOOM = 60

/** The browser places elements exactly that far from the start of their strip. */
const EXACT_PX = 200_000

const STEP_PX = 128

const SETTLE_MS = 200

type Parts = Pick<EditorProject, "picture" | "playhead" | "workplace">

export function createViewport({ picture, playhead, workplace }: Parts, before?: View): Viewport {
  const { duration, scene } = picture
  const { time, playing } = playhead
  let shown = untrack(scene)?.source
  const kept = before?.scene === shown ? before : undefined
  const [zoom, moveZoom] = createSignal(kept?.zoom ?? FIRST_ZOOM)
  const [scroll, setScroll] = createSignal(kept?.scroll ?? 0)
  const [laneW, setLaneW] = createSignal(1200)
  const [isZooming, setIsZooming] = createSignal(false)
  /** A scene opens as a whole, and stays so until somebody works on it. */
  const [isFitting, setIsFitting] = createSignal(!kept)

  function fitNow(): void {
    const fitted = fittedZoom(duration(), laneW())
    if (fitted === undefined) return
    batch(() => {
      moveZoom(fitted)
      setScroll(0)
    })
  }

  let settling: ReturnType<typeof setTimeout> | undefined
  onCleanup(() => clearTimeout(settling))

  function setZoom(next: number): void {
    clearTimeout(settling)
    settling = setTimeout(() => setIsZooming(false), SETTLE_MS)
    batch(() => {
      setIsZooming(true)
      setIsFitting(false)
      moveZoom(zoomWithin(next, fittedZoom(duration(), laneW())))
    })
  }

  createEffect(
    on(
      createMemo(() => scene()?.source),
      (source) => {
        shown = source
        setIsFitting(true)
      },
      { defer: true },
    ),
  )
  createEffect(() => {
    if (isFitting()) fitNow()
  })

  createEffect(
    on(
      time,
      (now, before = now) => {
        // Under a pointer that moves clips or the playhead nothing may scroll away.
        if (isPointerHeld() && workplace.place() === "timeline") return
        // Behind the Export page it stays where it was.
        if (laneW() === 0) return
        const seen = laneW() / zoom()
        setScroll(playing() ? scrollWith(now, before, scroll(), seen) : scrollTo(now, scroll(), seen))
      },
      { defer: true },
    ),
  )

  const drawn = createSteady(
    () => {
      const first = Math.floor((scroll() * zoom()) / STEP_PX) - 1
      const steps = Math.ceil(laneW() / STEP_PX) + 3
      return { from: (first * STEP_PX) / zoom(), to: ((first + steps) * STEP_PX) / zoom() }
    },
    (a, b) => a.from === b.from && a.to === b.to,
  )

  let begin = 0
  /** The second at the start of the strips. */
  const stripBegin = createSteady(() => {
    if (Math.abs(scroll() - begin) * zoom() > EXACT_PX) begin = Math.floor(scroll())
    return begin
  })

  return {
    zoom,
    setZoom,
    scroll,
    setScroll: (seconds) => void setScroll(Math.max(0, seconds)),
    laneW,
    setLaneW: (width) => void setLaneW(width),
    x: (time) => (time - scroll()) * zoom(),
    timeAt: (x) => x / zoom() + scroll(),
    zoomAt(x, next) {
      const time = x / zoom() + scroll()
      batch(() => {
        setZoom(next)
        setScroll(Math.max(0, time - x / zoom()))
      })
    },
    strip: () => ({
      width: `${100 * zoom()}px`,
      // Between two pixels everything on it would blur.
      transform: `translateX(${Math.round((stripBegin() - scroll()) * zoom())}px)`,
    }),
    onStrip: (time) => time - stripBegin(),
    hiddenBefore: (time) =>
      time >= drawn().from + (2 * STEP_PX) / zoom() ? 0 : Math.max(0, (scroll() - time) * zoom()),
    isZooming,
    drawn,
    fit() {
      setIsFitting(false)
      untrack(fitNow)
    },
    holdView: () => void setIsFitting(false),
    reveal: (time) => void setScroll(scrollTo(time, scroll(), laneW() / zoom())),
    left: () => (isFitting() ? undefined : { scene: shown, zoom: zoom(), scroll: scroll() }),
  }
}
