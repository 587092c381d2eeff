import type { Stereo } from "../dsp"
import type { Finishing } from "../finish"
import type { Params } from "../params"
import type { Rng } from "../rng"

// A recipe makes its layers in a fixed order, since each draws from the same randomness. A layer that is too quiet to be
// heard is left out and draws nothing.

export type Recipe = (params: Params, rng: Rng) => Stereo

/** How a recipe ends whose filters and room are parameters. */
export const finishingOf = (params: Params, { hp, lp, roomWet, rt60, width }: Finishing): Finishing => ({
  hp: params.n("hp", hp),
  lp: params.n("lp", lp),
  roomWet: params.n("room", roomWet),
  rt60: params.n("rt", rt60),
  width: params.n("width", width),
})
