import { localAt, localIso } from "../../../../shared/publish/schedule"

/**
 * What people set in the fields of a plan, as it is stored: a day, or the moment at which this clock shows the time. One
 * in the hour that a change to summer time leaves out is as much later as the clock is.
 */
export const publishAtFrom = (day: string, time: string): string => (time ? localIso(localAt(day, time)) : day)
