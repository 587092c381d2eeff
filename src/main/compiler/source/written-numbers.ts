import type { Address } from "../../../shared/source/edits"
import type { Stretch } from "../../edit/source/tree"
import { isScript, type Script, type Siblings, type WrittenProps } from "./script"
import type { Module } from "./transform"

/** Where a source writes out the numbers of an element, by the names of their props. */
export type WrittenNumbers = ReadonlyMap<string, Stretch>

/** The numbers of all elements that can be named alone. What a loop draws can't. */
export function writtenNumbers({ script }: Module): ReadonlyMap<Address, WrittenNumbers> {
  const elements = new Map<Address, WrittenNumbers>()
  const add = (written: WrittenProps, from = 0) => {
    const values = new Map<unknown, unknown>()
    const places = new Map<string, Stretch>()
    let next = 0
    for (let i = 0; i < written.props.length; i += 2) {
      const [name, value] = [written.props[i] as string, written.props[i + 1]]
      values.set(name, value)
      if (typeof value !== "number") continue
      const { start, end } = written.numbers[next++]!
      // Edits change the first of two with the same name.
      if (!places.has(name)) places.set(name, { start: from + start, end: from + end })
    }
    if (!values.has("__loop")) elements.set(values.get("__source") as Address, places)
  }
  const addScript = ({ values }: Script) => {
    for (const value of values) {
      if (typeof value === "string") continue
      if ("props" in value) add(value)
      else addSiblings(value)
    }
  }
  const addSiblings = ({ all }: Siblings) => {
    for (const sibling of all) {
      if (isScript(sibling)) addScript(sibling.script)
      else {
        if (sibling.element) add(sibling.element, sibling.start)
        if (sibling.inside) addSiblings(sibling.inside)
      }
    }
  }
  addScript(script)
  return elements
}
