// What an `@inspect` comment asks for: the control that changes the constant below it.

import { CONTROL_TYPES, type InspectControl } from "../../../shared/source/inspect-control"

export type Annotation = Pick<InspectControl, "type" | "min" | "max" | "step" | "options" | "group"> & {
  label?: string
}

/** Reads a comment's text; a slip in it fails with a sentence for its author. */
export function parseAnnotation(comment: string): Annotation {
  const text = comment
    .slice(comment.indexOf("@inspect") + "@inspect".length)
    .replace(/^\s*\*/gm, " ")
    .trim()
  const word = /^\S*/.exec(text)![0]
  const type = CONTROL_TYPES.find((name) => name === word)
  if (!type) throw new Error(`@inspect needs a control type: one of ${CONTROL_TYPES.join(", ")}`)

  const annotation: Annotation = { type }
  const given = readOptions(text.slice(word.length))
  for (const [key, value] of given) setOption(annotation, key, value)
  if (given.has("path") && given.has("label")) {
    throw new Error(`@inspect: "path" already names the label — drop "label"`)
  }
  if (type === "select" && (annotation.options?.length ?? 0) < 2) {
    throw new Error(`@inspect: a select needs options to choose between, as options="a,b,c"`)
  }
  return annotation
}

function readOptions(text: string): Map<string, string> {
  const given = new Map<string, string>()
  const option = /\s+(\w+)=(?:"([^"]*)"|([^\s"]\S*))(?=\s|$)/y
  let end = 0
  for (let found = option.exec(text); found; found = option.exec(text)) {
    const [, key = "", quoted, plain] = found
    if (given.has(key)) throw new Error(`@inspect: "${key}" is given twice`)
    given.set(key, quoted ?? plain ?? "")
    end = option.lastIndex
  }
  const rest = text.slice(end).trim()
  if (rest) throw new Error(`@inspect: cannot read "${rest}" — options are written as key=value`)
  return given
}

function setOption(annotation: Annotation, key: string, value: string): void {
  switch (key) {
    case "min":
    case "max":
    case "step":
      if (annotation.type !== "number") throw new Error(`@inspect: "${key}" only applies to a number`)
      if (!value.trim() || !Number.isFinite(Number(value))) {
        throw new Error(`@inspect: "${key}" must be a number, not "${value}"`)
      }
      annotation[key] = Number(value)
      break
    case "options":
      if (annotation.type !== "select") throw new Error(`@inspect: "options" only applies to a select`)
      annotation.options = parts(value, ",")
      break
    case "path": {
      const folders = parts(value, "/")
      const label = folders.pop()
      if (label) annotation.label = label
      if (folders.length > 0) annotation.group = folders.join(" / ")
      break
    }
    case "label":
      annotation.label = value
      break
    default:
      throw new Error(`@inspect: unknown option "${key}"`)
  }
}

function parts(text: string, separator: string): string[] {
  return text
    .split(separator)
    .map((part) => part.trim())
    .filter(Boolean)
}

/** A constant's name as a label: `boxSize` reads "Box Size". */
export function prettify(name: string): string {
  const words = name.replace(/([a-z\d])([A-Z])/g, "$1 $2").replace(/[_-]+/g, " ")
  return words.charAt(0).toUpperCase() + words.slice(1)
}
