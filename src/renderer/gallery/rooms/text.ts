// Words in many scripts and directions, and everything that a text can be painted with.
import type { Props, SceneNode } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"

/**
 * Makes an entry of a single text node. The caller builds the children once, while the text around
 * them is made anew at each call of `nodes`.
 */
function words(name: string, content: string, props: Props = {}, ...children: SceneNode[]): Entry {
  // `props` wins over these defaults, so an entry names only what differs. A width of 420 from x
  // 30 ends at 450.
  const all = { x: 30, y: 30, width: 420, fontSize: 44, color: "#ffffff", ...props }
  return { name, nodes: () => [node("text", all, content, ...children)] }
}

const right = { textAlign: "right" }
/**
 * With the default y of 30, a height of 210 ends at 240, which puts the middle at 135.
 */
const centred = { height: 210, textAlign: "center", textBaseline: "middle" }
/**
 * The gradient entry divides each index by 3, which gives the offsets 0, 1/3, 2/3 and 1. Another
 * number of colours needs another divisor: one less than their count.
 */
const rainbow = ["#f56565", "#ecc94b", "#48bb78", "#4299e1"]

/**
 * In "One word stands out", counted from 0, the range from 4 to 8 spans the letters 4 to 7,
 * "word". It has a fill, a size and a stroke of its own, apart from those of the whole text.
 */
export const text: Entry[] = [
  words("Latin", "A sunny day in the park, 3.5 hours long"),
  words("Arabic", "مرحبا بالعالم، هذا نص طويل يلتف على 123 سطر", right),
  // The app's own fonts alone look the same everywhere.
  {
    ...words("both directions", "مرحبا world (123) שלום and back", { ...right, fontFamily: "The Bold Font" }),
    isReference: true,
  },
  words("Hebrew", "שלום עולם (וגם word אחת) היום 24/7, נכון?", right),
  words("Hebrew in Latin", "They say שלום עולם and (חזר) 12 times", centred),
  words("emoji before Arabic", "😀 مرحبا world 👍🏽 كيف الحال", right),
  words("Chinese", "今天天气很好，所以我们去公园散步。明天也会是晴天！"),
  words("Thai", "วันนี้อากาศดีมากจึงออกไปเดินเล่นในสวนสาธารณะ"),
  words("Devanagari", "आज मौसम अच्छा है, इसलिए हम टहलने गए थे।"),
  words("emoji", "A day 🌞 with 👩‍👩‍👧 and 🇫🇷 👍🏽"),
  words("centred", "In the middle of its box", centred),
  words("bottom right", "At the lower right", { ...right, height: 210, textBaseline: "bottom" }),
  words("leading and letter spacing", "Room to breathe", { leading: 1.6, letterSpacing: 8, textCase: "upper" }),
  {
    ...words("background", "Words on a box of their own", {
      background: "#c53030",
      backgroundPadding: 14,
      backgroundRadius: 12,
    }),
    isReference: true,
  },
  {
    ...words(
      "ranges, stroke and shadow",
      "One word stands out",
      { fontSize: 64, fontWeight: 800 },
      node("stroke", { color: "#000000", width: 8, join: "round" }),
      node("shadow", { color: "#ed8936", blur: 8, offsetX: 6, offsetY: 6 }),
      node(
        "textRange",
        { start: 4, end: 8, fill: "#faf089", fontSize: 80 },
        node("stroke", { color: "#2b6cb0", width: 12 }),
      ),
    ),
    isReference: true,
  },
  words(
    "gradient",
    "From left to right",
    { fontSize: 64, fontWeight: 800 },
    node("linearGradientPaint", {}, ...rainbow.map((color, index) => node("colorStop", { offset: index / 3, color }))),
  ),
  {
    ...words(
      "picture",
      "Poured in",
      { fontSize: 88, fontWeight: 900, ...centred },
      node("imagePaint", { src: "photo.jpg" }),
    ),
    isReference: true,
  },
]
