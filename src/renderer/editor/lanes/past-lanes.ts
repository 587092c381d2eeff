import { type LaneHints, SIDES, type Side, type Stacked, type Tracks } from "./tracks"

/** The places of so many clips: hundreds of steps of most films, and some of the longest. */
const ROOM = 60_000
/** In so many steps a clip is looked for that lies elsewhere now. */
const RECENT = 20

interface Past {
  stacks: Tracks["stacks"]
  placed: LaneHints | undefined
  /** That as a text, to compare. */
  placing: string
  lanes: LaneHints
}

/**
 * The lanes that a scene had while its clips lay as they lie now. An undo forgets where clips were, as that was another
 * film: with these it brings their tracks back as well, and one that moved no clip leaves all of them alone.
 */
export class PastLanes {
  #past: Past[] = []

  /** Takes in what a scene says, and the lanes that it has now. */
  note({ stacks, lanes }: Tracks, placed: LaneHints | undefined): void {
    const now = { stacks, placed, placing: JSON.stringify(placed), lanes }
    let room = ROOM
    this.#past = [now, ...this.#past.filter((past) => !isSame(past, now))].filter((past) => {
      for (const side of SIDES) room -= past.stacks[side].length
      return room > 0
    })
  }

  /** A film between two quick edits was never on show. Its clips have the lanes then that each was last seen on. */
  find({ stacks }: Tracks, placed: LaneHints | undefined): LaneHints {
    const now = { stacks, placing: JSON.stringify(placed) }
    const same = this.#past.find((past) => isSame(past, now))
    return same?.lanes ?? Object.fromEntries(SIDES.map((side) => [side, this.#lastOn(side, stacks[side], placed)]))
  }

  /** Where it lay at the same time counts first; where somebody has put it elsewhere since doesn't count. */
  #lastOn(side: Side, clips: readonly Stacked[], placed: LaneHints | undefined): Record<string, number> {
    const past = this.#past.slice(0, RECENT).map((each) => ({
      clips: new Map(each.stacks[side].map((clip) => [clip.key, clip])),
      placed: each.placed?.[side],
    }))
    const lanes = clips.flatMap((clip) => {
      const seen = past.flatMap((each) =>
        each.placed?.[clip.key] === placed?.[side]?.[clip.key] ? (each.clips.get(clip.key) ?? []) : [],
      )
      const last = seen.find((each) => lieTheSame(clip, each)) ?? seen[0]
      return last ? [[clip.key, last.lane] as const] : []
    })
    return Object.fromEntries(lanes)
  }
}

const lieTheSame = (clip: Stacked, other: Stacked | undefined) =>
  clip.key === other?.key && clip.start === other.start && clip.end === other.end

function isSame(a: Pick<Past, "stacks" | "placing">, b: Pick<Past, "stacks" | "placing">): boolean {
  return (
    a.placing === b.placing &&
    SIDES.every((side) => {
      const others = b.stacks[side]
      return a.stacks[side].length === others.length && a.stacks[side].every((clip, i) => lieTheSame(clip, others[i]))
    })
  )
}
