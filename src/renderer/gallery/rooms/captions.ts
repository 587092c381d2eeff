// Each look of the captions while one sentence is being said.
import { CAPTION_PRESETS } from "../../../runtime/captions/presets"
import type { Transcript } from "../../../runtime/captions/transcript"
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"

const words = "Today the weather is lovely, so we walk slowly through the park"
  .split(" ")
  .map((text, index) => ({ text, start: index * 0.4, end: index * 0.4 + 0.35 }))
const transcript: Transcript = { segments: [{ text: "", words }] }

const REFERENCES = ["punch", "spotlight", "stark"]

export const captions: Entry[] = Object.keys(CAPTION_PRESETS).flatMap((preset) =>
  [0.5, 1.3, 2.7].map((time) => ({
    name: `${preset} at ${time} s`,
    time,
    // Captions are made for full frames: a smaller one shows them larger.
    scene: { width: 960, height: 540 },
    scale: 0.5,
    nodes: () => [
      node("image", { src: "photo.jpg", width: 960, height: 540 }),
      node("captions", { preset, words: transcript }),
    ],
    isReference: time === 1.3 && REFERENCES.includes(preset),
  })),
)
