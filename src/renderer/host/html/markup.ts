// Writes the elements below an `html` element or an `htmlPaint` as markup.

import type { Props, SceneNode } from "../../../runtime/scene/node"
import { DECORATION_TAGS } from "../../../shared/source/tags"
import { escapeMarkup } from "../../../shared/text/escape-markup"

/**
 * Two functions call each other down the tree: one joins a node's children, the other writes a tag
 * and its attributes, then asks for what is inside. A flag passed along tells whether the walk is
 * within a drawing, which decides if decoration tags are dropped. Nothing is kept between calls.
 */
const VOID_TAGS = new Set([
  "area",
  "base",
  "br",
  "col",
  "embed",
  "hr",
  "img",
  "input",
  "link",
  "meta",
  "source",
  "track",
  "wbr",
])

const UNITLESS = new Set([
  "opacity",
  "z-index",
  "font-weight",
  "line-height",
  "flex",
  "flex-grow",
  "flex-shrink",
  "order",
  "zoom",
  "scale",
])

/** The markup is as the project wrote it: it is safe nowhere before it has been cleaned. */
export function serializeHtml(node: SceneNode, isInSvg = false): string {
  return node.children
    .filter(({ tag }) => isInSvg || !DECORATION_TAGS.has(tag)) // SVG has masks of its own
    .map((child) => (child.isText ? escapeMarkup(child.text) : element(child, isInSvg)))
    .join("")
}

function element(node: SceneNode, isInSvg: boolean): string {
  const { tag, props } = node
  const start = `<${tag}${attributes(props)}`
  // Returns before any content is looked at, so children of a void tag are dropped.
  if (VOID_TAGS.has(tag)) return `${start}/>`
  // `innerHTML` wins over `textContent`, and either wins over the children, even when it is null
  // and leaves the element empty. Inside `foreignObject` the content counts as HTML again, so
  // decorations are dropped there.
  const content =
    props.innerHTML !== undefined
      ? String(props.innerHTML ?? "")
      : props.textContent !== undefined
        ? escapeMarkup(String(props.textContent ?? ""))
        : serializeHtml(node, (isInSvg || tag === "svg") && tag !== "foreignObject")
  return `${start}>${content}</${tag}>`
}

function attributes({ innerHTML, textContent, class: own, className, classList, style, ...others }: Props): string {
  const written = { class: classNames(own, className, classList), style: styleText(style), ...others }
  return Object.entries(written)
    .filter(([name, value]) => !name.startsWith("__") && isSet(value) && typeof value !== "function")
    .map(([name, value]) => ` ${name}="${escapeMarkup(String(value)).replaceAll('"', "&quot;")}"`)
    .join("")
}

function classNames(...sources: unknown[]): string | undefined {
  const names = sources.filter(isSet).flatMap((source) =>
    typeof source === "object"
      ? Object.entries(source)
          .filter(([, isOn]) => isOn)
          .map(([name]) => name)
      : [String(source)],
  )
  // With undefined the attribute is left out, instead of standing there empty.
  return names.length > 0 ? names.join(" ") : undefined
}

function styleText(style: unknown): unknown {
  if (!isSet(style) || typeof style !== "object") return style
  return Object.entries(style)
    .filter(([, value]) => isSet(value))
    .map(([name, value]) => {
      // `marginTop` becomes `margin-top`, while custom properties keep their capitals, because CSS
      // tells `--Gap` from `--gap`.
      const property = name.startsWith("--") ? name : name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)
      // Looked up by the hyphenated name, so `zIndex: 2` gives `z-index:2`, but `width: 10` gives
      // `width:10px`.
      const unit = typeof value === "number" && !UNITLESS.has(property) ? "px" : ""
      return `${property}:${value}${unit}`
    })
    .join(";")
}

/**
 * Zero and the empty string count as set, so `opacity: 0` is still written.
 */
const isSet = (value: unknown): value is NonNullable<unknown> =>
  value !== undefined && value !== null && value !== false
