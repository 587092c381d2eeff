import type { ExportedAudio } from "../../../shared/export/job"
import { round } from "../../../shared/numbers"
import type { Master } from "./master"
import type { MixReading } from "./meter-mix"

// What a person or an agent should know about an export's sound.

/** A quieter mix would have its noise lifted as far. */
export const MAX_LOUDNESS_GAIN_DB = 20

/** What the first listen found that levelling can't cure. Only agents have tools to name. */
export function masterNotes(
  { issues, peakDb, lufs }: MixReading,
  master: Master,
  target: number,
  reader: "agent" | "person" = "agent",
): string[] {
  const notes: string[] = []
  const forAgents = (words: string, others = "") => (reader === "agent" ? words : others)
  const clipping = issues.find(({ code }) => code === "audio-clipping")
  if (clipping && peakDb + master.gainDb > master.ceilingDb) {
    const ranges = (clipping.ranges ?? []).slice(0, 3).map(([start, end]) => `${start}-${end} s`)
    const where = ranges.length > 0 ? ` (${ranges.join(", ")})` : ""
    notes.push(
      `Before levelling, the mix peaks at +${round(peakDb, 1)} dBFS${where}${forAgents(", which check reports as audio-clipping")}. The limiter kept the file under ${master.ceilingDb} dBTP, but a peak over full scale is usually a pop or two clips summing, and limiting flattens it without removing it. ${forAgents("Run check, fix it there", "Lower the clips there")}, and export again.`,
    )
  }
  const silent = lufs === null && issues.find(({ code }) => code === "audio-silent")
  if (silent) notes.push(silent.message)
  if (lufs !== null && target - lufs > MAX_LOUDNESS_GAIN_DB) {
    notes.push(
      `The mix is ${round(lufs, 1)} LUFS, so reaching ${target} LUFS would take +${round(target - lufs, 1)} dB, which would lift its noise as far: it was raised by ${MAX_LOUDNESS_GAIN_DB} dB at most. Check for a muted or very quiet voice clip, raise the quiet clips' volume${forAgents(" or audio_enhance the voice")}, then export again.`,
    )
  }
  return notes
}

/** The notes, and what is wrong with the sound of the written file. */
export function audioWarnings(audio: ExportedAudio | undefined): string[] {
  if (!audio) return []
  const { lufs, truePeak, target, gainDb = 0, notes = [] } = audio
  const warnings = [...notes]
  if (truePeak !== null && truePeak > 0) {
    const cure =
      target === null
        ? "Export with a loudness target (audio.loudness, such as -14), whose limiter holds peaks under -1 dBTP, or lower the loudest clips; check shows where."
        : "Lower the loudest clips (check shows where) and export again."
    warnings.push(`The sound peaks at +${truePeak} dBTP, so it clips and will distort on playback. ${cure}`)
  }
  if (target !== null && lufs !== null && Math.abs(lufs - target) > 1) {
    const why =
      lufs < target
        ? "the limiter held its peaks down, so the mix has more peak than body; compress the voice (audio_enhance) or lower the peaks, then export again"
        : "check the mix for a loud passage"
    // A gain held at its most has said so in a note.
    const more = gainDb >= MAX_LOUDNESS_GAIN_DB ? "" : `: ${why}`
    warnings.push(`The file is ${lufs} LUFS, not the ${target} LUFS asked for${more}.`)
  }
  return warnings
}
