import { originalPositionFor, TraceMap } from "@jridgewell/trace-mapping"
import type { BuildFailure, Location } from "esbuild"
import type { Module } from "./source/transform"

/** What the bundler says of a failed build, a line for each error, with places in the source as its author wrote it. */
export function errorText({ errors }: BuildFailure, mapOf: (file: string) => Module["map"] | undefined): string {
  return errors
    .map(({ text, location }) => {
      const told = `${text}${helpWith(text)}`
      return location ? `${placeOf(location, mapOf(location.file))}: ${told}` : told
    })
    .join("\n")
}

/** What the bundler can't know of projects. */
function helpWith(text: string): string {
  if (text.startsWith("No matching export")) return ". A type needs `import type`."
  const [, missing] = /^Could not resolve "((?:@[^"/]+\/)?[^"./@][^"/]*)/.exec(text) ?? []
  if (!missing) return ""
  return /^react\b/.test(missing)
    ? ". Projects are written with Solid, not React: signals and the like come from solid-js."
    : `. If it is a package, run npm install ${missing} in the project's folder.`
}

function placeOf({ file, line, column }: Location, map: Module["map"] | undefined): string {
  const origin = map && originalPositionFor(new TraceMap(map), { line, column })
  return origin?.line ? `${file}:${origin.line}:${origin.column}` : `${file}:${line}:${column}`
}
