import { offlineSentence } from "../../../shared/export/offline"
import { Failure } from "../../../shared/failure"
import { exactRate } from "../../../shared/frame-rate"
import {
  type CaptionFormat,
  type HandoffFormat,
  type HandoffResult,
  isCaptionFormat,
} from "../../../shared/handoff/format"
import type { HandoffPlan } from "../../../shared/handoff/plan"
import { round } from "../../../shared/numbers"
import { madeFiles, writeNew } from "../../files/project/made-files"
import { writeFileAtomic } from "../../files/writing/write-file"
import { captionCues, toSrt, toVtt } from "./captions"
import { sourceFacts } from "./source-facts"
import { toFcpxml } from "./timeline/fcpxml"
import { laneClips } from "./timeline/lanes"
import { timelineWarnings } from "./timeline/warnings"
import { toXmeml } from "./timeline/xmeml"

/** A scene that holds nothing for the format. */
export class HandoffError extends Failure {
  constructor(message: string) {
    super("invalid-input", message)
  }
}

interface HandoffText {
  text: string
  result: Omit<HandoffResult, "path">
}

/** Writes a scene as captions or as a timeline, under the first free name or over what is there. */
export async function writeHandoff(
  plan: HandoffPlan,
  format: HandoffFormat,
  path: string,
  isOver = false,
): Promise<HandoffResult> {
  const { text, result } = await handoffText(plan, format)
  if (isOver) await writeFileAtomic(path, text)
  const written = isOver ? path : await writeNew(path, text)
  await (await madeFiles()).addFilm(written)
  return { path: written, ...result }
}

export async function handoffText(plan: HandoffPlan, format: HandoffFormat): Promise<HandoffText> {
  const { text, ...held } = isCaptionFormat(format) ? captions(plan, format) : await timeline(plan, format)
  const { duration, fps } = plan.scene
  const { value, text: frameRate } = exactRate(fps)
  return { text, result: { format, ...held, duration: round(duration), fps: round(value), frameRate } }
}

function captions({ scene, words, captions, offline }: HandoffPlan, format: CaptionFormat) {
  const unmade = offline.filter(({ kind }) => kind === "captions")
  if (unmade.length > 0) throw new HandoffError(`${offlineSentence(unmade)}.`)
  const cues = captionCues(words)
  if (cues.length === 0) {
    throw new HandoffError(
      captions > 0
        ? `The captions in scene ${scene.id} have no words in the range. Check the range, or that their transcript has words there.`
        : `Scene ${scene.id} has no <captions> to export. Add one (without src it transcribes the scene's sound) or give it a transcript from media_transcribe as src, then export again.`,
    )
  }
  return { text: format === "srt" ? toSrt(cues) : toVtt(cues), cues: cues.length }
}

async function timeline(plan: HandoffPlan, format: Exclude<HandoffFormat, CaptionFormat>) {
  const { pictures, sounds } = laneClips(plan)
  // Muted sound and what is shorter than a frame leave nothing to place.
  if (pictures.length + sounds.length === 0) {
    throw new HandoffError(
      `Scene ${plan.scene.id} has no video, still or sound clip in the range, so a timeline would be empty. A timeline carries the cut of the footage; export the scene as video for graphics.`,
    )
  }
  const facts = await sourceFacts(plan.clips.map(({ path }) => path))
  const warnings = timelineWarnings(plan)
  return {
    text: format === "fcpxml" ? toFcpxml(plan, facts) : toXmeml(plan, facts),
    clips: plan.clips.length,
    ...(warnings.length > 0 && { warnings }),
  }
}
