// Colours that tell clips, lanes and files apart.

const CLIP_COLORS: Readonly<Record<string, string>> = {
  video: "#1c5273",
  image: "#2b6a6e",
  audio: "#35550f",
  text: "#5e4a91",
  captions: "#7c4170",
  rect: "#4c4f55",
  group: "#2f5f7a",
  html: "#2b6a6e",
  surface: "#2b6a6e",
  adjustmentLayer: "#4c4f55",
  sequence: "#2f5f7a",
}

/** A video's sound has the colour of its picture. */
export const clipColor = (tag: string) => (Object.hasOwn(CLIP_COLORS, tag) ? CLIP_COLORS[tag]! : "#475569")

/** What a lane can be tinted with. Its state keeps the colour and not the name. */
export const LANE_TINTS = [
  { name: "Violet", color: "#380ea7" },
  { name: "Iris", color: "#1d4a64" },
  { name: "Caribbean", color: "#355418" },
  { name: "Lavender", color: "#6b1c82" },
  { name: "Cerulean", color: "#23535a" },
  { name: "Forest", color: "#404a11" },
  { name: "Rose", color: "#801836" },
  { name: "Mango", color: "#803f17" },
] as const

/** One for each file whose frames show more than once. */
export const DUPLICATE_COLORS = [
  "#e84a4a",
  "#3d9be9",
  "#4cc25a",
  "#f2c22e",
  "#b05ce0",
  "#f08a2c",
  "#2cd4c8",
  "#ec5eb0",
  "#9acd32",
  "#f5f5f5",
] as const
