// Lanes are derived from the scene alone, so a change elsewhere could move a clip to another one. What is remembered
// here keeps each clip where it was.

import type { RenamedUses } from "../../../shared/source/edits"
import { withRenamedUses } from "../../../shared/source/renamed-uses"
import { byKey, type LaneHints, SIDES, type Side } from "./tracks"

/** The lanes of one open project's clips, from one derivation to the next. */
export class LaneMemory {
  /** The lanes of the last derivation. */
  lanes: LaneHints = {}
  /** The lanes of sounds that made way for others. */
  homes: Readonly<Record<string, number>> = {}
  /** Clips that are about to appear, such as the new half of a cut. */
  #coming: LaneHints = {}
  readonly #renamed: RenamedUses[] = []
  #undos = 0
  /** Whether a build came since the first of them, and how many of them are done without one. */
  #isBuilt = false
  #unbuilt = 0

  /** Takes in lanes that were kept; what was seen since the project opened wins. */
  seed(kept: LaneHints): void {
    const known = Object.fromEntries(SIDES.map((side) => [side, Object.fromEntries(byKey(kept[side]))]))
    this.lanes = { ...this.lanes, ...overlaid(known, this.lanes) }
  }

  /** A clip is coming, and is to lie on that lane. */
  expect(side: Side, clip: string, lane: number): void {
    this.#coming = { ...this.#coming, [side]: { ...this.#coming[side], [clip]: lane } }
  }

  /** Nothing was seen yet, or all was forgotten. */
  isEmpty(): boolean {
    return SIDES.every((side) => Object.keys(this.lanes[side] ?? {}).length === 0)
  }

  /** What the next derivation starts from. */
  hints(): LaneHints {
    return { ...this.lanes, ...overlaid(this.#coming, this.lanes) }
  }

  remember(lanes: LaneHints): void {
    this.lanes = lanes
    const isPlaced = (clip: string) => SIDES.some((side) => lanes[side]?.[clip] !== undefined)
    for (const side of SIDES) {
      const coming = Object.entries(this.#coming[side] ?? {}).filter(([clip]) => !isPlaced(clip))
      if (coming.length > 0) this.#coming[side] = Object.fromEntries(coming)
      else delete this.#coming[side]
    }
  }

  /** What components draw has other names from the next build on. */
  renamed(uses: RenamedUses): void {
    this.#renamed.push(uses)
  }

  /** An undo puts clips back on lanes of their own, once its source is on show. */
  undoing(): void {
    if (this.#undos === 0) this.#isBuilt = false
    this.#undos++
  }

  undoFailed(): void {
    this.#undos--
  }

  /** Its source is on show. One that only brings clips back to their lanes changes none, and its build is yet to come. */
  undone(): void {
    if (this.#isBuilt) this.#undos--
    else this.#unbuilt++
  }

  /** A build that was on its way before the undo doesn't have it yet, and its lanes are to be forgotten as well. */
  mounted(): void {
    for (const uses of this.#renamed.splice(0)) {
      this.lanes = withRenamedUses(this.lanes, uses)
      this.homes = withRenamedUses(this.homes, uses)
    }
    if (this.#undos === 0) return
    this.lanes = {}
    this.homes = {}
    this.#coming = {}
    this.#isBuilt = true
    this.#undos -= this.#unbuilt
    this.#unbuilt = 0
  }
}

/** The sides of `below`, with what `above` says of them on top. */
function overlaid(below: LaneHints, above: LaneHints): LaneHints {
  const sides = SIDES.filter((side) => below[side])
  return Object.fromEntries(sides.map((side) => [side, { ...below[side], ...above[side] }]))
}
