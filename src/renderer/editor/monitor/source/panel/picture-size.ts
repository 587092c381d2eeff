import type { Size } from "../../../../../runtime/draw/box"

/** How large a picture shows: as large as the room allows, or times a scale. */
export function pictureSize(room: Size, { width, height }: Size, zoom: "fit" | number): Size {
  if (!(width > 0 && height > 0)) return { width: 0, height: 0 }
  const scale = zoom === "fit" ? Math.min(room.width / width, room.height / height) : zoom
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** As many pixels as are seen and as the picture has; a lower resolution draws fewer. */
export function bufferSize(shown: Size, picture: Size, density: number, resolution: number): Size {
  const width = Math.max(1, Math.round(Math.min(shown.width * density, picture.width || Infinity) * resolution))
  return { width, height: Math.max(1, Math.round((width * shown.height) / Math.max(1, shown.width))) }
}
