// HTML as the app lays it out.

import type { Props, SceneNode } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import { htmlImage, htmlPending } from "../../host/html/html-layer"
import type { Entry } from "../entry"

/**
 * Serves as the frame of the node and as the size at which its picture is made. The two have to
 * agree, or the picture would be stretched into its box.
 */
const FRAME = { x: 40, y: 35, width: 400, height: 200 }
/**
 * The entry's time and the time of the HTML must be the same too. In the animation that lasts 2 s,
 * the first box is halfway at this time, at 160px and 90deg. The second starts 0.5 s later and is
 * a quarter of the way, at 80px and 45deg.
 */
const TIME = 1

/**
 * Called twice for each drawing: by prepare to set the work off, and by the media provider to get
 * the result. Both calls have to pass the same arguments, so the size the provider hands over is
 * ignored in favour of the frame.
 */
const picture = (html: SceneNode) =>
  htmlImage(
    html,
    FRAME.width,
    FRAME.height,
    () => null,
    () => {},
    TIME,
  )

function page(name: string, style: string, ...children: SceneNode[]): Entry {
  return {
    name,
    time: TIME,
    nodes: () => [node("html", FRAME, node("style", {}, style), ...children)],
    // The scene is drawn in one go and can't wait for HTML, so the picture has to be ready before
    // that. Each page holds exactly one html node, the first one found here.
    prepare: async (scene) => {
      const html = scene.childrenOf("html")[0]!
      // What this call returns is dropped. It is made so that there is something pending to wait
      // for in the next line; when drawing asks again, the picture is there.
      picture(html)
      await htmlPending(html)
    },
    media: { html: picture },
  }
}

/**
 * Children may be plain strings as well as nodes, which lets text and inline elements be mixed as
 * in real markup.
 */
const el = (tag: string, props: Props = {}, ...children: (SceneNode | string)[]) => node(tag, props, ...children)

/**
 * The bars of the chart stand on y = 180: the first is 60 high and starts at y = 120. They are 75
 * apart and 50 wide, so the fifth ends at x = 370, within the 400 of the view box. Gradient and
 * shadow are found by their ids, which tests references inside the markup.
 */
export const html: Entry[] = [
  page(
    "a card",
    `.card { box-sizing: border-box; height: 100%; padding: 24px; border-radius: 24px; color: #fff;
       background: linear-gradient(120deg, #4c51bf, #d53f8c); display: grid; align-content: space-between }
     h1 { margin: 0; font-size: 34px; letter-spacing: -0.02em }
     ul { display: flex; gap: 10px; margin: 0; padding: 0; list-style: none }
     li { padding: 6px 14px; border-radius: 99px; background: #fff3; backdrop-filter: blur(4px) }`,
    el(
      "div",
      { class: "card" },
      el("h1", {}, "Twelve ways to cut"),
      el("p", {}, "Text in ", el("b", {}, "bold"), ", ", el("i", {}, "italic"), " and ", el("u", {}, "underlined")),
      el("ul", {}, el("li", {}, "J cut"), el("li", {}, "L cut"), el("li", {}, "Match")),
    ),
  ),
  page(
    "a chart",
    "text { font: 600 14px Inter; fill: #e2e8f0 }",
    el("svg", {
      viewBox: "0 0 400 200",
      innerHTML: `<defs><linearGradient id="g" x2="0" y2="1"><stop stop-color="#38b2ac"/><stop offset="1" stop-color="#2c5282"/></linearGradient>
        <filter id="s"><feDropShadow dy="4" stdDeviation="4"/></filter><rect id="bar" width="50" fill="url(#g)" rx="6" filter="url(#s)"/></defs>
        ${[60, 90, 140, 110, 170].map((height, i) => `<rect x="${20 + i * 75}" y="${180 - height}" width="50" height="${height}" rx="6" fill="url(#g)" filter="url(#s)"/><text x="${32 + i * 75}" y="196">Q${i + 1}</text>`).join("")}`,
    }),
  ),
  page(
    "an animation after a second",
    `@keyframes come { from { translate: 0; rotate: 0deg } to { translate: 320px; rotate: 180deg } }
     p { width: 80px; height: 80px; margin: 0 0 10px; background: #ed8936; border-radius: 16px 0; animation: come 2s linear both }
     p + p { animation-delay: 0.5s; background: #4299e1 }`,
    el("p"),
    el("p"),
  ),
  page(
    "a form",
    "form, div { font: 16px Inter; color: #e2e8f0; display: grid; gap: 10px } input, select, button { font: inherit; padding: 6px }",
    el(
      "div",
      {},
      el("label", {}, "Name ", el("input", { value: "Ada" })),
      el("label", {}, el("input", { type: "checkbox", checked: true }), " Remember me"),
      el("progress", { value: 0.6 }),
      el("button", {}, "Send"),
    ),
  ),
]
