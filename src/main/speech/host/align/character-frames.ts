import type { Emissions } from "./emissions"

const STAY = 0
const NO_MOVE = 255

/**
 * The frames in which each character of a text is heard, on the likeliest way through all of it. Between two characters
 * there may be blank frames, and between two alike there has to be one. A text that goes on after the frames is followed
 * as far as it is heard.
 */
export function viterbiCharacterFrames(
  { frames, labelCount, data }: Emissions,
  target: readonly number[],
  blank: number,
  goesOn = false,
): number[][] {
  if (frames < target.length) throw new Error(`Audio has ${frames} frames for ${target.length} target characters.`)
  const { moves, last } = walk(data, frames, labelCount, target, blank, goesOn)
  const found: number[][] = target.slice(0, Math.ceil(last / 2)).map(() => [])
  const states = 2 * target.length + 1
  let state = last
  for (let frame = frames - 1; frame >= 0; frame--) {
    if (state % 2 === 1) found[(state - 1) / 2]!.unshift(frame)
    if (frame === 0) break
    const move = moves[frame * states + state]!
    if (move === NO_MOVE) throw new Error("CTC alignment backtrace reached an invalid state.")
    state -= move
  }
  if (found.some((own) => own.length === 0)) throw new Error("CTC alignment omitted a transcript character.")
  return found
}

/** Even states are blanks, odd ones characters. A move says how many states back the likeliest way came from. */
function walk(
  data: Float32Array,
  frames: number,
  labelCount: number,
  target: readonly number[],
  blank: number,
  goesOn: boolean,
) {
  const states = 2 * target.length + 1
  const labels = Int32Array.from({ length: states }, (_, state) => (state % 2 === 0 ? blank : target[(state - 1) / 2]!))
  const canSkip = Uint8Array.from(labels, (label, state) =>
    Number(state % 2 === 1 && state > 1 && label !== labels[state - 2]),
  )
  const moves = new Uint8Array(frames * states).fill(NO_MOVE)
  let scores = new Float64Array(states).fill(Number.NEGATIVE_INFINITY)
  let next = new Float64Array(states)
  scores[0] = data[blank]!
  if (states > 1) scores[1] = data[labels[1]!]!
  for (let frame = 1; frame < frames; frame++) {
    const row = frame * labelCount
    for (let state = 0; state < states; state++) {
      let best = scores[state]!
      let move = STAY
      if (state > 0 && scores[state - 1]! > best) {
        best = scores[state - 1]!
        move = 1
      }
      if (canSkip[state] && scores[state - 2]! > best) {
        best = scores[state - 2]!
        move = 2
      }
      next[state] = best + data[row + labels[state]!]!
      if (best > Number.NEGATIVE_INFINITY) moves[frame * states + state] = move
    }
    ;[scores, next] = [next, scores]
  }
  let last = states - 1
  const first = goesOn ? 0 : Math.max(0, states - 2)
  for (let state = last - 1; state >= first; state--) if (scores[state]! > scores[last]!) last = state
  if (!Number.isFinite(scores[last])) throw new Error("No valid CTC alignment path was found.")
  return { moves, last }
}
