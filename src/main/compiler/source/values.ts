import type { types as t } from "@babel/core"
import { applySplices, type Splice } from "../../edit/source/splice"
import { sha1 } from "../../files/content"
import { codeOf, type WrittenInert, type WrittenProps } from "./inerts"

// Most changes of a source change a value in it: a number, a colour, a text, a clip that never changes by itself. The
// element transform and the bundler see the source without its values, so what they made serves again, with new values,
// for as long as all else is the same.

/** What the values of one file are, as code, and what names the file in their marks. */
export interface FileValues {
  file: string
  codes: readonly string[]
}

type Stretch = Pick<t.Node, "start" | "end">

/** Stands for a value in the bundle until it is filled in. It passes for a name that is known everywhere. */
const MARK = /\$value_(\w{12})_(\d+)/g

/** The values that were taken out of one source. */
export class Values implements FileValues {
  readonly file: string
  readonly codes: string[] = []
  /** What stands in some of them, by the position of the code. */
  readonly inerts = new Map<number, readonly WrittenInert[]>()
  /** The props that others of them are, by the position of the code. */
  readonly props = new Map<number, WrittenProps>()
  readonly #places: Splice[] = []

  constructor(
    readonly source: string,
    path: string,
  ) {
    this.file = sha1(path).slice(0, 12)
  }

  /**
   * Takes in the code of a value, and where the source has it: from the start of one node to the end of another. Gives
   * its mark.
   */
  take(code: string, from?: Stretch | null, to = from): t.Identifier {
    this.hide(from, to)
    return { type: "Identifier", name: `$value_${this.file}_${this.codes.push(code) - 1}` } as t.Identifier
  }

  /** Takes in siblings that never change. */
  takeInerts(run: readonly WrittenInert[]): t.Identifier {
    this.inerts.set(this.codes.length, run)
    return this.take(codeOf(run), run[0], run.at(-1))
  }

  /** Takes in the props that the source writes out for an element. */
  takeProps(written: WrittenProps): t.Identifier {
    this.props.set(this.codes.length, written)
    return this.take(JSON.stringify(written.props))
  }

  /** Leaves a part of the source out of its shape: the code of a value holds it. */
  hide(from?: Stretch | null, to = from): void {
    if (from?.start != null) this.#places.push({ start: from.start, end: to!.end!, text: "\0" })
  }

  /** The source without its values. */
  shape(): string {
    return applySplices(this.source, this.#places)
  }
}

/** Puts the values of all files in the places of their marks. */
export function fillIn(code: string, values: readonly FileValues[]): string {
  const codes = new Map(values.map((of) => [of.file, of.codes]))
  return code.replace(MARK, (mark, file, index) => codes.get(file)?.[index] ?? mark)
}
