// What people set in the fields of a plan, as it is stored.

const two = (value: number) => String(value).padStart(2, "0")

/** A day, and where a time is given the time with the offset that the viewer's clock has on that day. */
export function publishAtFrom(day: string, time: string, offsetMinutes = offsetAt(day, time)): string {
  if (!time) return day
  const offset = Math.abs(offsetMinutes)
  return `${day}T${time}:00${offsetMinutes < 0 ? "-" : "+"}${two(Math.floor(offset / 60))}:${two(offset % 60)}`
}

/** Minutes east of UTC. */
const offsetAt = (day: string, time: string) => -new Date(`${day}T${time || "00:00"}`).getTimezoneOffset()
