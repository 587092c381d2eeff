// The pictures, sounds and facts of files behind one mounted composition.
//
// A `src` is looked up once under one name for all its spellings (`Sources`); everything made from a file is kept by the
// address that it loads from, which changes when the file does, so nothing shows what a file held before.
//
// Live, for a preview: a draw takes what is there and never waits; what arrives later asks for another draw. Videos and
// sounds are media elements that play by themselves (`LiveMedia`).
// Exact, for pictures and exports: `prepare` loads all that a frame draws and waits for it, so that the frame is a
// function of its time. Videos are decoded frame by frame (`ExactVideos`), by the browser or by ffmpeg.
//
// In memory are: the media elements of the clips that were shown last or come within a second; of exact videos only those
// around the frame, 60 MB each at 1080p; the pictures on show and 256 MB of others; mask files, transcripts and Lottie
// animations, which are small, until the mount ends.

import type { Transcript } from "../../../runtime/captions/transcript"
import type { Size } from "../../../runtime/draw/box"
import { type DrawnSize, rasterScale } from "../../../runtime/draw/drawn-box"
import type { MaskOutline, MediaProvider, ShaderFrame, ShaderOutput } from "../../../runtime/draw/media-provider"
import type { Props, SceneNode } from "../../../runtime/scene/node"
import type { MediaInfo, SyncResult } from "../../../runtime/timing/media-lookup"
import type { Spans } from "../../../runtime/timing/spans"
import { syncTarget } from "../../../runtime/timing/sync"
import type { Lack } from "../../../shared/export/offline"
import type { Generation } from "../../../shared/worker/films"
import { familiesOf } from "../../fonts/load"
import { missingFonts } from "../../fonts/missing"
import { htmlImage, htmlPending, htmlSources, releaseHtml } from "../html/html-layer"
import type { MountMedia } from "../mount"
import { shadersSettled } from "../shaders/shader-runner"
import { previewMix } from "../sound/preview-mix"
import { damageOf } from "./damage"
import { ExactVideos } from "./exact/exact-videos"
import { type ExactFrame, isFilm, prepareFrame } from "./exact/prepare"
import { LiveMedia } from "./live/live-media"
import type { FilmPlace } from "./live/open-video"
import { Lotties } from "./lotties"
import { isMaskFile, Masks } from "./masks"
import { filesBelow } from "./named-files"
import { Pictures } from "./pictures"
import { ShaderPaints } from "./shader-paints"
import { type SourceFile, Sources } from "./sources"
import { Syncs } from "./syncs"
import { Transcripts } from "./transcripts"

const WRITES: ReadonlySet<string> = new Set(["text", "captions"])

const fontSentence = (name: string) => `The font ${name} isn't installed here, so another one draws its words.`

export class BrowserMedia implements MediaProvider, MountMedia {
  live = true
  /** The clock runs at normal speed. */
  playing = false
  /** Moves with every fact that timing derives from. */
  version = 0
  /** The export that draws; its frames come one after the other at `exportFps`. */
  exportKey: string | undefined
  exportFps: number | undefined
  /** Device pixels for one pixel of the composition, in exact pictures. */
  exportScale = 1

  readonly #sources: Sources
  readonly #syncs: Syncs
  readonly #transcripts: Transcripts
  readonly #pictures: Pictures
  readonly #masks: Masks
  readonly #lotties: Lotties
  readonly #shaders: ShaderPaints
  readonly #videos: ExactVideos
  readonly #elements: LiveMedia
  /** The build that is on show until this one takes over. */
  #last: BrowserMedia | undefined
  /** Names this provider's frame readers where no export does. */
  readonly #ownKey = `frames-${crypto.randomUUID()}`
  /** The pages of HTML, each with how many pixels it was prepared with for one of its own. */
  readonly #pages = new Map<number, number>()
  readonly #notify: () => void
  #missingFonts: ReadonlySet<string> = new Set()

  /**
   * `invalidate` hears that timing may have changed, `notify` that there is something new to draw. With the key of a
   * `reader` only what that one may see is opened. Without words, nobody is asked what scenes say.
   */
  constructor(
    projectId: () => string,
    invalidate: () => void,
    notify: () => void,
    { reader, hasWords = true }: { reader?: string; hasWords?: boolean } = {},
  ) {
    const changed = () => {
      this.version++
      invalidate()
    }
    this.#notify = notify
    this.#sources = new Sources({ projectId, reader, onFacts: () => this.version++, onChange: invalidate })
    this.#syncs = new Syncs(projectId, this.#sources, changed)
    this.#transcripts = new Transcripts(projectId, this.#sources, changed, () =>
      hasWords ? (this.live ? "live" : "exact") : "none",
    )
    this.#pictures = new Pictures(notify)
    this.#masks = new Masks(this.#sources, notify)
    this.#lotties = new Lotties(this.#sources, notify)
    this.#shaders = new ShaderPaints(notify)
    this.#videos = new ExactVideos(() => this.exportKey ?? this.#ownKey)
    this.#elements = new LiveMedia({ file: (node) => this.#fileOf(node), mix: previewMix, onFrame: notify })
    document.fonts.addEventListener("loadingdone", this.#fontsChanged)
  }

  /** What is wrong with a file, by each `src` that names it. */
  get errors(): ReadonlyMap<string, string> {
    return this.#sources.errors
  }

  /** What will not show of a file as its author meant it, by `src`. */
  get warnings(): ReadonlyMap<string, readonly string[]> {
    return this.#sources.warnings
  }

  /** The transcripts that are made from a scene's own sound. */
  get generations(): Generation[] {
    return this.#transcripts.generations
  }

  /**
   * What an element needs and doesn't have, though it shows: the words that its scene says, the pictures of an animation,
   * a font. Files and fonts are known after `inspect`.
   */
  lacksOf(node: SceneNode): Lack[] {
    const { tag, props } = node
    if (tag === "lottie") {
      const file = typeof props.src === "string" ? this.#sources.file(props.src) : undefined
      if (!file) return []
      return this.#lotties.lacks(file).map((reason) => ({ kind: "parts", name: String(props.src), reason }))
    }
    const failure = tag === "captions" ? this.#transcripts.failure(node) : undefined
    const fonts = WRITES.has(tag) ? [...node.walk()].flatMap(familiesOf) : []
    return [
      ...(failure === undefined ? [] : [{ kind: "captions" as const, name: "captions", reason: failure }]),
      ...Array.from(new Set(fonts))
        .filter((name) => this.#missingFonts.has(name))
        .map((name) => ({ kind: "font" as const, name, reason: fontSentence(name) })),
    ]
  }

  resolve(src: string): SourceFile | undefined {
    return this.#sources.file(src)
  }

  info(src: string): MediaInfo | undefined {
    return this.#sources.info(src)
  }

  sync(reference: string, clip: string): SyncResult | null {
    return this.#syncs.get(reference, clip)
  }

  transcript(node: SceneNode): Transcript | null {
    return this.#transcripts.get(node)
  }

  image(src: string, node: SceneNode, time = 0, size?: DrawnSize): CanvasImageSource | null {
    const file = this.#sources.file(src)
    if (!file || file.info.type === "audio" || time >= (file.info.damage?.until ?? Infinity)) return null
    if (isFilm(node, file)) return this.#film(file, node, time, size)
    return this.#pictures.show(node.uid, file, time, node.props.frameRate)
  }

  frame(src: string, node: SceneNode, time: number, size?: DrawnSize): CanvasImageSource | null {
    return this.image(src, node, time, size)
  }

  gradedFrame(
    src: string,
    node: SceneNode,
    time: number,
    grade: Readonly<Props>,
    pixels: Size,
  ): CanvasImageSource | undefined {
    const file = this.live ? undefined : this.#sources.file(src)
    if (!file || !isFilm(node, file) || time >= (file.info.damage?.until ?? Infinity)) return undefined
    return this.#videos.graded(node.uid, grade, pixels)
  }

  lottie(src: string, _node: SceneNode, time: number, width: number, height: number): CanvasImageSource | null {
    const file = this.#sources.file(src)
    const clip = file && this.#lotties.get(file)
    return clip?.frame(time, width, height, this.live ? "live" : "exact") ?? null
  }

  html(node: SceneNode, width: number, height: number, time = 0, scale = 1): CanvasImageSource | null {
    const pixels = this.live ? scale : (this.#pages.get(node.uid) ?? scale)
    this.#pages.set(node.uid, pixels)
    return htmlImage(node, width, height, (src) => this.#urlOf(src), this.#notify, time, pixels)
  }

  mask(src: string, mask: SceneNode, time: number): CanvasImageSource | MaskOutline | null {
    const file = this.#sources.file(src)
    if (!file) return null
    const { smoothing, frameRate } = mask.props
    const clip = this.live && mask.parent?.parent
    // A mask belongs to the frame that is on show, also where that is late.
    const shown = clip ? time - this.#elements.late(clip) : time
    if (isMaskFile(file)) return this.#masks.outline(mask.uid, file, shown, smoothing)
    return this.#pictures.show(mask.uid, file, shown, frameRate)
  }

  shader(paint: SceneNode, frame: ShaderFrame): ShaderOutput | null {
    if (this.live) return this.#shaders.run(paint, frame)
    return this.#shaders.runExactly(paint, frame, frame.picture && this.#videos.showing(frame.picture))
  }

  shaderError(paint: SceneNode): string | null {
    return this.#shaders.error(paint)
  }

  /** Why a GPU paint wouldn't draw. */
  shaderProblem(paint: SceneNode): Promise<string | null> {
    return this.#shaders.problem(paint)
  }

  /** Waits for the GPU's part of the frame, and fails where that did. */
  shadersFinished(): Promise<void> {
    return shadersSettled()
  }

  failed(src: string, node: SceneNode): boolean {
    const file = this.#sources.file(src)
    if (!file || file.info.type === "audio") return false
    if (file.info.type === "other") return true
    if (node.tag === "lottie") return this.#lotties.hasFailed(file)
    if (isFilm(node, file)) return this.live && this.#elements.hasFailed(node)
    return this.#pictures.isBroken(file)
  }

  /** Waits until all that the tree names is found, and what is small of it is read. */
  async settle(root: SceneNode): Promise<void> {
    const named = filesBelow(root)
    await this.#sources.settled(named.map(({ src }) => src))
    await Promise.all(
      named.map(({ tag, src }) => {
        const file = this.#sources.file(src)
        if (file && tag === "lottie") return this.#lotties.read(file)
        return file && tag === "mask" && isMaskFile(file) ? this.#masks.read(file) : undefined
      }),
    )
    for (const node of root.walk()) {
      const target = node.props.syncTo ? syncTarget(node) : undefined
      if (typeof target !== "object") continue
      const [reference, clip] = [target.props.src, node.props.src]
      if (typeof reference === "string" && typeof clip === "string") this.#syncs.get(reference, clip)
    }
    await this.#syncs.settled()
  }

  /** Looks into the files and for the fonts that the tree names, so that `errors` and `lacksOf` tell of all of them. */
  async inspect(root: SceneNode): Promise<void> {
    const named = filesBelow(root)
    await this.#sources.settled(named.map(({ src }) => src))
    await Promise.all(
      named.map(async ({ tag, src }) => {
        const file = this.#sources.file(src)
        const damage = file && (await damageOf(tag, file))
        if (damage) this.#sources.report(file, damage)
      }),
    )
    this.#missingFonts = await missingFonts([...root.walk()].flatMap(familiesOf))
  }

  syncsSettled(): Promise<void> {
    return this.#syncs.settled()
  }

  /** Waits until the words of these captions are there, or can't be had. */
  transcriptSettled(node: SceneNode): Promise<void> {
    return this.#transcripts.settled(node)
  }

  /**
   * Loads all that the scene draws at that second, and waits for it. Of a clip that is `alone` in its picture there may be
   * `planes` instead.
   */
  async prepare(scene: SceneNode, time: number, spans: Spans, alone?: ExactFrame["alone"]): Promise<void> {
    const parts = {
      sources: this.#sources,
      pictures: this.#pictures,
      videos: this.#videos,
      masks: this.#masks,
      lotties: this.#lotties,
      shaders: this.#shaders,
      transcripts: this.#transcripts,
      paintHtml: async (node: SceneNode, { width, height, scale }: DrawnSize, time: number) => {
        await this.#sources.settled(htmlSources(node))
        const across = scale * this.exportScale
        this.#pages.set(node.uid, rasterScale({ a: across, b: 0, c: 0, d: 0 }))
        this.html(node, width, height, time)
        await htmlPending(node)
      },
    }
    const fps = this.exportKey === undefined ? undefined : this.exportFps
    await prepareFrame(parts, { scene, time, spans, fps, scale: this.exportScale, alone })
  }

  /** The clip's frame as encoders take it. It is good until the next frame is prepared. */
  planes({ uid }: SceneNode): Uint8Array | undefined {
    return this.#videos.planes(uid)
  }

  /** Reads files again that were replaced, and gives the `src`s that name them. */
  refreshFiles(): Promise<string[]> {
    return this.#sources.refresh()
  }

  /** The films and sounds that were replaced since they were read. */
  replacedFilms(): Promise<string[]> {
    return this.#sources.replacedFilms()
  }

  /** The paths of all files that the composition has used so far. */
  playedFiles(): string[] {
    return this.#sources.paths()
  }

  /** Every file that the composition has used so far, with the stamp that it was read with. */
  usedFiles(): ReturnType<Sources["stamps"]> {
    return { ...this.#sources.stamps(), ...this.#transcripts.stamps() }
  }

  /** Keeps everything that can be heard in step with the playhead; `loop` is the range that playback repeats. */
  syncAudio(
    scene: SceneNode,
    time: number,
    spans: Spans,
    isHeard: boolean,
    laneOf: (node: SceneNode) => string,
    loop?: [start: number, end: number],
  ): void {
    this.#elements.sync(scene, time, spans, isHeard && this.playing, laneOf, loop)
  }

  /** Loads what playback would begin with from here. */
  standBy(scene: SceneNode, time: number, spans: Spans): void {
    this.#elements.standBy(scene, time, spans)
  }

  /** Until it takes over, this shows what the last build of the project has on screen, where that still stands. */
  follow(last: BrowserMedia, lastRoot: SceneNode, root: SceneNode): void {
    this.#last = last
    this.#learn(last)
    this.#elements.follow(last.#elements, lastRoot, root)
  }

  /** From now on this is the build on show: what played in the last one plays on here. */
  takeOver(): void {
    // It may have heard of a file since, and play it.
    if (this.#last) this.#learn(this.#last)
    this.#last = undefined
    this.#elements.takeOver()
  }

  pauseAll(): void {
    this.#elements.pauseAll()
  }

  /** Where the films stand that the picture is made of. */
  shownFilms(): FilmPlace[] {
    return this.#elements.shown()
  }

  /** How many frames the video decoders have lost so far. */
  droppedFrames(): number {
    return this.#elements.droppedFrames()
  }

  prune(root: SceneNode | undefined): void {
    const standing = new Set<number>()
    for (const { uid } of root?.walk() ?? []) standing.add(uid)
    const isGone = (uid: number) => !standing.has(uid)
    for (const part of [this.#elements, this.#pictures, this.#masks, this.#shaders]) part.prune(isGone)
    const pages = [...this.#pages.keys()].filter(isGone)
    releaseHtml(pages)
    for (const uid of pages) this.#pages.delete(uid)
  }

  dispose(): void {
    document.fonts.removeEventListener("loadingdone", this.#fontsChanged)
    this.prune(undefined)
    const parts = [this.#sources, this.#transcripts, this.#pictures, this.#masks, this.#lotties, this.#videos]
    for (const part of [this.#elements, ...parts]) part.close()
  }

  /** Takes in what the last build knows of files. */
  #learn(last: BrowserMedia): void {
    const news = [
      this.#transcripts.follow(last.#transcripts),
      this.#syncs.follow(last.#syncs),
      this.#sources.follow(last.#sources),
    ]
    if (news.includes(true)) this.version++
  }

  readonly #fontsChanged = () => {
    if (this.live) this.#notify()
  }

  /** The file of a clip that plays. */
  #fileOf(node: SceneNode): SourceFile | undefined {
    const { src } = node.props
    const file = typeof src === "string" && src ? this.#sources.file(src) : undefined
    const plays = file?.info.type === "video" || file?.info.type === "audio" || file?.info.type === "remote"
    return plays ? file : undefined
  }

  #film(file: SourceFile, node: SceneNode, time: number, size?: DrawnSize): CanvasImageSource | null {
    if (this.live) return this.#elements.frame(node, file, time, this.playing, size)
    return this.#videos.picture(node.uid)
  }

  /** Where a `src` in HTML loads from; null when it can't. */
  #urlOf(src: string): string | null | undefined {
    return this.#sources.isKnown(src) ? (this.#sources.file(src)?.url ?? null) : undefined
  }
}
