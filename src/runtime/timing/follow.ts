// `follow`: captions show the words that a clip beside them plays.

import { MEDIA_TAGS } from "../../shared/source/tags"
import type { Transcript } from "../captions/transcript"
import { followTranscript } from "../scene/keep"
import { cutWindows, isCut, playbackRate, type SceneNode } from "../scene/node"
import type { Followed, Span, Spans } from "./spans"

/** The clip that `follow` names, or a sentence that says why it can't be one. */
export function followTarget(captions: SceneNode): SceneNode | string {
  const { follow } = captions.props
  if (typeof follow !== "string" || !follow)
    return "follow must be the id of a <video> or <audio> beside these captions."
  const siblings = captions.parent?.children ?? []
  const clip = siblings.find((node) => !node.isText && (node.id === follow || node.source === follow))
  if (!clip) {
    const reason = "no <video> or <audio> beside these captions has that id"
    return `follow names "${follow}", but ${reason}. Put the captions in the same parent as the clip.`
  }
  if (MEDIA_TAGS.has(clip.tag)) return clip
  return `follow names "${follow}", a <${clip.tag}>. Name the <video> or <audio> whose words these captions show.`
}

/** What the clip plays of its file; nothing when it plays nothing. `span` is that of a clip in one piece. */
export function followedParts(clip: SceneNode, span: Span | undefined): Followed | undefined {
  const parts = isCut(clip) ? cutWindows(clip) : span && span.end < Infinity ? [wholeClip(span)] : []
  if (parts.length === 0) return undefined
  const rate = playbackRate(clip)
  return { parts, rate, key: JSON.stringify([rate, parts]) }
}

/** The transcript that captions show: of a clip that they follow only what it plays, from when it plays. */
export function shownTranscript(captions: SceneNode, transcript: Transcript | null, spans: Spans): Transcript | null {
  const { follow, src } = captions.props
  // Captions without a file transcribe the scene, in scene time.
  if (!transcript || follow === undefined || follow === null || !src) return transcript
  const followed = spans.followed.get(captions)
  if (!followed) return null
  const known = shown.get(transcript) ?? new Map<string, Transcript>()
  const before = known.get(followed.key)
  if (before) return before
  if (known.size > 16) known.clear()
  const mapped = followTranscript(transcript, followed.parts, followed.rate)
  known.set(followed.key, mapped)
  shown.set(transcript, known)
  return mapped
}

/** Mapped transcripts by what they were mapped onto: drawing keeps the caption pages of each. */
const shown = new WeakMap<Transcript, Map<string, Transcript>>()

function wholeClip({ start, end, rate, sourceIn }: Span) {
  return { index: 0, sourceIn, sourceOut: sourceIn + (end - start) * rate, start, end }
}
