// Collects what one plan changes, and writes it on each element's own clock. A clip keeps the form that it is written
// in: one that runs to the end of its file gets no `end`, and one that `syncTo` places no `start`.

import { round } from "../../../../shared/numbers"
import type { Address, Props } from "../../../../shared/source/edits"
import { skippedInside } from "../clips/inner-clips"
import {
  type Ctx,
  lengthOf,
  near,
  type SequenceTimes,
  sourceAt,
  speedOf,
  type Timed,
  writtenAt,
  writtenStart,
} from "../clips/timed"
import type { Plan, TimeEdit } from "./plan"

export class Draft {
  readonly #props = new Map<Address, Props>()
  readonly #removed = new Set<Address>()
  readonly #after = new Map<Timed, Partial<Timed> | undefined>()

  constructor(private readonly ctx: Pick<Ctx, "clips" | "fps">) {}

  set(source: Address | undefined, props: Props): void {
    if (source === undefined) return
    const known = this.#props.get(source)
    if (known) Object.assign(known, props)
    else this.#props.set(source, props)
  }

  remove(clip: Timed): void {
    if (clip.source !== undefined) this.#removed.add(clip.source)
    this.#after.set(clip, undefined)
  }

  /** The clip starts at that time, with what already plays there. */
  head(clip: Timed, time: number): void {
    this.at(clip, time, time)
  }

  /** The clip starts with what plays at `time`, and does so at `to`. */
  at(clip: Timed, time: number, to: number): void {
    // One that `syncTo` places goes along with its sound, if that goes there too.
    const end = clip.placed ? clip.end : clip.end + to - time
    const exact = sourceAt(clip, time)
    // A synced clip lies between frames: starting a bit early plays the same moment, starting late leaves a gap.
    const sourceIn = clip.placed ? Math.floor(exact * this.ctx.fps + 1e-3) / this.ctx.fps : exact
    // What stays as it is keeps its words: it can be an expression.
    const inner = clip.inner?.() ?? []
    const statesEnd = clip.hasEnd ? !near(end, clip.end) : !clip.slips && inner.length === 0
    this.set(clip.source, {
      ...(!near(to, clip.placed ? time : clip.start) && { start: writtenStart(clip, to) }),
      ...(clip.slips && { sourceIn: round(sourceIn) }),
      ...(statesEnd && { end: writtenAt(clip, end) }),
    })
    const moved = (time - clip.start) * speedOf(clip)
    const keys = clip.keys?.map((key) => ({ ...key, time: round(key.time - moved) }))
    if (moved !== 0) {
      for (const key of keys ?? []) this.set(key.source, { [key.prop]: key.time })
      const last = clip.hasEnd ? (clip.lead ?? 0) * clip.rate + lengthOf(clip) * speedOf(clip) : Infinity
      const inside = skippedInside(inner, moved, last)
      for (const [source, props] of inside.props) this.set(source, props)
      for (const source of inside.removed) this.#removed.add(source)
    }
    this.#become(clip, { start: to, end, sourceIn, keys })
  }

  /** The clip ends at that time. */
  tail(clip: Timed, time: number): void {
    const trims = clip.slips && clip.hasSourceOut
    this.set(clip.source, {
      ...(trims && { sourceOut: round(sourceAt(clip, time)) }),
      ...((clip.hasEnd || !trims) && { end: writtenAt(clip, time) }),
    })
    this.#become(clip, { end: time })
  }

  /**
   * Moves each clip by its own seconds. A sequence moves as one when all of its clips go the same way, which `all` the
   * scene's clips tell.
   */
  shift(moves: ReadonlyMap<Timed, number>, all: readonly Timed[]): void {
    const sequences = movingSequences(moves, all)
    for (const { parent, by } of sequences.values()) {
      const end = parent.hasEnd ? { end: round(parent.end + by) } : {}
      this.set(parent.source, { start: round(parent.start + by), ...end })
    }
    for (const [clip, by] of moves) {
      const { parent, placed, hasEnd } = clip
      const times = { start: clip.start + by, end: clip.end + by }
      if (parent && sequences.has(parent.key)) {
        const moved = { ...parent, start: parent.start + by, end: parent.end + by }
        this.#become(clip, { ...times, origin: clip.origin + by, parent: moved })
      } else if (!placed) {
        const start = writtenStart(clip, times.start)
        this.set(clip.source, hasEnd ? { start, end: writtenAt(clip, times.end) } : { start })
        this.#become(clip, times)
      }
    }
  }

  /** The same media in another length. */
  stretch(clip: Timed, { start, end }: { start: number; end: number }, rate: number): void {
    this.set(clip.source, {
      playbackRate: rate === 1 ? undefined : rate,
      ...(start !== clip.start && { start: writtenStart(clip, start) }),
      ...(end !== clip.end && clip.hasEnd && { end: writtenAt(clip, end) }),
    })
    this.#become(clip, { start, end, rate })
  }

  /** The clip shows other media in its place. */
  slip(clip: Timed, sourceIn: number): void {
    const sourceOut = sourceIn + lengthOf(clip) * speedOf(clip)
    // One that runs to the end of its file would change its length.
    const trims = clip.hasSourceOut || !clip.hasEnd
    this.set(clip.source, { sourceIn: round(sourceIn), ...(trims && { sourceOut: round(sourceOut) }) })
    this.#become(clip, { sourceIn, hasSourceOut: trims })
  }

  plan(delta: number, more: Pick<Plan, "cuts" | "note"> = {}): Plan {
    const edits: TimeEdit[] = []
    for (const [source, props] of this.#props) {
      if (!this.#removed.has(source)) edits.push({ kind: "set", source, props, timing: true })
    }
    for (const source of this.#removed) edits.push({ kind: "remove", source })
    return { edits, delta, after: this.#after, ...more }
  }

  #become(clip: Timed, times: Partial<Timed>): void {
    const known = this.#after.get(clip)
    if (known) Object.assign(known, times)
    else this.#after.set(clip, times)
  }
}

/** The sequences that move as one. One that has no address, or a clip that stays or is placed, doesn't. */
function movingSequences(moves: ReadonlyMap<Timed, number>, all: readonly Timed[]) {
  const found = new Map<string, { parent: SequenceTimes; by: number }>()
  for (const [{ parent }, by] of moves) if (parent?.source) found.set(parent.key, { parent, by })
  if (found.size === 0) return found
  for (const clip of all) {
    const sequence = clip.parent && found.get(clip.parent.key)
    if (sequence && (clip.placed || moves.get(clip) !== sequence.by)) found.delete(sequence.parent.key)
  }
  return found
}
