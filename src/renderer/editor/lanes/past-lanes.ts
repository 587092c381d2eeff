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
    const alike = this.#past.filter((past) => lieAlike(past.stacks, stacks))
    const placing = JSON.stringify(placed)
    const same = alike.find((past) => past.placing === placing)
    const recent = [...alike, ...this.#past].slice(0, RECENT)
    return same?.lanes ?? Object.fromEntries(SIDES.map((side) => [side, lastOn(recent, side, stacks[side], placed)]))
  }
}

/** Where each clip lay at the same time counts first; where somebody has put it elsewhere since doesn't count. */
function lastOn(
  recent: readonly Past[],
  side: Side,
  clips: readonly Stacked[],
  placed: LaneHints | undefined,
): Record<string, number> {
  const past = recent.map((each) => ({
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

const lieTheSame = (clip: Stacked, other: Stacked | undefined) =>
  clip.key === other?.key && clip.start === other.start && clip.end === other.end

const lieAlike = (a: Tracks["stacks"], b: Tracks["stacks"]) =>
  SIDES.every((side) => a[side].length === b[side].length && a[side].every((clip, i) => lieTheSame(clip, b[side][i])))

const isSame = (a: Past, b: Past) => a.placing === b.placing && lieAlike(a.stacks, b.stacks)
