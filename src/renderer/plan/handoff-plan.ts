// A scene as other programs can take it over: its files, its spoken words, and how much has to stay behind.

import { decibels } from "../../runtime/animation/gain"
import { keyframed } from "../../runtime/animation/keyframes"
import { paddedSegments } from "../../runtime/captions/groups"
import type { Transcript } from "../../runtime/captions/transcript"
import type { SceneNode } from "../../runtime/scene/node"
import { shownTranscript } from "../../runtime/timing/follow"
import type { Spans } from "../../runtime/timing/spans"
import type { HandoffClip, HandoffPlan, HandoffWord } from "../../shared/handoff/plan"
import type { ResolvedMedia } from "../../shared/media/resolved-media"
import { EDGE } from "../../shared/time"
import type { Files } from "./audio-plan"
import { type InspectedMedia, offlineMedia } from "./offline-media"
import { type SceneClip, sceneClips, sourceTime, type Window } from "./scene-clips"
import { isStyled } from "./styled"

/**
 * Joins what the three outcomes of a clip need: its file, what is wrong with that file, and the
 * words of a captions element, null where there are none.
 */
export interface HandoffMedia extends Files, InspectedMedia {
  transcript(node: SceneNode): Transcript | null
}

/** What timeline files have no place for, by the word that people know it by. */
const LEFT_IN_PELMOR: ReadonlyMap<string, string> = new Map([
  ["text", "text"],
  ["rect", "shapes"],
  ["lottie", "Lottie animations"],
  ["html", "HTML layers"],
  ["surface", "drawn layers"],
  ["adjustmentLayer", "adjustment layers"],
])

/**
 * Captions may have a `src` too, but aren't in here, so that they are taken for their words and
 * not for a file.
 */
const FILE_TAGS: ReadonlySet<string> = new Set(["video", "audio", "image"])

/**
 * Puts each clip in the first place that fits: `clips` if it plays one local file, `words` if it
 * has a transcript, else a count in `left`. A clip whose file can't be resolved fits none of them
 * and shows up in `offline` alone. Times in the result count from the window's start.
 */
export function handoffClips(
  media: HandoffMedia,
  scene: SceneNode,
  spans: Spans,
  window: Window,
  frame: { width: number; height: number },
): Pick<HandoffPlan, "clips" | "words" | "captions" | "offline" | "left"> {
  const clips: HandoffClip[] = []
  const words: HandoffWord[] = []
  const left: Record<string, number> = {}
  let captions = 0
  for (const clip of sceneClips(scene, spans, window)) {
    const { node } = clip
    const file = fileOf(media, node)
    const transcript = node.tag === "captions" ? shownTranscript(node, media.transcript(node), spans) : null
    const word = LEFT_IN_PELMOR.get(node.tag) ?? noSingleFile(media, node)
    if (file) clips.push({ ...handoffClip(clip, file, window[0]), styled: isStyled(node, frame) })
    else if (transcript) {
      // Counted even if none of its words starts within the window.
      captions++
      words.push(...wordsIn(transcript, clip, window[0]))
    } else if (word) left[word] = (left[word] ?? 0) + 1
  }
  // An entry without a kind is a file, and it stays only if it can't be resolved: a damaged one
  // that is found still has a path to name. Of the other lacks only captions matter here; fonts
  // and data are dropped.
  const offline = offlineMedia(media, scene, spans, window).filter(({ kind, src }) =>
    kind === undefined ? !media.resolve(src) : kind === "captions",
  )
  // Each captions element adds its own run of words, so several that overlap come in order only
  // after sorting.
  return { clips, words: words.sort((a, b) => a.start - b.start), captions, offline, left }
}

/** What plays something, and yet no file that a timeline could name. */
function noSingleFile(media: Files, { tag, props: { src } }: SceneNode): string | undefined {
  // False or undefined for other tags, for a `src` that isn't text and for a file that can't be
  // resolved; all of these end as undefined below.
  const type = FILE_TAGS.has(tag) && typeof src === "string" && media.resolve(src)?.info.type
  return type === "sequence" ? "series of numbered pictures" : type === "remote" ? "clips from the web" : undefined
}

/** The one file on this machine that the element plays; numbered pictures are many, and web addresses none. */
function fileOf(media: Files, { tag, props: { src } }: SceneNode) {
  if (!FILE_TAGS.has(tag) || typeof src !== "string" || !src) return undefined
  const file = media.resolve(src)
  // The two types refused here are those that `noSingleFile` has words for, so such clips are
  // counted as left behind.
  return file?.abs && file.info.type !== "sequence" && file.info.type !== "remote" ? file : undefined
}

/**
 * With a window from 0.5, a clip that plays file seconds 10 to 11 at 0 to 1 gets `at` 0,
 * `duration` 0.5 and `sourceIn` 10.5.
 */
function handoffClip(
  clip: SceneClip,
  { abs, info }: Pick<ResolvedMedia, "abs" | "info">,
  first: number,
): Omit<HandoffClip, "styled"> {
  const { node, from, to, rate } = clip
  // A still has no time of its own, so its `sourceIn` and `playbackRate` props are passed over for
  // 0 and 1.
  const isStill = node.tag === "image"
  // Picture and sound count as present unless the file is known to lack them. The volume is the
  // one at the clip's first moment; `hasMovingLevel` tells that it changes later.
  return {
    element: node.source ?? null,
    kind: node.tag as HandoffClip["kind"],
    path: abs,
    at: from - first,
    duration: to - from,
    sourceIn: isStill ? 0 : sourceTime(clip, from),
    ...(clip.pictureLead !== 0 && { pictureLead: clip.pictureLead }),
    rate: isStill ? 1 : rate,
    hasVideo: node.tag !== "audio" && info.hasVideo !== false,
    hasAudio: !isStill && info.hasAudio !== false && !node.props.muted,
    volumeDb: decibels(keyframed(node, sourceTime(clip, from)).volume),
    hasMovingLevel: hasMovingLevel(node),
  }
}

const hasMovingLevel = (node: SceneNode) =>
  node.childrenOf("keyframeTrack").some(({ props }) => props.property === "volume") ||
  node.childrenOf("animation").some(({ props }) => props.type === "gain")

/** The words that start while the captions play, at their times in the output. */
function wordsIn(transcript: Transcript, { start, sourceIn, rate, from, to }: SceneClip, first: number): HandoffWord[] {
  // The inverse of `sourceTime`: with start 1, sourceIn 4 and rate 2, the word at 8 plays at 1 + 4
  // / 2 = 3.
  const playsAt = (time: number) => start + (time - sourceIn) / rate
  // A word begun before the window is left out whole, even if it ends inside. EDGE lets one in
  // that is early by a rounding error, which is why its start is held at 0. An end past the window
  // is cut to it.
  return paddedSegments(transcript)
    .flatMap(({ words }) => words)
    .map((word) => ({ text: word.text, start: playsAt(word.start), end: playsAt(word.end) }))
    .filter((word) => word.start >= from - EDGE && word.start < to)
    .map(({ text, start, end }) => ({ text, start: Math.max(0, start - first), end: Math.min(end, to) - first }))
}
