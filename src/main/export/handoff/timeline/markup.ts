// Names and paths are whatever people and projects make them; all of it goes into documents through here.

import { escapeMarkup, writableInXml } from "../../../../shared/text/escape-markup"

type Value = string | number

/** ` id="r1" width="1920"`, without the absent ones. */
export function attributes(values: Record<string, Value | undefined>): string {
  return Object.entries(values)
    .filter((entry): entry is [string, Value] => entry[1] !== undefined)
    .map(([name, value]) => ` ${name}="${escapeXml(value)}"`)
    .join("")
}

/** An element with text in it. */
export function field(tag: string, value: Value): string {
  return `<${tag}>${escapeXml(value)}</${tag}>`
}

/** An element with others in it, on one line. */
export function group(tag: string, ...elements: string[]): string {
  return `<${tag}>${elements.join("")}</${tag}>`
}

function escapeXml(value: Value): string {
  return escapeMarkup(writableInXml(String(value))).replaceAll('"', "&quot;")
}
