import type { Edit, EditResult, MoveEdit, WrapEdit } from "../../../../shared/source/edits"
import { type EditorEdit, EditRefusal } from "../../cuts/part-edits"
import { notify } from "../../ui/toast"
import type { createBuild } from "../picture/build"
import type { createPicture } from "../picture/picture"
import type { laneOrder } from "./lane-order"
import { ShownEdits } from "./shown-edits"

/**
 * A change that a person is still making, be it a drag, a scrubbed field or one press of a button. What it changes shows
 * at once; its end is one batch of edits, and so one step of history.
 */
export interface Gesture {
  /** Shows these edits in place of those before: each step stands for the whole change so far. */
  change(edits: readonly EditorEdit[]): void
  /** Writes what it last changed. Gives nothing, and puts everything back, when nothing was written. */
  commit(label?: string, coalesce?: string): Promise<EditResult | undefined>
  /** Ends with what somebody else writes of it. Gives nothing, and puts everything back, when that is nothing. */
  endWith(written: Promise<EditResult | undefined>): Promise<EditResult | undefined>
  /** Puts everything back. Whoever still holds the pointer then changes nothing more. */
  cancel(): void
}

interface GestureParts {
  picture: ReturnType<typeof createPicture>
  /** What all gestures show now. */
  shown: Set<ShownEdits>
  build: Pick<ReturnType<typeof createBuild>, "onMounted" | "reached">
  /** The number of the first build that has all that was written. */
  newestBuild(): Promise<number>
  /** What has to move along with edits that show. */
  order: ReturnType<typeof laneOrder>
  /** The edits as the source takes them. Fails with an `EditRefusal`. */
  resolve(edits: readonly EditorEdit[]): Edit[]
  write(edits: readonly EditorEdit[], label?: string, coalesce?: string): Promise<EditResult | undefined>
}

export function beginGesture(parts: GestureParts): Gesture {
  const { picture, build, order, resolve, write, shown: all } = parts
  const shown = new ShownEdits(picture.mount)
  all.add(shown)
  let latest: readonly EditorEdit[] = []
  let along: readonly MoveEdit[] = []
  let isCancelled = false
  let isSent = false
  /** The first build that has what was sent. */
  let own = Infinity
  // An agent may save a file meanwhile, and the build of an earlier edit may still be on its way.
  const stopListening = build.onMounted((_mount, now, number) => {
    if (number >= own) return
    if (isSent || latest.flatMap(addressesIn).every((source) => now(source) === source)) {
      along = shown.startOver(plain(latest), order)
      return
    }
    // What is being changed goes by another name now, and its neighbour by its own.
    cancel()
    notify(
      "Something was put in or taken out beside what you were changing, so nothing was changed. Try again.",
      "error",
    )
  })
  const stopFollowing = () => {
    stopListening()
    all.delete(shown)
  }

  /** The edits as the source takes them; none where it would refuse them, which it says once they are to be written. */
  function plain(edits: readonly EditorEdit[]): Edit[] {
    try {
      return resolve(edits)
    } catch (error) {
      if (error instanceof EditRefusal) return []
      throw error
    }
  }

  function takeBack(): void {
    shown.takeBack()
    picture.tellChanges()
  }

  function cancel(): void {
    isCancelled = true
    latest = []
    stopFollowing()
    takeBack()
  }

  async function endWith(written: Promise<EditResult | undefined>): Promise<EditResult | undefined> {
    isSent = true
    const result = await written
    all.delete(shown)
    if (result) void untilBuilt().finally(stopListening)
    else {
      takeBack()
      stopListening()
    }
    return result
  }

  async function untilBuilt(): Promise<void> {
    own = await parts.newestBuild().catch(() => 0)
    await build.reached(own)
  }

  return {
    cancel,
    endWith,
    change(edits) {
      if (isCancelled) return
      latest = edits
      along = shown.show(plain(edits), order)
      picture.tellChanges()
    },
    async commit(label, coalesce) {
      if (latest.length === 0) {
        cancel()
        return undefined
      }
      return endWith(write([...latest, ...along], label, coalesce))
    },
  }
}

/** The elements that an edit names. */
function addressesIn(edit: EditorEdit): string[] {
  const { source, sources = [], parent, before, after } = edit as Partial<MoveEdit & WrapEdit>
  return [source, ...sources, parent, before, after].filter((address) => address !== undefined)
}

/** Edits are planned by what the source says, not by what a drag has made of it so far. */
export function asWritten<Answer>(shown: Iterable<ShownEdits>, read: () => Answer): Answer {
  const cover = [...shown].reverse().map((each) => each.uncover())
  try {
    return read()
  } finally {
    for (const again of cover.reverse()) again()
  }
}
