import { type Accessor, batch, createSignal } from "solid-js"
import { shownFrame } from "../../../../shared/frame-rate"
import { clamp } from "../../../../shared/numbers"
import { previewMix } from "../../../host/sound/preview-mix"
import { shuttleRate } from "../../actions/shuttle"
import type { Range } from "../../cuts/clips/timed"
import { createPlayClock } from "../../project/playback/play-clock"
import type { Playback } from "../../project/playback/playback"
import type { Playhead } from "../../project/playback/playhead"
import type { Player } from "./players/player"
import type { ShownItem } from "./shown-item"

/** The Source monitor's own clock. */
export interface SourcePlayback {
  /** Seconds of the item. */
  time: Accessor<number>
  setTime(to: number): void
  /** By frames of the scene on the timeline. */
  step(frames: number): void
  playing: Accessor<boolean>
  /** 1 is the item's own speed; below 0 it plays backwards. */
  rate: Accessor<number>
  play(rate?: number): void
  pause(): void
  toggle(): void
  /** Faster with each press in the same direction. */
  shuttle(direction: 1 | -1): void
  /** Playback repeats the marked part. */
  loop: Accessor<boolean>
  setLoop(isLooping: boolean): void
  /** What shows the item while the panel stands. Until it is there, playback waits for it. */
  player: Accessor<Player | null>
  setPlayer(player: Player | null): void
  /** Moves with every change worth a redraw. */
  tick: Accessor<void>
  bump(): void
}

const NO_LANES: ReadonlySet<string> = new Set()

export function createSourcePlayback(
  playhead: Playhead,
  playback: Playback,
  { duration, fps, snap }: Pick<ShownItem, "duration" | "fps" | "snap">,
  range: () => Range,
) {
  const [time, moveTo] = createSignal(0)
  const [playing, setPlaying] = createSignal(false)
  const [rate, setRate] = createSignal(1)
  const [loop, setLoop] = createSignal(false)
  const [player, setPlayer] = createSignal<Player | null>(null)
  const [tick, bump] = createSignal<void>(undefined, { equals: false })
  /** The speed that was asked for before there was a player. */
  let awaited: number | undefined
  let frame = 0
  const clock = createPlayClock(previewMix)
  /** Where playback is. The playhead goes from frame to frame, as in the Program monitor. */
  let position = 0

  function setTime(to: number): void {
    position = moveTo(clamp(to, 0, duration()))
    player()?.stand(time())
    bump()
  }

  function play(speed = 1): void {
    const shown = player()
    awaited = shown ? undefined : speed
    if (!shown || playing() || duration() === 0) return
    // One monitor plays at a time.
    playback.pause()
    if (speed > 0 && time() >= duration() - 0.5 / fps()) setTime(loop() ? range().start : 0)
    batch(() => {
      setRate(speed)
      setPlaying(true)
    })
    previewMix.resume()
    previewMix.resetLoudness()
    // A track that is soloed on the timeline has no say here.
    previewMix.setSolo(NO_LANES)
    shown.play(time(), speed)
    clock.start()
    frame = requestAnimationFrame(goOn)
  }

  function pause(): void {
    awaited = undefined
    if (!playing()) return
    cancelAnimationFrame(frame)
    batch(() => {
      setPlaying(false)
      setRate(1)
    })
    player()?.stand(time())
    // Program may have begun to play, and so have ended this.
    if (!playhead.playing()) previewMix.suspend()
    bump()
  }

  function goOn(now: number): void {
    const shown = player()
    if (!playing() || !shown) return
    const isBackward = rate() < 0
    const to = position + clock.passed(now, !isBackward) * rate()
    const { start, end } = loop() ? range() : { start: 0, end: duration() }
    const isOver = isBackward ? to <= start : to >= end
    if (isOver && (!loop() || start === end)) {
      setTime(isBackward ? start : end)
      pause()
      return
    }
    if (isOver) setTime(isBackward ? end : start)
    else {
      position = to
      moveTo(shownFrame(to, fps()) / fps())
    }
    shown.play(position, rate())
    bump()
    frame = requestAnimationFrame(goOn)
  }

  return {
    time,
    setTime,
    step(frames: number): void {
      pause()
      setTime(snap(time()) + frames / fps())
    },
    playing,
    rate,
    play,
    pause,
    toggle: () => (playing() || awaited !== undefined ? pause() : play()),
    shuttle(direction: 1 | -1): void {
      const next = shuttleRate(playing() ? rate() : 0, direction)
      if (playing() && rate() * direction > 0) {
        setRate(next)
        return
      }
      pause()
      play(next)
    },
    loop,
    setLoop: (isLooping: boolean) => void setLoop(isLooping),
    player,
    setPlayer(next: Player | null): void {
      setPlayer(next)
      if (next && awaited !== undefined) play(awaited)
    },
    tick,
    bump: () => void bump(),
  }
}
