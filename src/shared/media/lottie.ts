// What a Lottie animation is and needs, read from its file without drawing it.

import { invalidInput } from "../failure"
import { isRecord } from "../is-record"
import { counted } from "../numbers"
import { isEndlessAnimation } from "./endless-animation"

export interface LottieFacts {
  width: number
  height: number
  fps: number
  /** Its length in frames, not always a whole number. */
  frames: number
  /** In seconds. */
  duration: number
  /** Stored beside the file. */
  images: LottieImage[]
  /** That its texts use. */
  fonts: LottieFont[]
  /** Sentences about what will not show or sound. */
  warnings: string[]
}

export interface LottieImage {
  /** The player asks for the image by this name alone. */
  name: string
  /** From the file's folder; null when it leads out of it. */
  path: string | null
}

export interface LottieFont {
  name: string
  family: string
  style: string
  path: string | null
}

/** Larger files are not read as Lottie. */
export const MAX_LOTTIE_BYTES = 64 * 1024 * 1024

/** A layer that ends with the animation still shows this little before its end. */
const HOLD_FRAMES = 0.001

const TEXT_LAYER = 5
const AUDIO_LAYER = 6

interface Lottie extends Record<string, unknown> {
  fr: number
  w: number
  h: number
  layers: unknown[]
}

function looksLikeLottie(json: unknown): json is Lottie {
  return isRecord(json) && [json.fr, json.w, json.h].every(isNumber) && Array.isArray(json.layers)
}

/** Throws a sentence that says what is wrong with the file. */
export function readLottie(text: string): LottieFacts {
  const json = parse(text.replace(/^\uFEFF/, ""))
  if (!looksLikeLottie(json)) {
    throw invalidInput(
      "This JSON is not a Lottie animation: it needs numeric fr, w and h and a layers array at the top level.",
    )
  }
  const { fr, w, h, op } = json
  const ip = isNumber(json.ip) ? json.ip : 0
  const frames = isNumber(op) ? op - ip : Number.NaN
  if (!isSize(fr)) throw invalidInput(`The animation's frame rate fr is ${fr}; it must be above 0.`)
  if (!isSize(w) || !isSize(h)) throw invalidInput(`The animation's size is ${w}×${h}; w and h must be above 0.`)
  if (!isSize(frames)) {
    throw invalidInput(
      `The animation's op must be greater than its ip (they are ${op} and ${ip}), or it has no frames to play.`,
    )
  }
  if (isEndlessAnimation(json)) {
    throw invalidInput(
      "The animation shows more layers than can be drawn: its compositions hold each other too many times. Export it again with fewer copies.",
    )
  }
  const { expressions, audioLayers, fontNames } = survey(json)
  const images = imagesOf(json.assets)
  const warnings: string[] = []
  if (expressions > 0) {
    warnings.push(
      `${counted(expressions, "expression")} will not run, because the Lottie player draws each property's stored value. Bake them to keyframes.`,
    )
  }
  if (audioLayers > 0) warnings.push("The animation's audio layers stay silent. Add the sound as an <audio> element.")
  warnings.push(...sharedNames(images))
  return {
    width: w,
    height: h,
    fps: fr,
    frames,
    duration: frames / fr,
    images,
    fonts: [...fontNames].map((name) => fontOf(name, json.fonts)),
    warnings,
  }
}

/** The frame to draw `time` seconds behind the in point. Players draw what lies between two frames, too. */
export function lottieFrame(time: number, { fps, frames }: Pick<LottieFacts, "fps" | "frames">): number {
  return Math.max(0, Math.min(frames - HOLD_FRAMES, time * fps))
}

function parse(text: string): unknown {
  if (text.startsWith("PK")) {
    throw invalidInput("This is a .lottie archive. Unzip it and point src at the animation .json inside.")
  }
  try {
    return JSON.parse(text)
  } catch (error) {
    throw invalidInput(
      `The file is not valid JSON (${(error as Error).message}). Fix it or export the animation again.`,
    )
  }
}

/** Looks at every object of the file, those of precompositions included. */
function survey(json: Lottie) {
  const found = { expressions: 0, audioLayers: 0, fontNames: new Set<string>() }
  const reached: object[] = [json]
  for (const next of reached) {
    if (isRecord(next)) {
      if (isText(next.x)) found.expressions++
      if (next.ty === AUDIO_LAYER) found.audioLayers++
      if (next.ty === TEXT_LAYER) for (const name of fontNamesOf(next)) found.fontNames.add(name)
    }
    for (const value of Object.values(next)) if (typeof value === "object" && value !== null) reached.push(value)
  }
  return found
}

function fontNamesOf({ t }: Record<string, unknown>): string[] {
  const keyframes = isRecord(t) && isRecord(t.d) ? t.d.k : undefined
  const names = listOf(keyframes).map(({ s }) => (isRecord(s) ? s.f : undefined))
  return names.filter((name) => typeof name === "string")
}

function imagesOf(assets: unknown): LottieImage[] {
  return listOf(assets).flatMap(({ p: name, u: folder, layers }) => {
    const isBeside = isText(name) && !layers && !name.startsWith("data:")
    return isBeside ? [{ name, path: pathInside(folder, name) }] : []
  })
}

function sharedNames(images: LottieImage[]): string[] {
  const isTwin = ({ name, path }: LottieImage, i: number) =>
    images.slice(0, i).some((earlier) => earlier.name === name && earlier.path !== path)
  return images
    .filter(isTwin)
    .map(
      ({ name }) =>
        `Two images are named ${name}. The Lottie player asks for images by name alone, so both draw the same picture; rename one.`,
    )
}

function fontOf(name: string, fonts: unknown): LottieFont {
  const listed = listOf(isRecord(fonts) ? fonts.list : undefined).find(({ fName }) => fName === name)
  const { fFamily, fStyle, fPath } = listed ?? {}
  return {
    name,
    family: typeof fFamily === "string" ? fFamily : name,
    style: typeof fStyle === "string" ? fStyle : "",
    path: isText(fPath) ? pathInside("", fPath) : null,
  }
}

/** Null for a path that leads out of the file's folder: the file may come from anywhere. */
function pathInside(folder: unknown, name: string): string | null {
  const path = `${typeof folder === "string" ? folder : ""}${name}`.replaceAll("\\", "/")
  if (/^(\/|[a-z][a-z\d+.-]*:)/i.test(path)) return null
  const parts = path.split("/").filter((part) => part !== "" && part !== ".")
  return parts.length === 0 || parts.includes("..") ? null : parts.join("/")
}

const listOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])
const isText = (value: unknown): value is string => typeof value === "string" && value !== ""
const isNumber = (value: unknown): value is number => typeof value === "number"
const isSize = (value: number) => Number.isFinite(value) && value > 0
