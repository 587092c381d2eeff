// Going from marker to marker. The source holds times to a few places only, so a frame tells whether two are the same.

import type { Marker } from "../../../../runtime/timing/markers"

const halfFrame = (fps: number) => 0.5 / fps

export const markersAt = (markers: readonly Marker[], time: number, fps: number) =>
  markers.filter((marker) => Math.abs(marker.time - time) <= halfFrame(fps))

/** Markers come earliest first. */
export const nextMarker = (markers: readonly Marker[], time: number, fps: number) =>
  markers.find((marker) => marker.time > time + halfFrame(fps))

export const previousMarker = (markers: readonly Marker[], time: number, fps: number) =>
  markers.findLast((marker) => marker.time < time - halfFrame(fps))

/** The renders of a loop share one element, so none of them can be changed alone. */
export const isFromLoop = (markers: readonly Marker[], { source }: Marker) =>
  markers.filter((marker) => marker.source === source).length > 1
