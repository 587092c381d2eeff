// The media elements behind a preview: one for each clip, kept in step with the playhead. What they sound like goes
// through the preview's mix.

import { decibels, gainDb } from "../../../../runtime/animation/gain"
import { keyframed } from "../../../../runtime/animation/keyframes"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { Spans } from "../../../../runtime/timing/spans"
import type { PreviewMix } from "../../sound/preview-mix"
import { Films } from "../exact/films"
import type { SourceFile } from "../sources"
import { forebearsOf } from "./forebears"
import { KeepStep } from "./keep-step"
import { LiveVideo, type LiveVideoOwner, NEAR_SEEK_S, unload } from "./live-video"
import { clipsAt, type ParkedClip, type PlayingClip } from "./playing-clips"

interface LiveAudio {
  element: HTMLAudioElement
  step: KeepStep
  url: string
  usedAt: number
}

export interface LiveMediaOwner {
  /** The file behind a clip, if it can be played. */
  file(node: SceneNode): SourceFile | undefined
  mix: Pick<PreviewMix, "route" | "stop" | "release" | "setMaster">
  /** A picture arrived. */
  onFrame(): void
}

/** Each keeps a decoder and seconds of its film, some 50 MB at 1080p and more at 4K. */
const MOST_ELEMENTS = 8
/** So long after they were needed there is a look at which of them can go: no draw is in the middle of asking then. */
const TRIM_AFTER_MS = 2000
/** What one frame shows is asked for within this time. All of that stays, however many videos it is. */
const FRAME_MS = 500

export class LiveMedia {
  /** By node, those that were used last at the end. */
  readonly #videos = new Map<number, LiveVideo>()
  readonly #audios = new Map<number, LiveAudio>()
  /** The clips that the last sync found playing. */
  #reached = new Set<number>()
  readonly #sounding = new Set<number>()
  /** The animation frames of the last sync and the one before: what was drawn since then still shows. */
  #tick = Number.NEGATIVE_INFINITY
  #since = Number.NEGATIVE_INFINITY
  /** The second of the scene that the last sync was for. */
  #sceneTime = 0
  /** What each video was last asked for: on which animation frame, and at which second of the scene. */
  readonly #asked = new Map<number, { at: number; sceneTime: number; time: number; pace: number }>()
  #dropped = 0
  #trimming: ReturnType<typeof setTimeout> | undefined
  /** The build that is on show until this one takes over, and which of its clips go on as which clips here. */
  #last: { media: LiveMedia; forebears: Map<number, number> } | undefined
  readonly #videoOwner: LiveVideoOwner = {
    films: new Films(),
    onFrame: () => this.owner.onFrame(),
    onUnload: (element) => {
      this.#dropped += droppedBy(element)
      this.owner.mix.release(element)
    },
  }

  constructor(private readonly owner: LiveMediaOwner) {}

  /** The video's frame at a second of its file. */
  frame(node: SceneNode, file: SourceFile, time: number, isPlaying: boolean): CanvasImageSource | null {
    const lent = this.#lent(node, time)
    if (lent) return lent.picture()
    const video = this.#video(node, file, time)
    const now = frameTime()
    const pace = this.#pace(node, now, time)
    if (!isPlaying) video.stand(time)
    else if (!this.#reached.has(node.uid)) {
      if (pace > 0) video.play(time, pace)
      else video.stand(time)
    }
    video.drawnAt = now
    return video.picture()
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
    const { playing, parked } = clipsAt(scene, time, spans, isPlaying, loop)
    const silenced = new Set(this.#sounding)
    this.#reached = new Set(playing.map(({ node }) => node.uid))
    for (const clip of playing) {
      const file = this.owner.file(clip.node)
      if (!file) continue
      if (clip.node.tag === "audio") this.#sound(clip, file, isPlaying, laneOf, silenced)
      else this.#play(clip, file, isPlaying, laneOf)
    }
    for (const uid of silenced) this.#silence(uid)
    this.#sweep(isPlaying)
    for (const clip of parked) this.#park(clip)
  }

  /** Loads what is heard first when playback begins there, and the clips that start soon after. */
  standBy(scene: SceneNode, time: number, spans: Spans): void {
    const { playing, parked } = clipsAt(scene, time, spans, true)
    // The pictures of those that play are drawn, and so they are there.
    const sounds = playing.filter(({ node }) => node.tag === "audio")
    for (const clip of [...sounds.map(({ node, clock }) => ({ node, local: clock.local })), ...parked]) this.#park(clip)
  }

  /** Waits at a second of its source. */
  #park({ node, local }: ParkedClip): void {
    const file = this.owner.file(node)
    if (!file) return
    if (node.tag !== "audio") {
      this.#video(node, file, local).stand(local)
      return
    }
    const { element } = this.#audio(node, file, local)
    if (element.paused && Math.abs(element.currentTime - local) > 0.001) element.currentTime = local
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
      const audio = last.#audios.get(forebear)
      if (audio && !this.#audios.has(uid)) {
        last.#audios.delete(forebear)
        this.#audios.set(uid, audio)
      }
      if (last.#reached.has(forebear)) this.#reached.add(uid)
      if (last.#sounding.has(forebear)) this.#sounding.add(uid)
    }
  }

  pauseAll(): void {
    for (const { element } of [...this.#videos.values(), ...this.#audios.values()]) element.pause()
    this.#sounding.clear()
    this.#reached.clear()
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
    for (const uid of this.#audios.keys()) if (isGone(uid)) this.#endAudio(uid)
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
    this.#use(this.#videos, uid, video)
    return video
  }

  /** Puts what is needed now at the end of its list. */
  #use<Media extends LiveVideo | LiveAudio>(all: Map<number, Media>, uid: number, media: Media): void {
    media.usedAt = performance.now()
    all.delete(uid)
    all.set(uid, media)
    if (all.size <= MOST_ELEMENTS) return
    this.#trimming ??= setTimeout(() => {
      this.#trimming = undefined
      for (const uid of spareOf(this.#videos)) this.#endVideo(uid)
      for (const uid of spareOf(this.#audios)) this.#endAudio(uid)
    }, TRIM_AFTER_MS)
  }

  #endVideo(uid: number): void {
    this.#videos.get(uid)?.close()
    this.#videos.delete(uid)
    this.#asked.delete(uid)
  }

  #play(clip: PlayingClip, file: SourceFile, isPlaying: boolean, laneOf: (node: SceneNode) => string): void {
    const { node, clock, pace } = clip
    const video = this.#video(node, file, clock.local)
    if (isPlaying) video.play(clock.local, pace)
    const level = isPlaying && !node.props.muted ? levelOf(clip) : Number.NEGATIVE_INFINITY
    if (file.info.hasAudio !== false) this.#route(video.element, clip, level, laneOf)
  }

  #sound(
    clip: PlayingClip,
    file: SourceFile,
    isPlaying: boolean,
    laneOf: (node: SceneNode) => string,
    silenced: Set<number>,
  ): void {
    const { node, clock, pace } = clip
    const { element, step } = this.#audio(node, file, clock.local)
    if (!isPlaying || node.props.muted) return
    silenced.delete(node.uid)
    this.#sounding.add(node.uid)
    this.#route(element, clip, levelOf(clip), laneOf)
    step.play(clock.local, pace)
  }

  #route(element: HTMLMediaElement, clip: PlayingClip, level: number, laneOf: (node: SceneNode) => string): void {
    const { pan } = keyframed(clip.node, clip.clock.local)
    const gain = gainOf(level)
    element.muted = gain === 0
    const isMixed = this.owner.mix.route(element, { gain, pan: pan as number, lane: laneOf(clip.node) })
    if (!isMixed) element.volume = Math.min(1, gain)
  }

  #silence(uid: number): void {
    this.#sounding.delete(uid)
    const audio = this.#audios.get(uid)
    if (audio) this.owner.mix.stop(audio.element)
  }

  /** Ends the videos that still play though their clip doesn't; a transition may go on showing one past its end. */
  #sweep(isPlaying: boolean): void {
    for (const [uid, video] of this.#videos) {
      if (!video.isPlaying || this.#reached.has(uid)) continue
      video.element.muted = true
      if (!isPlaying || video.drawnAt < this.#since) this.owner.mix.stop(video.element)
    }
  }

  #audio({ uid }: SceneNode, { url }: SourceFile, time: number): LiveAudio {
    const known = this.#audios.get(uid)
    if (known?.url === url) {
      this.#use(this.#audios, uid, known)
      return known
    }
    this.#endAudio(uid)
    const element = new Audio()
    element.crossOrigin = "anonymous"
    element.preload = "auto"
    element.src = url
    if (time > 0) element.currentTime = time
    const audio = { element, step: new KeepStep(element), url, usedAt: 0 }
    this.#use(this.#audios, uid, audio)
    return audio
  }

  #endAudio(uid: number): void {
    const audio = this.#audios.get(uid)
    if (!audio) return
    this.#audios.delete(uid)
    this.#sounding.delete(uid)
    this.owner.mix.release(audio.element)
    unload(audio.element)
  }
}

/** Of too many, those that were not needed for longest. */
function spareOf(all: ReadonlyMap<number, LiveVideo | LiveAudio>): number[] {
  const last = Math.max(...Array.from(all.values(), ({ usedAt }) => usedAt))
  const idle = Array.from(all).filter(([, { element, usedAt }]) => element.paused && last - usedAt > FRAME_MS)
  return idle.slice(0, Math.max(0, all.size - MOST_ELEMENTS)).map(([uid]) => uid)
}

/** The time of the animation frame: the same for everything that is drawn in it. */
const frameTime = () => Number(document.timeline.currentTime ?? performance.now())

const droppedBy = (element: HTMLVideoElement) => element.getVideoPlaybackQuality().droppedVideoFrames

function levelOf({ node, clock }: PlayingClip): number {
  return decibels(keyframed(node, clock.local).volume) + gainDb(node, clock)
}

const gainOf = (level: number) => 10 ** (level / 20)
