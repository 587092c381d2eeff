// Draws the scenes of `bench/draw.ts` over and over, each in turn with the bare canvas calls that it can't do without.

import { loadBundledFonts } from "../../src/renderer/fonts/load"
import { onGpu } from "../../src/renderer/gallery/gpu"
import type { Transcript } from "../../src/runtime/captions/transcript"
import { drawScene } from "../../src/runtime/draw/draw-scene"
import type { MediaProvider } from "../../src/runtime/draw/media-provider"
import { gradeUniforms } from "../../src/runtime/grade/uniforms"
import type { SceneNode } from "../../src/runtime/scene/node"
import { mount, node } from "../../src/runtime/scene/test-tree"
import { resolveWorld } from "../../src/runtime/timing/resolve"

/** A grade takes long where the GPU is only imitated. */
const ROUNDS = { most: 100, least: 5, ms: 5000 }
const FRAME = { width: 1920, height: 1080 }

interface Subject {
  /**
   * A function rather than a list: each measurement gets fresh nodes, and GRADE, which is declared
   * further down, is not touched until it exists.
   */
  nodes: () => SceneNode[]
  /** The same frame without a composition. */
  bare: (ctx: CanvasRenderingContext2D, picture: HTMLImageElement) => void
}

/**
 * Two rows of five. Index 7 lands in column 2 of row 1, at x 780 and y 560. The last column starts
 * at 1540, so a picture 360 wide ends at 1900, just inside the frame.
 */
const PLACES = Array.from({ length: 10 }, (_, i) => ({ x: 20 + (i % 5) * 380, y: 60 + Math.floor(i / 5) * 500 }))
const PICTURE = { width: 360, height: 203 }
const WORDS = "Ten plain words"

/**
 * Half a second for each word: the third runs from 1 to 1.5 s, so the frame drawn at second 1
 * falls right at its start.
 */
const SPEECH: Transcript = {
  segments: [{ text: WORDS, words: WORDS.split(" ").map((text, i) => ({ text, start: i * 0.5, end: i * 0.5 + 0.5 })) }],
}

const SUBJECTS: Record<string, Subject> = {
  plain: {
    nodes: () => [
      ...PLACES.map((place) => node("image", { ...place, ...PICTURE, src: "picture" })),
      ...PLACES.map(({ x, y }) => node("text", { x, y: y + 240, fontSize: 48, fill: "#ffffff" }, WORDS)),
    ],
    bare(ctx, picture) {
      for (const { x, y } of PLACES) ctx.drawImage(picture, x, y, PICTURE.width, PICTURE.height)
      ctx.fillStyle = "#ffffff"
      ctx.font = '400 48px "Inter"'
      ctx.textBaseline = "top"
      for (const { x, y } of PLACES) ctx.fillText(WORDS, x, y + 240)
    },
  },
  captions: {
    nodes: () => [node("video", { ...FRAME, src: "picture" }), node("captions", { preset: "spotlight" })],
    bare(ctx, picture) {
      ctx.drawImage(picture, 0, 0, FRAME.width, FRAME.height)
      ctx.fillStyle = "#ffffff"
      ctx.font = '700 80px "Montserrat"'
      ctx.textAlign = "center"
      ctx.fillText(WORDS, FRAME.width / 2, 900)
      // The context is shared by all rounds and both ways of drawing, so a centred alignment left
      // behind would carry over into the next frame.
      ctx.textAlign = "left"
    },
  },
  graded: {
    nodes: () => [node("video", { ...FRAME, src: "picture" }, GRADE)],
    bare(ctx, picture) {
      // The shader is given a canvas as its source, so the picture is copied there first. That
      // copy is part of the bare cost.
      beneath.drawImage(picture, 0, 0, FRAME.width, FRAME.height)
      const run = { ...FRAME, source: beneath.canvas, time: 1, sourceTime: 1, duration: 1, uniforms: UNIFORMS }
      ctx.drawImage(onGpu.media!.shader!(GRADE, run) as CanvasImageSource, 0, 0)
    },
  },
}

const GRADE = node("colorGrade", { look: "warmFilm", contrast: 20, vignetteAmount: -2, hsl: true, hslSaturation: 150 })
const UNIFORMS = gradeUniforms(GRADE.props)
const beneath = new OffscreenCanvas(FRAME.width, FRAME.height).getContext("2d")!

export const drawPage = {
  subjects: () => Object.keys(SUBJECTS),

  /** Milliseconds per frame. */
  async measure(name: string): Promise<{ drawn: number; bare: number }> {
    // The name has to be one that subjects() lists; any other fails here, on taking undefined
    // apart.
    const { nodes, bare } = SUBJECTS[name]!
    await loadBundledFonts()
    const picture = new Image()
    picture.src = URL.createObjectURL(await noise(1280, 720).convertToBlob())
    // Waits for the decoded picture, so that neither loading nor decoding falls into the first
    // timed frame.
    await picture.decode()
    // Every source and every time gets the same picture, so no video decoding is measured. The
    // GPU's own entries are spread last and win over these where both have one.
    const media: MediaProvider = {
      info: () => ({}),
      image: () => picture,
      frame: () => picture,
      transcript: () => SPEECH,
      html: () => null,
      ...onGpu.media,
    }
    const scene = node("scene", { ...FRAME, fill: "#1a202c" }, ...nodes())
    const stage = node("stage", {}, scene)
    mount(stage)
    // The preparation is awaited ahead of the loop and stays out of the timings, as do the spans
    // resolved next, which every drawn frame reuses.
    await onGpu.prepare!(scene)
    const spans = resolveWorld(stage, media)
    const ctx = Object.assign(document.createElement("canvas"), FRAME).getContext("2d")!
    const frames = {
      drawn: () => drawScene(ctx, scene, 1, { media, spans, scale: 1 }),
      bare: () => {
        ctx.fillStyle = "#1a202c"
        ctx.fillRect(0, 0, FRAME.width, FRAME.height)
        bare(ctx, picture)
      },
    }
    const times = { drawn: [] as number[], bare: [] as number[] }
    const end = performance.now() + ROUNDS.ms
    // Rounds -3 to -1 warm up and are not recorded, though they use up the five seconds too. After
    // that at least 5 rounds count, however slow, and at most 100. At 2 s a round the time is gone
    // after the warm-up, and rounds 0 to 4 still run.
    for (let round = -3; round < ROUNDS.least || (round < ROUNDS.most && performance.now() < end); round++) {
      // Both ways take turns within a round, so a slow spell of the machine touches both alike.
      for (const way of ["drawn", "bare"] as const) {
        const start = performance.now()
        frames[way]()
        // The canvas draws nothing until somebody looks.
        ctx.getImageData(0, 0, 1, 1)
        if (round >= 0) times[way].push(performance.now() - start)
      }
    }
    // Takes the value a quarter of the way up the sorted times: index 25 of 100, or index 1 of 5,
    // the second fastest.
    return { drawn: undisturbed(times.drawn), bare: undisturbed(times.bare) }
  },
}

// Names inside a module can't be reached by script evaluated in the page, so the object is put on
// the global scope as well.
Object.assign(globalThis, { page: drawPage })

/** What a round takes when other programs leave the machine alone: a quarter of them are faster. */
const undisturbed = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 2]!

/**
 * Nothing here is random, so each run gets the same picture. Fixed steps scatter the rectangles,
 * wrapped by the remainder: number 5 has hue 235 and sits at x 275, y 145 on a canvas of 1280 by
 * 720. Those near the right or bottom edge are cut off.
 */
function noise(width: number, height: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const ctx = canvas.getContext("2d")!
  for (let i = 0; i < 500; i++) {
    ctx.fillStyle = `hsl(${(i * 47) % 360} 80% 50%)`
    ctx.fillRect((i * 311) % width, (i * 173) % height, 90, 60)
  }
  return canvas
}
