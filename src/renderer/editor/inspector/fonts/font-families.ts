import { createSignal } from "solid-js"
import type { FontFamily } from "../../../../shared/fonts/fonts"
import { localFaces } from "../../../fonts/local"
import { createStored } from "../../ui/stored"

const [families, setFamilies] = createSignal<readonly FontFamily[]>()
let isAsked = false

/** The families of this machine and the app; absent until they are known. They are asked for once in a page's life. */
export function fontFamilies(): readonly FontFamily[] | undefined {
  if (!isAsked) {
    isAsked = true
    localFaces().then(setFamilies, (error) => {
      console.warn(`The fonts of this machine can't be listed: ${error}`)
      setFamilies([])
    })
  }
  return families()
}

const [stored, setStored] = createStored<unknown[]>("pelmor.recentFonts", [], Array.isArray)

/** The families chosen lately, the last one first. */
export const recentFonts = () => stored().filter((name): name is string => typeof name === "string")
export const setRecentFonts: (names: string[]) => void = setStored

/** Draws a name in its own face, and what that lacks in the window's. */
export const inItsFace = (family: string) => ({ "font-family": `"${family.replace(/["\\]/g, "")}", Inter, system-ui` })
