import type { Answered } from "../../../../main/ipc/channels"
import type { IconName } from "../../ui/icon"

// How a workspace and its accounts are drawn and read.

export type LinkedAccount = Answered<"workspace:get">["accounts"][number]
export type Platform = LinkedAccount["platform"]

/** The icons on offer. All are bright: dark ones vanish on the window's ground. */
export const EMOJI = [..."🍿 🔥 ✨ 🚀 💡 🎨 🎯 📚 🌱 🌍 ⚽ 🏆 💪 🍕 🎉 😄 🧠 💎 🌈 🦄 ❤\uFE0F ⭐ 📈 ✈\uFE0F".split(" ")]

/** The squares behind a letter. */
export const TINTS = ["#5b6ee1", "#2f9e8f", "#c05c8b", "#c27c2c", "#7a5cc0", "#3a87c8", "#5c9a3c", "#b5523b"]
/** For a workspace that isn't made yet. */
const NEUTRAL_TINT = "var(--raised-hover)"

export const PLATFORM_LABELS: Record<Platform, string> = {
  youtube: "YouTube",
  instagram: "Instagram",
  tiktok: "TikTok",
  other: "Website",
}
export const PLATFORM_ICONS: Record<Platform, IconName> = {
  youtube: "youtube",
  instagram: "instagram",
  tiktok: "tiktok",
  other: "globe",
}

const graphemes = (text: string) => [...new Intl.Segmenter().segment(text.trim())].map(({ segment }) => segment)

/** Characters as people see them: a flag or a face of any skin is one. */
const firstGrapheme = (text: string) => graphemes(text)[0] ?? ""
export const lastGrapheme = (text: string) => graphemes(text).at(-1) ?? ""

export const initial = (name: string) => firstGrapheme(name).toUpperCase() || "W"

/** The colour stays when the workspace is renamed, as its id does. */
export function tint(id: string | undefined): string {
  if (!id) return NEUTRAL_TINT
  let hash = 0
  for (const character of id) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0
  return TINTS[hash % TINTS.length]!
}

export function projectCount(count: number): string {
  if (count === 0) return "No projects"
  return count === 1 ? "1 project" : `${count} projects`
}

export function accountName({ handle, url }: Pick<LinkedAccount, "handle" | "url">): string {
  return handle ? `@${handle}` : url.replace(/^https?:\/\/(www\.)?/i, "").replace(/\/$/, "")
}

/** A name without its site. With a dot and no "@" it would be an address. */
export const isHandle = (typed: string) => /^(@[\w.-]+|[\w-]+)$/.test(typed.trim())
