// How a choice changes the settings, and which preset they are.

import type { ExportPreset } from "../../../../shared/export/presets"
import {
  AUDIO_CODECS,
  audioOnly,
  type ExportConfig,
  normalizeExport,
  VIDEO_CODECS,
} from "../../../../shared/export/settings"

/** The settings after a change. An absent member goes back to its default. */
export function patched(settings: ExportConfig | null | undefined, change: ExportConfig): ExportConfig {
  const video = { ...settings?.video, ...change.video }
  const audio = { ...settings?.audio, ...change.audio }

  // A new container starts from codecs of its own. Nobody chose that a sound file has no picture.
  if (change.format) {
    if (audioOnly(normalizeExport(settings).format)) delete video.enabled
    if (!VIDEO_CODECS[change.format].some((codec) => codec === video.codec)) delete video.codec
    if (!AUDIO_CODECS[change.format].some((codec) => codec === audio.codec)) delete audio.codec
  }
  if (change.video && "codec" in change.video && !change.audio?.codec) delete audio.codec

  // A file has one size.
  if (change.video && "resolution" in change.video) {
    delete video.width
    delete video.height
  } else if (change.video && ("width" in change.video || "height" in change.video)) delete video.resolution

  return { ...settings, ...change, video: stated(video), audio: stated(audio) }
}

/** Settings that write the same file have the same text. */
function canonical(settings: ExportConfig | null | undefined): string {
  const { format, video, audio } = normalizeExport(settings)
  const part = (values: { enabled?: boolean }) =>
    Object.entries(stated({ ...values, enabled: values.enabled !== false })).sort(([a], [b]) => (a < b ? -1 : 1))
  return JSON.stringify([format, VIDEO_CODECS[format].length > 0 ? part(video) : [], part(audio)])
}

export function matchPreset(
  settings: ExportConfig | null | undefined,
  presets: readonly ExportPreset[],
): ExportPreset | undefined {
  const text = canonical(settings)
  return presets.find((preset) => canonical(preset.settings) === text)
}

function stated<Part extends object>(part: Part): Part {
  return Object.fromEntries(Object.entries(part).filter(([, value]) => value !== undefined)) as Part
}
