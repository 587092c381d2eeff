import { round } from "../../../shared/numbers"
import { idOf } from "../../../shared/source/address"

// How one element of a film moves, as markup that others can use: an agent matches the times as well as the look.

export interface Movement {
  /** What moves: "slideUp in". */
  what: string
  /** In seconds of the scene. */
  start: number
  end: number
}

interface Origin {
  /** The element's address. */
  source: string
  start: number
  end: number
  windows: readonly Movement[]
}

/** Wherever the markup is pasted, elements get ids anew. */
const ID = /\s+id=(?:"[^"]*"|'[^']*'|\{\s*(?:"[^"]*"|'[^']*'|`[^`$]*`)\s*\})/g

const MEDIA = /\b(src|mask)=(?:"([^"]*)"|'([^']*)')/g

const seconds = (time: number) => `${round(time, 2)}s`

export function motionMarkup(markup: string, { source, start, end, windows }: Origin): string {
  const files = new Set<string>()
  const free = markup.replace(ID, "").replace(MEDIA, (_all, name: string, one?: string, other?: string) => {
    const file = (one ?? other ?? "").split(/[/\\]/).at(-1) || "media"
    files.add(file)
    return `${name}="REPLACE-WITH-YOUR-${file}"`
  })
  const head = [
    `Motion from ${source}, on screen ${seconds(start)} to ${seconds(end)} of its scene.`,
    ...windows.map(
      ({ what, start, end }) => `- ${what}: ${seconds(start)} to ${seconds(end)} (${seconds(end - start)})`,
    ),
    ...(files.size > 0 ? [`Media sources were replaced: point src at your own files (${[...files].join(", ")}).`] : []),
    "Paste it inside a scene, then capture it and compare with the strip beside this file.",
  ]
  return `{/*\n${head.map((line) => `  ${line}`).join("\n")}\n*/}\n${free.trim()}\n`
}

/** The name of the file that keeps an element's motion: "title-pop" for "index.tsx:titlePop". */
export function motionName(address: string): string {
  const name = idOf(address)
    .replace(/([a-z0-9])([A-Z])/g, "$1-$2")
    .replace(/[^A-Za-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .toLowerCase()
  return name || "motion"
}
