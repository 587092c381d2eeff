import { type LaneHints, SIDES, type Stacked, type Tracks } from "./tracks"

/** More steps than anybody takes back to look at something; each holds the places of all clips. */
const MOST = 20

interface Past {
  stacks: Tracks["stacks"]
  placed: string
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
    const now = { stacks, placed: JSON.stringify(placed), lanes }
    this.#past = [now, ...this.#past.filter((past) => !isSame(past, now))].slice(0, MOST)
  }

  find({ stacks }: Tracks, placed: LaneHints | undefined): LaneHints | undefined {
    const now = { stacks, placed: JSON.stringify(placed) }
    return this.#past.find((past) => isSame(past, now))?.lanes
  }
}

function isSame(a: Omit<Past, "lanes">, b: Omit<Past, "lanes">): boolean {
  const lieTheSame = (clip: Stacked, other: Stacked | undefined) =>
    clip.key === other?.key && clip.start === other.start && clip.end === other.end
  return (
    a.placed === b.placed &&
    SIDES.every((side) => {
      const others = b.stacks[side]
      return a.stacks[side].length === others.length && a.stacks[side].every((clip, i) => lieTheSame(clip, others[i]))
    })
  )
}
