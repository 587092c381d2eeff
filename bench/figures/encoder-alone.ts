import { spawn } from "node:child_process"
import { once } from "node:events"
import { createWriteStream } from "node:fs"
import { constants, setPriority } from "node:os"
import { join } from "node:path"
import type { App } from "../../src/main/app"
import { videoEncoder } from "../../src/main/export/codec/choose-encoder"
import { encoderArgs } from "../../src/main/export/encoder-args"
import { exportScene } from "../../src/main/export/export-scene"
import { ffmpegPath } from "../../src/main/media/ffmpeg"
import type { ExportPlan } from "../../src/shared/export/plan"
import { normalizeExport } from "../../src/shared/export/settings"

/** What exports are held against. */
export interface EncoderAlone {
  name: string
  /** So many frames it writes each time. */
  frames: number
  write(): Promise<unknown>
}

export async function exportFilm({ services }: App, project: string): Promise<void> {
  await (await exportScene(services, project, "main", "film.mp4", { replace: true })).finished
}

/** Exports once, and keeps the frames as they came in that folder: ffmpeg writes the same ones, told the same. */
export async function encoderAlone(app: App, project: string, folder: string): Promise<EncoderAlone> {
  const { exporter } = app.services
  const { beginExport, writeFrame } = exporter
  const raw = join(folder, "frames.raw")
  const kept = createWriteStream(raw)
  let plan: ExportPlan | undefined
  exporter.beginExport = (id, drawn) => {
    plan = drawn
    return beginExport.call(exporter, id, drawn)
  }
  exporter.writeFrame = async (id, frame, index) => {
    if (!kept.write(frame)) await once(kept, "drain")
    return writeFrame.call(exporter, id, frame, index)
  }
  await exportFilm(app, project)
  Object.assign(exporter, { beginExport, writeFrame })
  kept.end()
  await once(kept, "close")
  const encoder = await videoEncoder("avc")
  const args = encoderArgs(plan!, normalizeExport(), encoder, undefined, join(folder, "alone.mp4"))
  return { name: encoder.name, frames: plan!.frames, write: () => encodeAlone(raw, args) }
}

/** Writes raw frames, so many times over, from a pipe and at the priority that exports give to their encoder. */
export async function encodeAlone(raw: string, args: readonly string[], times = 1): Promise<void> {
  const feed = `for i in $(seq ${times}); do cat "$0"; done | "$@"`
  const child = spawn("sh", ["-c", feed, raw, ffmpegPath(), "-loglevel", "error", ...args], { stdio: "inherit" })
  setPriority(child.pid!, constants.priority.PRIORITY_BELOW_NORMAL)
  await once(child, "close")
}
