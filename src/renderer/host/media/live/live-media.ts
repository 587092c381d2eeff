// What a preview plays: a media element for the pictures of each clip, kept in step with the playhead, and the sounds of
// all of them, planned ahead in the preview's mix.

import { decibels, gainDb } from "../../../../runtime/animation/gain"
import { keyframed } from "../../../../runtime/animation/keyframes"
import type { DrawnSize } from "../../../../runtime/draw/drawn-box"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { Spans } from "../../../../runtime/timing/spans"
import { frameTime } from "../../sound/audio-clock"
import type { PreviewMix } from "../../sound/preview-mix"
import { type HeardClip, PLANNED_S, prepareSound } from "../../sound/scene/scene-sound"
import { Films } from "../exact/film/films"
import { halvingsOf } from "../exact/pixels/halvings"
import { MOST_PLAYERS } from "../kept-at-hand"
import type { SourceFile } from "../sources"
import { forebearsOf } from "./forebears"
import { clipsWithin } from "./heard-clips"
import { LiveVideo, type LiveVideoOwner, NEAR_SEEK_S } from "./live-video"
import type { FilmPlace } from "./open-video"
import { clipsAt, type ParkedClip, type PlayingClip } from "./playing-clips"

export interface LiveMediaOwner {
  /** The file behind a clip, if it can be played. */
  file(node: SceneNode): SourceFile | undefined
  mix: Pick<PreviewMix, "playScene" | "stopScene" | "wakesFor" | "setMaster">
  /** A picture arrived. */
  onFrame(): void
}

/** Players take a moment until they move: that of the next clip is started before its cut, by less than this. */
const STARTS_WITHIN_S = 0.2
/** So long after they were needed there is a look at which of them can go: no draw is in the middle of asking then. */
const TRIM_AFTER_MS = 2000
/** What one frame shows is asked for within this time. All of that stays, however many videos it is. */
const FRAME_MS = 500

export class LiveMedia {
  /** By node, those that were used last at the end. */
  readonly #videos = new Map<number, LiveVideo>()
  /** The clips that the last sync found playing, or about to. */
  #reached = new Set<number>()
  /** What the mix plays is this scene. */
  #isHeard = false
  /** The animation frames of the last sync and the one before: what was drawn since then still shows. */
  #tick = Number.NEGATIVE_INFINITY
  #since = Number.NEGATIVE_INFINITY
  /** The second of the scene that the last sync was for. */
  #sceneTime = 0
  /** What each video was last asked for: on which animation frame, and at which second of the scene. */
  readonly #asked = new Map<number, { at: number; sceneTime: number; time: number; pace: number }>()
  #dropped = 0
  #trimming: ReturnType<typeof setTimeout> | undefined
  #isClosed = false
  /** The build that is on show until this one takes over, and which of its clips go on as which clips here. */
  #last: { media: LiveMedia; forebears: Map<number, number> } | undefined
  readonly #videoOwner: LiveVideoOwner = {
    films: new Films(),
    onFrame: () => this.owner.onFrame(),
    onUnload: (element) => {
      this.#dropped += droppedBy(element)
    },
  }

  constructor(private readonly owner: LiveMediaOwner) {}

  /** The video's frame at a second of its file. */
  frame(
    node: SceneNode,
    file: SourceFile,
    time: number,
    isPlaying: boolean,
    size?: DrawnSize,
  ): CanvasImageSource | null {
    // Whoever was drawing as the mount ended goes on for a moment.
    if (this.#isClosed) return null
    const lent = this.#lent(node, time)
    if (lent) return lent.picture()
    const video = this.#video(node, file, time)
    const now = frameTime()
    const pace = this.#pace(node, now, time)
    if (!isPlaying) video.stand(time)
    else if (!this.#reached.has(node.uid)) {
      // A clip of a sequence that is drawn though it doesn't play is held by a transition.
      if (pace > 0 && node.parent?.tag !== "sequence") video.play(time, pace, this.owner.mix.wakesFor(now))
      else video.stand(time)
    }
    video.drawnAt = now
    if (size) video.fit(halvingsOf(file, size, node.props.objectFit))
    return video.picture()
  }

  /** How many seconds the clip's picture is behind: on a busy machine films don't always keep up with the playhead. */
  late(node: SceneNode): number {
    return this.#videos.get(node.uid)?.late ?? 0
  }

  hasFailed(node: SceneNode): boolean {
    return this.#videos.get(node.uid)?.hasFailed ?? false
  }

  /** Keeps everything that plays in step with that second of the scene. */
  sync(
    scene: SceneNode,
    time: number,
    spans: Spans,
    isPlaying: boolean,
    laneOf: (node: SceneNode) => string,
    loop?: [start: number, end: number],
  ): void {
    const { mix } = this.owner
    mix.setMaster(gainOf(decibels(scene.props.volume)))
    this.#sceneTime = time
    const now = frameTime()
    if (now !== this.#tick)
      [this.#since, this.#tick] = [this.#tick === Number.NEGATIVE_INFINITY ? now : this.#tick, now]
    this.#isHeard = isPlaying
    mix.playScene(time, isPlaying ? this.#heardFrom(scene, time, spans, laneOf, loop) : [], loop)
    // Pictures wait for the sound.
    const waitsS = isPlaying ? mix.wakesFor(now) : 0
    const { playing, parked } = clipsAt(scene, time, spans, isPlaying, loop)
    const films = playing.filter(({ node }) => node.tag !== "audio")
    const isNext = ({ inS }: ParkedClip) => waitsS + inS < STARTS_WITHIN_S
    this.#reached = new Set([...films, ...parked.filter(isNext)].map(({ node }) => node.uid))
    for (const clip of films) this.#play(clip, isPlaying, waitsS)
    this.#sweep(isPlaying)
    for (const clip of parked) this.#park(clip, isNext(clip) ? waitsS + clip.inS : undefined)
  }

  /** Loads what playback begins with there, and the clips that start soon after. */
  standBy(scene: SceneNode, time: number, spans: Spans): void {
    // The pictures of those that play are drawn, and so they are there.
    for (const clip of clipsAt(scene, time, spans, true).parked) this.#park(clip)
    prepareSound(
      this.#heardFrom(scene, time, spans, () => ""),
      time,
    )
  }

  /** Waits at a second of its source, from which it plays on in so many seconds. */
  #park({ node, pictured, pace }: ParkedClip, playsInS?: number): void {
    const file = node.tag === "audio" ? undefined : this.owner.file(node)
    if (!file || this.#isClosed) return
    const video = this.#video(node, file, pictured)
    if (playsInS === undefined) video.stand(pictured)
    else video.play(pictured, pace, playsInS)
  }

  /** A new build of a project begins with the pictures of the last one, where its clips still stand. */
  follow(last: LiveMedia, lastRoot: SceneNode, root: SceneNode): void {
    this.#last = { media: last, forebears: forebearsOf(root, lastRoot) }
  }

  /** Takes over the elements of the build that it follows, which play on without a gap. */
  takeOver(): void {
    if (!this.#last) return
    const { media: last, forebears } = this.#last
    this.#last = undefined
    for (const [uid, forebear] of forebears) {
      const video = last.#videos.get(forebear)
      // One of its own was opened where the clip has moved on to another part of its film.
      if (video && !this.#videos.has(uid)) {
        last.#videos.delete(forebear)
        video.owner = this.#videoOwner
        this.#videos.set(uid, video)
      }
      if (last.#reached.has(forebear)) this.#reached.add(uid)
    }
    this.#isHeard = last.#isHeard
    last.#isHeard = false
  }

  pauseAll(): void {
    for (const { element } of this.#videos.values()) element.pause()
    this.#reached.clear()
    if (this.#isHeard) this.owner.mix.stopScene()
    this.#isHeard = false
  }

  /** Where the videos stand that the last frame shows. */
  shown(): FilmPlace[] {
    return Array.from(this.#videos.values()).flatMap(({ drawnAt, place }) => (drawnAt >= this.#since ? place : []))
  }

  /** Frames that the decoders have lost so far. */
  droppedFrames(): number {
    let dropped = this.#dropped
    for (const { element } of this.#videos.values()) dropped += droppedBy(element)
    return dropped
  }

  /** Unloads the media of nodes that are gone. */
  prune(isGone: (uid: number) => boolean): void {
    for (const uid of this.#videos.keys()) if (isGone(uid)) this.#endVideo(uid)
  }

  /** Nothing opens here any more. */
  close(): void {
    this.#isClosed = true
    clearTimeout(this.#trimming)
    this.prune(() => true)
  }

  /** The last build's video, where the clip still shows the same part of its film. */
  #lent({ uid }: SceneNode, time: number): LiveVideo | undefined {
    if (!this.#last || this.#videos.has(uid)) return undefined
    const { media, forebears } = this.#last
    const forebear = forebears.get(uid)!
    // By what it was asked for: a page that is held up is behind its own videos.
    const asked = media.#asked.get(forebear)
    return asked && Math.abs(asked.time - time) < NEAR_SEEK_S ? media.#videos.get(forebear) : undefined
  }

  /**
   * How fast a clip moves that only drawing knows of, as inside a box: in seconds of its film per second of the scene.
   * One that a transition holds is asked for the same time on each frame, and stands still there.
   */
  #pace({ uid }: SceneNode, at: number, time: number): number {
    const last = this.#asked.get(uid)
    if (last?.at === at) return last.pace
    const sceneTime = this.#sceneTime
    let pace = 0
    if (last && time !== last.time) {
      const speed = (time - last.time) / (sceneTime - last.sceneTime)
      // Rounded, as each change is work for the player. A jump says nothing.
      pace = speed > 0.05 && speed < 16 ? Math.round(speed * 20) / 20 : last.pace || 1
    }
    this.#asked.set(uid, { at, sceneTime, time, pace })
    return pace
  }

  #video({ uid }: SceneNode, file: SourceFile, time: number): LiveVideo {
    const video = this.#videos.get(uid) ?? new LiveVideo(file, this.#videoOwner)
    video.load(file, time)
    video.usedAt = performance.now()
    this.#videos.delete(uid)
    this.#videos.set(uid, video)
    if (this.#videos.size > MOST_PLAYERS) {
      this.#trimming ??= setTimeout(() => {
        this.#trimming = undefined
        for (const uid of spareOf(this.#videos)) this.#endVideo(uid)
      }, TRIM_AFTER_MS)
    }
    return video
  }

  #endVideo(uid: number): void {
    this.#videos.get(uid)?.close()
    this.#videos.delete(uid)
    this.#asked.delete(uid)
  }

  #play({ node, clock, pace }: PlayingClip, isPlaying: boolean, waitsS: number): void {
    const file = this.owner.file(node)
    if (!file || this.#isClosed) return
    const video = this.#video(node, file, clock.pictured)
    if (isPlaying) video.play(clock.pictured, pace, waitsS)
    else video.prepare(clock.pictured)
  }

  /** All that is heard from there on. What a loop begins with comes again behind its end. */
  #heardFrom(
    scene: SceneNode,
    time: number,
    spans: Spans,
    laneOf: (node: SceneNode) => string,
    loop?: readonly [start: number, end: number],
  ): HeardClip[] {
    const end = loop && time < loop[1] && loop[0] < loop[1] ? loop[1] : Number.POSITIVE_INFINITY
    const heard: HeardClip[] = []
    const add = (from: number, seconds: number, shift: number) => {
      for (const { node, clock, pace, ...clip } of clipsWithin(scene, from, Math.min(seconds, end - from), spans)) {
        const file = this.owner.file(node)
        if (!file || file.info.hasAudio === false || node.props.muted) continue
        const gain = gainOf(decibels(keyframed(node, clock.local).volume) + gainDb(node, clock))
        const level = { gain, pan: keyframed(node, clock.local).pan as number, lane: laneOf(node) }
        // A round begins in the middle of what the loop cuts off.
        const begin = shift > 0 ? Math.max(clip.from, from) : clip.from
        const sourceStart = clip.sourceStart + (begin - clip.from) * pace
        heard.push({ file, pace, level, from: begin + shift, to: Math.min(clip.to, end) + shift, sourceStart })
      }
    }
    add(time, PLANNED_S, 0)
    for (let passed = end - time; loop && passed < PLANNED_S; passed += loop[1] - loop[0]) {
      add(loop[0], PLANNED_S - passed, time + passed - loop[0])
    }
    return heard
  }

  /** Ends the videos that still play though their clip doesn't; a transition may go on showing one past its end. */
  #sweep(isPlaying: boolean): void {
    for (const [uid, video] of this.#videos) {
      if (!video.isPlaying || this.#reached.has(uid)) continue
      if (!isPlaying || video.drawnAt < this.#since) video.element.pause()
    }
  }
}

/** Of too many, those that were not needed for longest. */
function spareOf(all: ReadonlyMap<number, LiveVideo>): number[] {
  const last = Math.max(...Array.from(all.values(), ({ usedAt }) => usedAt))
  const idle = Array.from(all).filter(([, { element, usedAt }]) => element.paused && last - usedAt > FRAME_MS)
  return idle.slice(0, Math.max(0, all.size - MOST_PLAYERS)).map(([uid]) => uid)
}

const droppedBy = (element: HTMLVideoElement) => element.getVideoPlaybackQuality().droppedVideoFrames

const gainOf = (level: number) => 10 ** (level / 20)
