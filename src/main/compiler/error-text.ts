import { originalPositionFor, TraceMap } from "@jridgewell/trace-mapping"
import type { BuildFailure, Location } from "esbuild"
import type { Module } from "./source/transform"

/** What the bundler says of a failed build, a line for each error, with places in the source as its author wrote it. */
export function errorText({ errors }: BuildFailure, mapOf: (file: string) => Module["map"] | undefined): string {
  return errors
    .map(({ text, location }) => (location ? `${placeOf(location, mapOf(location.file))}: ${text}` : text))
    .join("\n")
}

function placeOf({ file, line, column }: Location, map: Module["map"] | undefined): string {
  const origin = map && originalPositionFor(new TraceMap(map), { line, column })
  return origin?.line ? `${file}:${origin.line}:${origin.column}` : `${file}:${line}:${column}`
}
