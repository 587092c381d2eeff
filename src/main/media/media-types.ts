import { extname } from "node:path"

/** Code bears the name ".mts" as well, so it isn't served from everywhere. */
const MEDIA: Record<string, string> = {
  ".mp4": "video/mp4",
  ".m4v": "video/mp4",
  ".mov": "video/quicktime",
  ".webm": "video/webm",
  ".mkv": "video/x-matroska",
  ".avi": "video/x-msvideo",
  ".ogv": "video/ogg",
  ".mxf": "application/mxf",
  ".m2ts": "video/mp2t",
  ".mpg": "video/mpeg",
  ".mp3": "audio/mpeg",
  ".m4a": "audio/mp4",
  ".aac": "audio/aac",
  ".wav": "audio/wav",
  ".ogg": "audio/ogg",
  ".opus": "audio/opus",
  ".flac": "audio/flac",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".webp": "image/webp",
  ".gif": "image/gif",
  ".svg": "image/svg+xml",
  ".avif": "image/avif",
  ".tif": "image/tiff",
  ".tiff": "image/tiff",
}

const FONTS: Record<string, string> = {
  ".ttf": "font/ttf",
  ".otf": "font/otf",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
}

/** The type of a media file by its name. */
export const mimeOf = (path: string): string | undefined => MEDIA[extname(path).toLowerCase()]

/** The type of a file that a picture can be made of: media and fonts. */
export const servedTypeOf = (path: string): string | undefined => mimeOf(path) ?? FONTS[extname(path).toLowerCase()]

const CONTAINERS: Record<string, string> = {
  mp3: "MP3",
  wav: "WAVE",
  ogg: "Ogg",
  flac: "FLAC",
  aac: "ADTS",
  mpegts: "MPEG-TS",
  avi: "AVI",
  gif: "GIF",
  png_pipe: "PNG",
  image2: "Image",
  jpeg_pipe: "JPEG",
  webp_pipe: "WebP",
}

/** A container's short name for people, from the prober's. */
export function containerName(format: string | null, path: string): string | null {
  const extension = extname(path).toLowerCase()
  if (format?.startsWith("mov,mp4")) return extension === ".mov" ? "QuickTime" : "MP4"
  if (format?.startsWith("matroska,webm")) return extension === ".webm" ? "WebM" : "Matroska"
  return CONTAINERS[format ?? ""] ?? format
}
