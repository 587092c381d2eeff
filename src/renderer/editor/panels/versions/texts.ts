/** How long ago something was, as people say it; a date from the next day on. */
export function ago(at: number, now = Date.now()): string {
  // A time in the future counts as 0 seconds, so it reads "just now".
  const seconds = Math.max(0, Math.round((now - at) / 1000))
  if (seconds < 45) return "just now"
  // Rounds to the nearest minute: 90 s give 1.5 and so "2 min ago", and 3599 s still read "60 min
  // ago".
  if (seconds < 3600) return `${Math.max(1, Math.round(seconds / 60))} min ago`
  if (seconds < 86_400) return `${Math.round(seconds / 3600)} h ago`
  const date = new Date(at)
  const isThisYear = date.getFullYear() === new Date(now).getFullYear()
  // The year is added only if it isn't the current one.
  return date.toLocaleDateString(undefined, { day: "numeric", month: "short", ...(!isThisYear && { year: "numeric" }) })
}

const [KIB, MIB, GIB] = [1024, 1024 ** 2, 1024 ** 3]

export function bytes(count: number): string {
  // There is no unit below KB, so anything under 512 bytes rounds to "0 KB".
  if (count < MIB) return `${Math.round(count / KIB)} KB`
  if (count < GIB) return `${(count / MIB).toFixed(count < 10 * MIB ? 1 : 0)} MB`
  return `${(count / GIB).toFixed(1)} GB`
}
