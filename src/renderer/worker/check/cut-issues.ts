/*
 * Walks a subtree for mistakes around cut clips: keep ranges that can't be used, captions that
 * follow a clip without a transcript, and cuts that fall inside spoken words. The last check needs
 * both sides, so it starts from the captions, finds the clip they follow and compares its keep
 * ranges with their transcript.
 */
import { edgesInsideWords, keepRanges } from "../../../runtime/scene/keep"
import { frameRateOf, isCut, type SceneNode } from "../../../runtime/scene/node"
import { followTarget } from "../../../runtime/timing/follow"
import { counted } from "../../../shared/numbers"
import type { ExactMount } from "../exact-frame"
import { type Finding, warning } from "./finding"

const LISTED = 5

/** What is wrong with the cut clips of the subtree, and with the captions that follow them. */
export async function cutIssues({ media }: Pick<ExactMount, "media">, root: SceneNode): Promise<Finding[]> {
  const findings: Finding[] = []
  for (const node of root.walk()) {
    if (isCut(node)) {
      const { problems } = keepRanges(node.props.keep, frameRateOf(node))
      const sentence = `${problems.join(" ")} Those ranges are skipped. Fix them in keep.`
      if (problems.length > 0) findings.push(warning("cut-warning", sentence, node))
    }
    const { follow, src } = node.props
    if (node.tag !== "captions" || !follow) continue
    if (!src) {
      const sentence =
        "Captions with follow need src: the transcript of the clip's file, in the file's time (media_transcribe writes one)."
      findings.push(warning("cut-warning", sentence, node))
      continue
    }
    const clip = followTarget(node)
    // A text instead of a clip means there is nothing to compare, and neither is there for a clip
    // without cuts.
    if (typeof clip === "string" || !isCut(clip)) continue
    // The result of this first call is dropped; the transcript is read again once it has settled.
    // Without one, no edges are reported.
    media.transcript(node)
    await media.transcriptSettled(node)
    const transcript = media.transcript(node)
    const edges = transcript ? edgesInsideWords(clip.props.keep, transcript) : []
    if (edges.length > 0) findings.push(warning("cut-warning", clippedWords(clip, edges), clip))
  }
  return findings
}

function clippedWords(clip: SceneNode, edges: readonly string[]): string {
  const count = `${counted(edges.length, "cut edge")} of ${clip.id}`
  // Of seven edges, five are written out and "..." stands for the rest, while the count still says
  // seven.
  const listed = edges.slice(0, LISTED).join("; ") + (edges.length > LISTED ? "; ..." : "")
  return `${count} fall inside words, which clips speech: ${listed}. Move each to the word's start or end (transcript_cut cuts on word edges).`
}
