import type { types as t } from "@babel/core"
import { applySplices, type Splice } from "../../edit/source/splice"
import type { Stretch } from "../../edit/source/tree"
import { mark, type Script, type Sibling, type Value } from "./script"

type Part = Pick<t.Node, "start" | "end">

/** Takes the values out of a source, or of one element in it, and has the script that is left. */
export class Values {
  /** Its code comes from the element transform. */
  readonly script: { -readonly [Key in keyof Script]: Script[Key] } = { code: "", values: [], shape: "" }
  readonly #values: Value[] = []
  readonly #hidden: Splice[] = []

  constructor(
    private readonly source: string,
    /** Names the file in marks. */
    readonly file: string,
  ) {
    this.script.values = this.#values
  }

  /** Takes in a value, and where the source has it; gives its mark. */
  take(value: Value, part?: Part | null): t.Identifier {
    this.hide(part)
    return { type: "Identifier", name: mark(this.file, this.#values.push(value) - 1) } as t.Identifier
  }

  /** Takes in the siblings of a stretch; into one that is open, others can come. */
  takeSiblings(all: readonly Sibling[], room: Stretch, isOpen: boolean): t.Identifier {
    return this.take(isOpen ? { all, room } : { all }, room)
  }

  /** Leaves a part of the source out of the script's shape: a value holds it. */
  hide(part?: Part | null): void {
    if (part?.start != null) this.#hidden.push({ start: part.start, end: part.end!, text: "\0" })
  }

  /** Notes what the source has between these places beside the values. */
  close(start = 0, end = this.source.length): void {
    const hidden = this.#hidden.map((splice) => ({ ...splice, start: splice.start - start, end: splice.end - start }))
    this.script.shape = applySplices(this.source.slice(start, end), hidden)
  }
}
