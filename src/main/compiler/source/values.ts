import type { types as t } from "@babel/core"
import { applySplices, type Splice } from "../../edit/source/splice"

// Most changes of a source change a value in it: a number, a colour, a text. The element transform sees the source
// without its values, so what it made serves again, with new values, for as long as all else is the same.

const MARK = "\0"

/** The values that were taken out of one source. */
export class Values {
  readonly #codes: string[] = []
  readonly #places: Splice[] = []

  constructor(readonly source: string) {}

  /**
   * Takes in the code of a value, and where the source has it: from the start of one node to the end of another. Gives
   * a node that the printer writes as a mark for it.
   */
  take(code: string, from?: t.Node | null, to = from): t.Identifier {
    this.hide(from, to)
    return { type: "Identifier", name: MARK + (this.#codes.push(code) - 1) + MARK } as t.Identifier
  }

  /** Leaves a part of the source out of its shape: the code of a value holds it. */
  hide(from?: t.Node | null, to = from): void {
    if (from?.start != null) this.#places.push({ start: from.start, end: to!.end!, text: MARK })
  }

  /** The source without its values. */
  shape(): string {
    return applySplices(this.source, this.#places)
  }

  /** Puts the values in the places of their marks. */
  fill(code: string): string {
    return code.replace(/\0(\d+)\0/g, (_, index) => this.#codes[index]!)
  }
}
