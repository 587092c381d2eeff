import type { AST } from "toml-eslint-parser"
import { type ConfigFormat, valueAt } from "./format"

// An entry is a table of its own, found by the parser and cut out or added as lines.

const library = () => import("toml-eslint-parser")

export const toml: ConfigFormat = {
  async read(text, path) {
    const { getStaticTOMLValue, parseTOML } = await library()
    try {
      return valueAt(getStaticTOMLValue(parseTOML(text)), path)
    } catch {
      return undefined
    }
  },

  async write(text, path, entry) {
    const eol = text.includes("\r\n") ? "\r\n" : "\n"
    // Tables below the entry are settings that its owner added.
    const others = await without(text, path, (table) => table.length === path.length)
    const gap = others && (others.endsWith("\n") ? eol : eol + eol)
    const values = Object.entries(entry).map(([key, value]) => `${key} = ${JSON.stringify(value)}`)
    return others + gap + [`[${path.join(".")}]`, ...values, ""].join(eol)
  },

  remove: (text, path) => without(text, path, () => true),
}

type Key = readonly (string | number)[]

/** The text without the entry, however it is written, and without those of its tables that are to go. */
async function without(text: string, path: Key, goes: (table: Key) => boolean): Promise<string> {
  const doomed = (await partsOf(text, path)).filter(({ key, node }) => {
    if (startsWith(key, path)) return node.type === "TOMLKeyValue" || goes(key)
    if (startsWith(path, key)) throw new Error(`has all of "${key.join(".")}" in one value`)
    return false
  })
  return doomed.reduceRight((rest, { node: { range } }) => {
    const nextLine = rest.indexOf("\n", range[1]) + 1
    // The blank line before it goes too, or each new registration would add one.
    const before = rest.slice(0, range[0]).replace(/(?<=\n)\r?\n[ \t]*$|[ \t]+$/, "")
    return before + (nextLine ? rest.slice(nextLine) : "")
  }, text)
}

/** The tables of the entry and all values outside them, each with its full key, in their order. */
async function partsOf(text: string, path: Key): Promise<{ key: Key; node: AST.TOMLTable | AST.TOMLKeyValue }[]> {
  const { getStaticTOMLValue, parseTOML } = await library()
  const valueIn = (table: Key) => (node: AST.TOMLKeyValue) => ({
    key: [...table, ...getStaticTOMLValue(node.key)],
    node,
  })
  try {
    return parseTOML(text).body[0].body.flatMap((node) => {
      if (node.type === "TOMLKeyValue") return valueIn([])(node)
      if (startsWith(node.resolvedKey, path)) return { key: node.resolvedKey, node }
      return node.body.map(valueIn(node.resolvedKey))
    })
  } catch {
    throw new Error("is not valid TOML")
  }
}

const startsWith = (key: Key, start: Key) => start.every((name, i) => key[i] === name)
