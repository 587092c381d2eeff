// The words of a `<text>` or `<captions>` element, laid out as its props say.
import { keyframed } from "../animation/keyframes"
import type { CaptionFrame } from "../captions/frame"
import { numberOr } from "../prop-numbers"
import type { Props, SceneNode } from "../scene/node"
import { layoutText, type TextLayout } from "./layout"
import type { TextContext, TextStyle } from "./style"

/** A text element at a time on its source clock. The host measures with it what isn't on screen. */
export function measureText(context: TextContext, node: SceneNode, local = 0): TextLayout {
  return layoutElement(context, node, keyframed(node, local), local)
}

/** `content` is what shows now, which an animation may hold back in part. */
export function layoutElement(
  context: TextContext,
  node: SceneNode,
  props: Readonly<Props>,
  local: number,
  content = node.textContent(),
): TextLayout {
  const ranges = node.childrenOf("textRange").filter((range) => !range.props.hidden)
  return layoutText(
    context,
    content,
    textStyleOf(props),
    ranges.map((range) => [range, keyframed(range, local)]),
    {
      width: numberOr(props.width, 0),
      height: numberOr(props.height, 0),
      textAlign: props.textAlign,
      textBaseline: props.textBaseline,
      leading: numberOr(props.leading, 1),
    },
  )
}

export function layoutCaption(context: TextContext, caption: CaptionFrame, content = caption.text): TextLayout {
  const { style, color, ranges, ...box } = caption
  return layoutText(
    context,
    content,
    { ...style, color },
    ranges.map(({ start, end, props }) => [{ children: [] }, { start, end, ...props }]),
    box,
  )
}

function textStyleOf(props: Readonly<Props>): TextStyle {
  const { fontFamily, fontWeight, fontStyle, textCase, color, fill } = props
  return {
    fontFamily: textOr(fontFamily, "Inter").trim() || "Inter",
    fontSize: Math.round(numberOr(props.fontSize, 16)),
    fontWeight: typeof fontWeight === "number" ? fontWeight : textOr(fontWeight, "400"),
    fontStyle: textOr(fontStyle, "normal"),
    letterSpacing: numberOr(props.letterSpacing, 0),
    textCase: textOr(textCase, "original"),
    color: textOr(color || fill, "") || undefined,
  }
}

function textOr(value: unknown, fallback: string): string {
  return typeof value === "string" ? value : fallback
}
