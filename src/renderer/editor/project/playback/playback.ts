import { type Accessor, createEffect, createSignal, on } from "solid-js"
import { shownFrame } from "../../../../shared/frame-rate"
import { previewMix } from "../../../host/sound/preview-mix"
import { soloLanes } from "../../lanes/solo-lanes"
import type { Picture } from "../picture/picture"
import type { createTimelineLink } from "../view/timeline-link"
import type { ViewState } from "../view/view-state"
import { createDroppedFrames } from "./dropped-frames"
import { createPlayClock } from "./play-clock"
import type { createPlayhead } from "./playhead"
import { loop } from "./preferences"
import { createStandBy } from "./stand-by"

interface PlaybackParts {
  playhead: ReturnType<typeof createPlayhead>
  picture: Picture
  view: ViewState
  timeline: ReturnType<typeof createTimelineLink>
}

/** The one clock of the Program monitor. */
export interface Playback {
  /** 1 is the project's own speed; below 0 it plays backwards. */
  rate: Accessor<number>
  /** Goes to the frame at a time within the scene. */
  setTime(to: number): void
  /** Goes to a time that an edit has made, which the scene may reach only once it is mounted anew. */
  seekAfterEdit(to: number): void
  /** Where the playhead is, or will be once an edit is on show. */
  heading(): number
  play(speed?: number): void
  pause(): void
  toggle(): void
  /**
   * The frames that were lost the last time they played, as stretches of seconds. Wakes the reader when some were lost or
   * made good, though not with every frame.
   */
  droppedRanges(): [start: number, end: number][]
}

/** Moves the playhead with each frame of the display. */
export function createPlayback({ playhead, picture, view, timeline }: PlaybackParts) {
  const { time, playing } = playhead
  const { mount, scene, duration } = picture
  const [rate, setSpeed] = createSignal(1)
  const { startMeasuring, measureStep, publishDropped, ...dropped } = createDroppedFrames(picture)
  let frame = 0
  const clock = createPlayClock(previewMix)
  /** Where playback is. The playhead, and all that shows it, goes from frame to frame of the scene. */
  let position = 0
  let sinceFrame = 0
  let goal: number | null = null
  /** How long the scene was when it was last on show. */
  let length = 0
  createEffect(() => {
    length = duration()
  })
  /** Where the playhead was until the scene, which was that long, got too short for it. */
  let left: { time: number; length: number } | null = null
  createStandBy(playhead, picture)
  createEffect(
    on(
      () => scene()?.source,
      (shown, last) => {
        if (shown !== last) left = null
        if (time() > duration()) setTime(duration())
      },
      { defer: true },
    ),
  )

  const setTime = (to: number) => {
    goal = null
    left = null
    moveTo(picture.snap(to))
  }

  function moveTo(to: number): void {
    playhead.moveTo(Math.max(0, Math.min(to, duration())))
    position = time()
    mount()?.host.setTime(time())
    playhead.bump()
  }

  /** What plays: the work area, as far as the scene goes. */
  function range(): [start: number, end: number] {
    const length = duration()
    const [start, end] = picture.workarea()
    return [Math.min(start, length), Math.min(end, length)]
  }

  function setRate(speed: number): void {
    setSpeed(speed)
    if (playing()) mount()?.setPlayback(true, speed)
  }

  function play(speed = 1): void {
    setRate(speed)
    const [start, end] = range()
    if (playing() || start === end) return
    // Behind the last frame nothing is left to play.
    if (speed > 0 && frameAt(time()) >= frameAt(end) - 1) setTime(start)
    if (speed < 0 && frameAt(time()) <= frameAt(start)) setTime(end)
    left = null
    playhead.setPlaying(true)
    previewMix.resume()
    mount()?.setPlayback(true, speed)
    clock.start()
    position = time()
    sinceFrame = 0
    startMeasuring()
    frame = requestAnimationFrame(step)
  }

  function pause(): void {
    playhead.setPlaying(false)
    setSpeed(1)
    cancelAnimationFrame(frame)
    const shown = mount()
    shown?.setPlayback(false)
    shown?.host.setDelta(0)
    shown?.media.pauseAll()
    previewMix.suspend()
    publishDropped()
    playhead.bump()
  }

  function step(now: number): void {
    if (!playing()) return
    frame = requestAnimationFrame(step)
    const isBackward = rate() < 0
    const from = position
    const seconds = clock.passed(now, rate() === 1) * rate()
    const [start, end] = range()
    const isOver = isBackward ? from + seconds < start : from + seconds >= end
    if (isOver && (!loop() || start === end)) {
      setTime(isBackward ? start : end)
      pause()
      return
    }
    // What is heard goes round without a gap.
    const wrapped = isBackward ? end : start + ((from + seconds - end) % (end - start))
    const to = isOver ? wrapped : from + seconds
    if (rate() === 1) measureStep(from, to)
    position = to
    sinceFrame += Math.abs(seconds)
    playMedia(start, end)
    if (frameAt(to) !== frameAt(time())) showFrame(frameAt(to))
  }

  const frameAt = (time: number) => shownFrame(time, picture.fps())

  /** At the frame's own time, as in an export: what moves would else be further on, by another bit each time. */
  function showFrame(number: number): void {
    const shown = mount()
    playhead.moveTo(number / picture.fps())
    shown?.host.setDelta(sinceFrame)
    shown?.host.setTime(time())
    sinceFrame = 0
    playhead.bumpAtOnce()
  }

  function playMedia(start: number, end: number): void {
    const shown = mount()
    const current = scene()
    if (!shown || !current) return
    previewMix.follow(current.source, position)
    previewMix.setSolo(soloLanes(view.tracks(), timeline.audioLanes()))
    const wrap: [number, number] | undefined = loop() ? [start, end] : undefined
    shown.media.syncAudio(current, position, shown.spans(), rate() === 1, timeline.laneOf, wrap)
  }

  return {
    ...dropped,
    rate,
    setRate,
    setTime,
    play,
    pause,
    toggle: () => (playing() ? pause() : play()),

    seekAfterEdit(to: number): void {
      setTime(to)
      goal = time() < to ? to : null
    },
    heading: () => (playing() ? time() : (goal ?? time())),
    /** A new mount is on show: it takes up the clock where the last one left it. */
    resumeOn(): void {
      const shown = mount()
      shown?.host.setTime(time())
      if (playing()) shown?.setPlayback(true, rate())
      if (goal !== null) setTime(goal)
      else if (left?.length === duration()) setTime(left.time)
      else if (time() > duration()) {
        const from = left ?? { time: time(), length }
        setTime(duration())
        left = from
      }
    },
  }
}
