// What the controls of the mixer move. They write nothing themselves: a lane's level is spread over its clips, and the
// whole mix's is a prop of the scene.

import { type Accessor, createMemo, createSignal } from "solid-js"
import { clamp, round } from "../../../shared/numbers"
import { FADER_MAX_DB, FADER_MIN_DB } from "../lanes/mix/fader"
import { clipAt, type LevelProp, raiseSilence, shiftEdits, snapshot } from "../lanes/mix/lane-levels"
import { elementsOf } from "../lanes/state/lane-elements"
import type { Lane } from "../lanes/tracks"
import type { EditorProject } from "../project/editor-project"

export interface LevelControl {
  /** In dB for a volume, from -100 to 100 for a pan. */
  value: Accessor<number>
  /** Why it can't be moved now; nothing while it can. */
  refusal: Accessor<string | undefined>
  /** Takes hold of it. What follows is one step of history. */
  begin(): LevelGesture
}

export interface LevelGesture {
  /** Seen and heard at once. */
  set(value: number): void
  done(): void
  cancel(): void
}

/** A whole change at once, as by a key. */
export function setLevel({ refusal, begin }: LevelControl, value: number): void {
  if (refusal()) return
  const gesture = begin()
  gesture.set(value)
  gesture.done()
}

/** Moves all clips of a lane by the same amount, and speaks for the one at the playhead. */
export function laneLevel(
  { timeline, picture, playhead, edits }: EditorProject,
  lane: Accessor<Lane>,
  prop: LevelProp,
): LevelControl {
  const elements = createMemo(() => elementsOf(lane().clips.map(({ node }) => node)))
  const isLocked = createMemo(() => elements().some(timeline.isLocked))
  const value = createMemo(() => {
    picture.content()
    const clip = clipAt(lane().clips, playhead.time())
    const level = clip && edits.liveProps(clip.node)[prop]
    return typeof level === "number" ? asHeard(level, prop) : 0
  })

  return {
    value,
    refusal() {
      if (isLocked()) return "This track is locked"
      return elements().length === 0 ? "Nothing on this track" : undefined
    },
    begin() {
      const isSilent = prop === "volume" && value() <= FADER_MIN_DB
      const from = isSilent ? FADER_MIN_DB : value()
      const written = snapshot(elements(), prop)
      const levels = isSilent ? raiseSilence(written) : written
      const label = `Change ${lane().id} ${prop}`
      const gesture = edits.begin()
      return {
        set: (to) => gesture.change(shiftEdits(levels, to - from, prop)),
        done: () => void gesture.commit(label),
        cancel: gesture.cancel,
      }
    },
  }
}

/** Lower than a fader goes is silence. */
const asHeard = (level: number, prop: LevelProp) =>
  prop === "volume" && level < FADER_MIN_DB ? Number.NEGATIVE_INFINITY : level

/** The volume of the whole scene. */
export function mixLevel({ picture, edits }: EditorProject): LevelControl {
  /** While it is held: what changes then is told only now and then as the film plays. */
  const [held, setHeld] = createSignal<number>()

  function written(): number {
    const scene = picture.scene()
    if (!scene) return 0
    picture.follow(scene)
    return typeof scene.props.volume === "number" ? scene.props.volume : 0
  }

  return {
    value: () => held() ?? written(),
    refusal: () => (picture.scene()?.source === undefined ? "There is no scene" : undefined),
    begin() {
      const from = written()
      const source = picture.scene()!.source!
      const gesture = edits.begin()
      const end = (finish: () => unknown) => () => {
        finish()
        setHeld(undefined)
      }
      return {
        set(to) {
          const db = clamp(round(to, 1), FADER_MIN_DB, FADER_MAX_DB)
          setHeld(db)
          const props = { volume: db === 0 ? undefined : db }
          gesture.change(db === from ? [] : [{ kind: "set", source, props }])
        },
        done: end(() => gesture.commit("Change volume")),
        cancel: end(gesture.cancel),
      }
    },
  }
}
