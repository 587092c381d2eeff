import { stat } from "node:fs/promises"
import { setTimeout as sleep } from "node:timers/promises"
import pLimit, { type LimitFunction } from "p-limit"
import { ifUnreadable } from "../../files/if-missing"

// A start of ffmpeg costs as much as several pictures. What is asked for within a moment is read by as few as can be, in the
// order in which it is asked for: windows ask first for what somebody looks at.

export interface Asked<What, Answer> {
  path: string
  what: What
  answer(answer: Answer): void
  fail(error: Error): void
}

/** What is read in one piece, for one or more who asked. */
export interface Piece<What, Answer> {
  /** How much of a start it takes; one that takes all of it is read by itself. */
  share: number
  asked: readonly Asked<What, Answer>[]
}

interface Reader<What, Answer, P extends Piece<What, Answer>> {
  /** How many starts there are at once, over all projects and windows. */
  atOnce: number
  /** The pieces in which all of that is read, in its order. */
  plan(asked: readonly Asked<What, Answer>[]): Promise<P[]>
  /** Reads them by one start, and answers all who asked. */
  read(pieces: readonly P[]): Promise<void>
}

interface Disk<What, Answer> {
  waiting: Asked<What, Answer>[]
  turn: LimitFunction
}

/** Windows ask for all that they draw at once, but it takes its time to arrive. */
const GATHER_MS = 20

export class Together<What, Answer, P extends Piece<What, Answer>> {
  readonly #disks = new Map<number, Disk<What, Answer>>()

  constructor(private readonly reader: Reader<What, Answer, P>) {}

  async ask(path: string, what: What): Promise<Answer> {
    // Whoever waits for a slow disk holds up no other one.
    const { dev } = await stat(path).catch(ifUnreadable({ dev: -1 }))
    const disk = this.#disks.get(dev) ?? { waiting: [], turn: pLimit(this.reader.atOnce) }
    this.#disks.set(dev, disk)
    return new Promise((answer, fail) => {
      disk.waiting.push({ path, what, answer, fail })
      this.#readNext(disk)
    })
  }

  #readNext(disk: Disk<What, Answer>): void {
    void disk.turn(async () => {
      if (disk.waiting.length === 0) return
      await sleep(GATHER_MS)
      let asked = disk.waiting.splice(0)
      try {
        const { now, later } = oneStart(await this.reader.plan(asked))
        asked = now.flatMap((piece) => piece.asked)
        if (later.length > 0) {
          disk.waiting.unshift(...later.flatMap((piece) => piece.asked))
          this.#readNext(disk)
        }
        if (now.length > 0) await this.reader.read(now)
      } catch (error) {
        for (const { fail } of asked) fail(error as Error)
      }
    })
  }
}

function oneStart<P extends { share: number }>(pieces: readonly P[]): { now: P[]; later: P[] } {
  const now: P[] = []
  const later: P[] = []
  let room = 1
  for (const piece of pieces) {
    if (now.length > 0 && piece.share > room) later.push(piece)
    else {
      now.push(piece)
      room -= piece.share
    }
  }
  return { now, later }
}
