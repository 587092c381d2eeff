import { offlineFiles, offlineSentence } from "../../../../shared/export/offline"
import type { HandoffPlan } from "../../../../shared/handoff/plan"

/** What a timeline file leaves behind, in sentences. */
export function timelineWarnings({ clips, captions, offline, left }: HandoffPlan): string[] {
  const warnings: string[] = []
  const files = offlineFiles(offline)
  if (files.length > 0) {
    warnings.push(`${offlineSentence(files)}. The timeline has gaps there: relink the files and export it again.`)
  }
  const stay = Object.entries(left).filter(([, count]) => count > 0)
  if (stay.length > 0) {
    const list = stay.map(([word, count]) => `${count} ${word}`).join(", ")
    warnings.push(
      `Only the footage, stills and sound go into the timeline: ${list} stay in Pelmor. Export the scene as video for the finished look.`,
    )
  }
  if (captions > 0) {
    warnings.push("Captions are not part of the timeline: export them as .srt or .vtt and import that file beside it.")
  }
  const styled = clips.filter((clip) => clip.styled).length
  if (styled > 0) {
    warnings.push(
      `${styled} clip(s) are moved, scaled, cropped, rotated or faded in Pelmor; the timeline places them full frame, without those changes.`,
    )
  }
  const retimed = clips.filter(({ rate }) => Math.abs(rate - 1) > 1e-6).length
  if (retimed > 0) {
    warnings.push(
      `${retimed} clip(s) play at another speed; the timeline places them at normal speed, so set the speed again there.`,
    )
  }
  const moving = clips.filter((clip) => clip.hasAudio && clip.hasMovingLevel).length
  if (moving > 0) {
    warnings.push(
      `${moving} clip(s) change their volume while they play; the timeline places them at the level that they begin with, so set their keyframes and fades again there.`,
    )
  }
  return warnings
}
