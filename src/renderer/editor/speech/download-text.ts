// How a download of models stands, in words.

interface Download {
  /** Bytes. */
  received: number
  total: number
  /** Bytes a second. */
  rate?: number
}

export function sizeText(bytes: number | undefined): string {
  // Catches undefined, 0 and NaN with the first test and negative numbers with the second.
  if (!bytes || !(bytes > 0)) return "0 MB"
  // 400 bytes would round to 0 KB, so 1 is the least.
  if (bytes < 1e6) return `${Math.max(1, Math.round(bytes / 1e3))} KB`
  return bytes < 1e9 ? `${Math.round(bytes / 1e6)} MB` : `${(bytes / 1e9).toFixed(1)} GB`
}

function etaText(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds < 0) return ""
  if (seconds < 60) return "less than a minute left"
  // Rounding comes before the split into hours: 3570 s become 60 minutes and read "about 1 h
  // left".
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `about ${minutes} min left`
  const rest = minutes % 60
  return `about ${Math.floor(minutes / 60)} h${rest === 0 ? "" : ` ${rest} min`} left`
}

/**
 * Rounding down keeps 100 from showing before every byte is there.
 */
export const percent = ({ received, total }: Download): number =>
  total > 0 ? Math.min(100, Math.floor((received / total) * 100)) : 0

export function downloadText({ received, total, rate = 0 }: Download): string {
  // Without a rate there is no estimate, and the separator goes with it. More bytes than the total
  // make the seconds negative, which etaText also turns into nothing.
  const left = rate > 0 ? etaText((total - received) / rate) : ""
  return `${sizeText(received)} of ${sizeText(total)}${left && ` · ${left}`}`
}
