import { isRecord } from "../../shared/is-record"
import { ifUnreadable } from "../files/if-missing"
import { readOwn } from "../files/project/own-files"

/** What a project's `tsconfig.json` says of where imports lead; the bundler reads no such file itself. */
export interface PathAliases {
  baseUrl?: string
  paths?: Record<string, string[]>
}

export async function readPathAliases(project: string): Promise<PathAliases> {
  const text = await readOwn(project, "tsconfig.json").catch(ifUnreadable(null))
  if (!text || !/"(paths|baseUrl)"/.test(text)) return {}
  const config = await parse(text).catch(() => undefined)
  const { compilerOptions } = isRecord(config) ? config : {}
  const { baseUrl, paths } = isRecord(compilerOptions) ? compilerOptions : {}
  return {
    ...(typeof baseUrl === "string" && { baseUrl }),
    ...(isRecord(paths) && { paths: Object.fromEntries(Object.entries(paths).filter(isAlias)) }),
  }
}

async function parse(text: string): Promise<unknown> {
  try {
    return JSON.parse(text)
  } catch {
    // It may have comments. Few do, and this takes half a second to load.
    return (await import("jsonc-morph")).parseToValue(text)
  }
}

function isAlias(entry: [string, unknown]): entry is [string, string[]] {
  return Array.isArray(entry[1]) && entry[1].every((place) => typeof place === "string")
}
