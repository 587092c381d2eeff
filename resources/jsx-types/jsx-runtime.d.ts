// Tells editors and the type checker which elements there are.

import type { JSX as Framework } from "solid-js"
import type { CompositionElements } from "./index"

export namespace JSX {
  export type Element = Framework.Element
  export interface ElementChildrenAttribute extends Framework.ElementChildrenAttribute {}
  export interface IntrinsicAttributes extends Framework.IntrinsicAttributes {}
  /** Elements of a composition, and those of the HTML inside `<html>` and `<htmlPaint>`. */
  export interface IntrinsicElements
    extends CompositionElements,
      Omit<Framework.IntrinsicElements, keyof CompositionElements> {}
}
