// The page in which the media provider is tested: compositions from a few words, and what their pictures look like.

import { drawScene } from "../../../runtime/draw/draw-scene"
import type { Props, SceneNode } from "../../../runtime/scene/node"
import { mount, node } from "../../../runtime/scene/test-tree"
import type { World } from "../../../runtime/scene/world"
import { resolveWorld } from "../../../runtime/timing/resolve"
import { previewMix } from "../sound/preview-mix"
import { BrowserMedia } from "./browser-media"

/** An element: its tag, its props and what is in it. */
export type Written = [tag: string, props: Props, ...children: (Written | string)[]]

let media: BrowserMedia
let world: World
let changes = 0

/** What is on show while the next build gets ready. */
let last: BrowserMedia | undefined

/** Shows a scene that holds these elements, on a frame of that size. */
export function open(elements: Written[], { isLive = false, isNextBuild = false, width = 64, height = 36 } = {}): void {
  const lastRoot = world?.root
  last = media
  world = mount(build(["stage", {}, ["scene", { id: "main", width, height }, ...elements]]))
  changes = 0
  media = new BrowserMedia(
    () => "test",
    () => changes++,
    () => {},
  )
  media.live = isLive
  if (isNextBuild) media.follow(last, lastRoot, world.root)
  else takeOver()
}

/** Puts the next build on show. */
export function takeOver(): void {
  media.takeOver()
  last?.pauseAll()
  last?.dispose()
}

export const lastInfo = (src: string) => last!.info(src)

export function close(): void {
  media.dispose()
}

function build([tag, props, ...children]: Written): SceneNode {
  return node(tag, props, ...children.map((child) => (typeof child === "string" ? child : build(child))))
}

const spans = () => resolveWorld(world.stage, media)
const scene = () => world.scenes()[0]!

/** What is known of the files once all are read. */
export async function settled() {
  await media.settle(world.root)
  const { errors, warnings, generations, version } = media
  return { errors: [...errors], warnings: [...warnings], generations, version, changes }
}

/** What is wrong with the scene's files, once all were looked into. */
export async function problems() {
  await media.settle(world.root)
  await Promise.all(
    scene()
      .childrenOf("captions")
      .map((node) => media.transcriptSettled(node)),
  )
  await media.inspect(world.root)
  return Object.fromEntries(media.errors)
}

export const info = (src: string) => media.info(src)
export const refresh = () => media.refreshFiles()

/** When the elements of the scene play. */
export const playTimes = () =>
  scene()
    .nodeChildren()
    .map((node) => [spans().get(node)?.start, spans().get(node)?.end])

/** Waits for the words of the scene's captions. */
export async function words(): Promise<(string | null)[]> {
  await Promise.all(captions().map((node) => media.transcriptSettled(node)))
  return wordsNow()
}

export const wordsNow = (): (string | null)[] =>
  captions().map(
    (node) =>
      media
        .transcript(node)
        ?.segments.map(({ text }) => text)
        .join(" ") ?? null,
  )

const captions = () => scene().childrenOf("captions")

export type Rgb = [red: number, green: number, blue: number]

/** The colours at these places of the frame, each given as shares of its width and height. */
export async function exactFrame(time: number, places: [number, number][] = [[0.5, 0.5]]): Promise<Rgb[]> {
  await media.settle(world.root)
  await media.prepare(scene(), time, spans())
  return draw(time, places)
}

let picture: OffscreenCanvasRenderingContext2D

export function draw(time: number, places: [number, number][] = [[0.5, 0.5]]): Rgb[] {
  const { width, height } = scene().props as { width: number; height: number }
  if (picture?.canvas.width !== width || picture.canvas.height !== height) {
    picture = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true })!
  }
  picture.clearRect(0, 0, width, height)
  drawScene(picture, scene(), time, { media, spans: spans(), scale: 1 })
  return places.map(([x, y]) => {
    const { data } = picture.getImageData(Math.floor(x * width), Math.floor(y * height), 1, 1)
    return Array.from(data.subarray(0, 3)) as Rgb
  })
}

/** Draws frame after frame as an export does. */
export async function exportFrames(times: number[], fps: number, job = "job"): Promise<Rgb[]> {
  Object.assign(media, { exportKey: job, exportFps: fps })
  const frames: Rgb[] = []
  for (const time of times) frames.push((await exactFrame(time))[0]!)
  return frames
}

const elements: HTMLMediaElement[] = []
const createElement = document.createElement.bind(document)
document.createElement = ((tag: string) => {
  const element = createElement(tag)
  if (element instanceof HTMLMediaElement) elements.push(element)
  return element
}) as typeof document.createElement
globalThis.Audio = class {
  constructor() {
    // biome-ignore lint/correctness/noConstructorReturn: it stands in for the browser's own
    return document.createElement("audio")
  }
} as unknown as typeof Audio

/** The media elements that still have a file, the oldest first. */
export function loaded() {
  return elements
    .filter((element) => element.hasAttribute("src"))
    .map(({ tagName, paused, muted, currentTime, playbackRate }) => {
      return { tag: tagName.toLowerCase(), paused, muted, currentTime, playbackRate }
    })
}

export interface PlayedFrame {
  time: number
  colour: Rgb
  elements: ReturnType<typeof loaded>
}

/** Plays the scene as the editor does, again and again with a loop, and tells what was on each frame. */
export async function play(from: number, to: number, loop?: [number, number]): Promise<PlayedFrame[]> {
  await media.settle(world.root)
  previewMix.resume()
  media.playing = true
  const frames: PlayedFrame[] = []
  const start = performance.now()
  for (let played = from; played < to; played = from + (performance.now() - start) / 1000) {
    const time = loop ? loop[0] + ((played - loop[0]) % (loop[1] - loop[0])) : played
    media.syncAudio(scene(), time, spans(), true, () => "A1", loop)
    frames.push({ time, colour: draw(time)[0]!, elements: loaded() })
    await new Promise(requestAnimationFrame)
  }
  media.playing = false
  media.pauseAll()
  previewMix.suspend()
  return frames
}

/** Has the editor's playhead rest at a time. */
export const standBy = (time: number) => media.standBy(scene(), time, spans())

/** Waits until the scene's files are known, not until anything of them can be drawn. */
export const settle = () => media.settle(world.root)

/** Reads replaced files again, and tells every colour that a paused preview shows meanwhile. */
export async function watchRefresh(time: number): Promise<Rgb[]> {
  const colours = draw(time)
  await media.refreshFiles()
  let end = performance.now() + 10_000
  while (performance.now() < end) {
    const [colour] = draw(time)
    if (colour!.join() !== colours.at(-1)!.join()) {
      colours.push(colour!)
      end = performance.now() + 500
    }
    await new Promise(requestAnimationFrame)
  }
  return colours
}

/** Takes the scene's first element out of the tree. */
export function removeFirst(): void {
  scene().children.shift()
  world.reshape()
  media.prune(world.root)
}
