// The looks a `<captions>` element can have. Each puts a few words at a time into a box of fixed size.
import { writtenNumber } from "../prop-numbers"
import type { GroupRule } from "./groups"

export type CaptionPreset = {
  font: { fontFamily: string; fontWeight: string; fontSize: number }
  textAlign: "left" | "center"
  textBaseline: "top" | "middle"
  textCase: "original" | "upper"
  leading: number
  width: number
  height: number
  /** Left edge of the box; centred without one. */
  x?: number
  valign: "center" | "bottom"
  group: GroupRule
}

const centred = { textAlign: "center", textBaseline: "middle", textCase: "original", valign: "center" } as const
const font = (fontFamily: string, fontWeight: string, fontSize: number) => ({ fontFamily, fontWeight, fontSize })

/** In the order in which people choose from them. */
export const CAPTION_PRESETS = {
  classic: {
    ...centred,
    font: font("Inter", "600", 62),
    leading: 1,
    width: 600,
    height: 100,
    group: { seconds: 0.2 },
  },
  whisper: {
    ...centred,
    font: font("Montserrat", "400", 40),
    leading: 1.4,
    width: 1000,
    height: 100,
    valign: "bottom",
    group: { seconds: 2 },
  },
  cascade: {
    ...centred,
    font: font("Inter", "300", 50),
    textAlign: "left",
    textBaseline: "top",
    leading: 1.2,
    width: 800,
    height: 200,
    x: 100,
    valign: "bottom",
    group: { characters: 50 },
  },
  spotlight: {
    ...centred,
    font: font("The Bold Font", "500", 70),
    leading: 1,
    width: 700,
    height: 100,
    group: { characters: 10 },
  },
  paper: {
    ...centred,
    font: font("Montserrat", "300", 50),
    leading: 0.9,
    width: 700,
    height: 200,
    group: { characters: 18 },
  },
  punch: {
    ...centred,
    font: font("The Bold Font", "500", 62),
    textCase: "upper",
    leading: 1,
    width: 700,
    height: 200,
    group: { characters: 18 },
  },
  stark: {
    ...centred,
    font: font("Figtree", "800", 70),
    textCase: "upper",
    leading: 1,
    width: 700,
    height: 100,
    group: { seconds: 0.2 },
  },
} as const satisfies Record<string, CaptionPreset>

export type CaptionPresetName = keyof typeof CAPTION_PRESETS

/** What a preset draws with unless the element says otherwise: the host loads these before it draws. */
export const CAPTION_FAMILIES: readonly string[] = [
  ...new Set(Object.values(CAPTION_PRESETS).map((preset) => preset.font.fontFamily)),
]

/** The preset that the element names; classic when it names none. */
export function presetName(props: Record<string, unknown>): CaptionPresetName {
  const name = props.preset
  return typeof name === "string" && Object.hasOwn(CAPTION_PRESETS, name) ? (name as CaptionPresetName) : "classic"
}

export type CaptionBox = { x: number; y: number; width: number; height: number }

/** Space between a box at the top or bottom and the parent's edge. */
const MARGIN = 100

/** Where the captions stand in their parent: the element's own numbers win over the preset's. */
export function captionBox(props: Record<string, unknown>, parentWidth: number, parentHeight: number): CaptionBox {
  const preset: CaptionPreset = CAPTION_PRESETS[presetName(props)]
  const width = positive(props.width) ?? preset.width
  const height = positive(props.height) ?? preset.height
  const middle = (parentWidth - width) / 2
  const x = writtenNumber(props.x) ?? (writtenNumber(props.width) === undefined ? (preset.x ?? middle) : middle)
  return {
    x,
    y: writtenNumber(props.y) ?? top(props.verticalAlign || preset.valign, parentHeight, height),
    width,
    height,
  }
}

function top(place: unknown, parentHeight: number, height: number): number {
  if (place === "top") return MARGIN
  return place === "bottom" ? parentHeight - height - MARGIN : (parentHeight - height) / 2
}

export function positive(value: unknown): number | undefined {
  const number = writtenNumber(value)
  return number !== undefined && number > 0 ? number : undefined
}
