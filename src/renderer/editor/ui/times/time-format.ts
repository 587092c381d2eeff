import { smpte } from "../../../../shared/time"

/** Minutes, seconds and hundredths; hours, minutes, seconds and frames; or frames alone. */
export const TIME_FORMATS = ["standard", "timecode", "frames"] as const

export type TimeFormat = (typeof TIME_FORMATS)[number]

export function formatTime(time: number, format: TimeFormat, fps = 30): string {
  if (format === "frames") return `${Math.round(time * fps)}f`
  if (format === "timecode") return smpte(time, fps)
  const hundredths = Math.floor(time * 100)
  const parts = [Math.floor(hundredths / 6000), Math.floor(hundredths / 100) % 60, hundredths % 100]
  return parts.map((part) => String(part).padStart(2, "0")).join(":")
}
