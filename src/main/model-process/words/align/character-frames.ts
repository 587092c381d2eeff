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

/**
 * Even states are blanks, odd ones characters. A move says how many states back the likeliest way came from. Hours of
 * speech have billions of them, so each blank is taken together with the character behind it.
 */
function walk(
  data: Float32Array,
  frames: number,
  labelCount: number,
  target: readonly number[],
  blank: number,
  goesOn: boolean,
) {
  const states = 2 * target.length + 1
  const labels = Int32Array.from(target)
  const canSkip = Uint8Array.from(labels, (label, i) => Number(i > 0 && label !== labels[i - 1]))
  const moves = new Uint8Array(frames * states).fill(NO_MOVE)
  const scores = new Float64Array(states).fill(Number.NEGATIVE_INFINITY)
  scores[0] = data[blank]!
  if (states > 1) scores[1] = data[labels[0]!]!
  for (let frame = 1; frame < frames; frame++) {
    const row = frame * labelCount
    const silence = data[row + blank]!
    // No way goes farther than two states in a frame, neither from the start nor to the end.
    const reached = Math.min(states, 2 * frame + 2)
    const least = goesOn ? 0 : Math.max(0, states - 1 - 2 * (frames - frame))
    /** The score of the character before, as it was in the last frame. */
    let before = least > 0 ? scores[least - 1]! : Number.NEGATIVE_INFINITY
    for (let state = least, at = frame * states; state < reached; state += 2) {
      const pause = scores[state]!
      const isOver = before > pause
      const best = isOver ? before : pause
      scores[state] = best + silence
      if (best > Number.NEGATIVE_INFINITY) moves[at + state] = isOver ? 1 : STAY
      if (state + 1 === states) break

      const own = scores[state + 1]!
      let score = own
      let move = STAY
      if (pause > score) {
        score = pause
        move = 1
      }
      if (before > score && canSkip[state >> 1]) {
        score = before
        move = 2
      }
      scores[state + 1] = score + data[row + labels[state >> 1]!]!
      if (score > Number.NEGATIVE_INFINITY) moves[at + state + 1] = move
      before = own
    }
  }
  let last = states - 1
  const first = goesOn ? 0 : Math.max(0, states - 2)
  for (let state = last - 1; state >= first; state--) if (scores[state]! > scores[last]!) last = state
  if (!Number.isFinite(scores[last])) throw new Error("No valid CTC alignment path was found.")
  return { moves, last }
}
