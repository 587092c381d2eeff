// Everything that the Effects panel offers. Each entry is something that the picture really shows or that is really heard.

import { LOOK_LABELS, LOOKS } from "../../../../runtime/grade/choices"
import type { Props } from "../../../../shared/source/edits"
import { ANIMATION_NAMES, EFFECT_NAMES, effectDefault, NEW_SHADOW, NEW_STROKE, TRANSITION_NAMES } from "./effect-types"

/** Decides what it goes on, and how. */
export type EffectKind = "effect" | "style" | "animation" | "transition" | "audio" | "look"

/**
 * An entry is plain data. `refusal` picks its rule by `kind`, and `planEffect` makes the edit from
 * `tag` and `props`.
 */
export interface EffectEntry {
  /**
   * A drag carries only this, and `entryById` finds the entry again by it, so no two entries may
   * share one.
   */
  id: string
  name: string
  /** It is found by these, too. */
  words?: string
  /** Its folder, and the one within that where there is one. */
  path: readonly [folder: string, inner?: string]
  kind: EffectKind
  /** The element that it adds to a clip. A transition is a prop of the clip itself. */
  tag?: string
  props: Readonly<Props>
}

/**
 * The first part of an entry's `path` has to match one of these letter for letter. `path` is typed
 * as plain strings, so the compiler won't catch a misspelt folder.
 */
export const FOLDERS = ["Color Presets", "Audio Effects", "Video Effects", "Video Transitions", "Animations"] as const

/** What other editors call them, by their types. */
const WORDS: Readonly<Record<string, string>> = {
  brightness: "exposure light dark",
  saturate: "colour vibrance",
  blur: "soften defocus",
  grayscale: "black and white monochrome desaturate",
  hueRotate: "colour shift",
  invert: "negative",
  sepia: "vintage",
  opacity: "transparent",
  dissolve: "crossfade mix",
  fadeToBlack: "fade",
  fadeToWhite: "fade flash",
  slideFromLeft: "push",
  slideFromRight: "push",
  grow: "zoom scale",
  shrink: "zoom scale",
  spin: "rotate turn",
  twist: "rotate turn",
  appearWord: "typewriter",
  appearChar: "typewriter letters",
  scramble: "decode glitch",
  gain: "volume",
  shadow: "drop shadow",
  stroke: "outline border",
}

/**
 * `LOOKS` and `LOOK_LABELS` are matched by index. Dropping "none" inside `flatMap`, rather than
 * filtering it out first, keeps `i` in step with the labels.
 */
const looks = LOOKS.flatMap((look, i): EffectEntry[] => {
  if (look === "none") return []
  const name = LOOK_LABELS[i]!
  return [{ id: `look.${look}`, name, path: ["Color Presets"], kind: "look", tag: "colorGrade", props: { look } }]
})

/**
 * These add an `animation` element like those further down, but their kind is "audio", so they are
 * judged by the rule for sound. "in" gives a `gain` of 0.5 seconds without a phase; "out" adds
 * `phase: "out"`.
 */
const fades = (["in", "out"] as const).map((phase): EffectEntry => {
  return {
    id: `audio.gain.${phase}`,
    name: phase === "in" ? "Fade In" : "Fade Out",
    words: WORDS.gain,
    path: ["Audio Effects"],
    kind: "audio",
    tag: "animation",
    props: { type: "gain", duration: 0.5, ...phaseProps(phase) },
  }
})

/**
 * `folder` is the inner one, within "Video Effects". The starting `value` comes from
 * `effectDefault`: 8 for `blur`, 90 for `hueRotate` and 0.5 for the rest.
 */
const effects = (folder: string, ...types: (keyof typeof EFFECT_NAMES)[]) =>
  types.map((type): EffectEntry => {
    return {
      id: `effect.${type}`,
      name: EFFECT_NAMES[type],
      words: WORDS[type],
      path: ["Video Effects", folder],
      kind: "effect",
      tag: "effect",
      props: { type, value: effectDefault(type) },
    }
  })

/**
 * The tag is also the key for the id and the search words: "shadow" gives `style.shadow`, found by
 * "drop shadow".
 */
const style = (tag: string, name: string, props: Props): EffectEntry => {
  return { id: `style.${tag}`, name, words: WORDS[tag], path: ["Video Effects", "Style"], kind: "style", tag, props }
}

/**
 * Without a `tag`, `planEffect` sets `transition` on the clip itself instead of inserting a child.
 */
const transitions = (folder: string, ...types: (keyof typeof TRANSITION_NAMES)[]) =>
  types.map((type): EffectEntry => {
    return {
      id: `transition.${type}`,
      name: TRANSITION_NAMES[type],
      words: WORDS[type],
      path: ["Video Transitions", folder],
      kind: "transition",
      props: { transition: { type, duration: 1 } },
    }
  })

/**
 * `gain` is left out because `fades` offers it under "Audio Effects". Each other type comes twice
 * under the same name, so the phase in the id tells them apart: `animation.fade.in` and
 * `animation.fade.out`.
 */
const animations = (["in", "out"] as const).flatMap((phase) =>
  Object.entries(ANIMATION_NAMES)
    .filter(([type]) => type !== "gain")
    .map(([type, name]): EffectEntry => {
      return {
        id: `animation.${type}.${phase}`,
        name,
        words: WORDS[type],
        path: ["Animations", phase === "in" ? "In" : "Out"],
        kind: "animation",
        tag: "animation",
        props: { type, duration: 0.5, ...phaseProps(phase) },
      }
    }),
)

/** Animations come in unless they say otherwise. */
function phaseProps(phase: "in" | "out"): Props {
  return phase === "out" ? { phase } : {}
}

/**
 * The groups follow the order of `FOLDERS`. The helpers used here are constants, so this list has
 * to stay below them.
 */
export const CATALOG: readonly EffectEntry[] = [
  ...looks,
  ...fades,
  ...effects("Adjust", "brightness", "contrast", "saturate"),
  ...effects("Blur", "blur"),
  ...effects("Color", "grayscale", "hueRotate", "invert", "sepia"),
  style("shadow", "Shadow", NEW_SHADOW),
  style("stroke", "Stroke", NEW_STROKE),
  ...effects("Transparency", "opacity"),
  ...transitions("Dissolve", "dissolve", "fadeToBlack", "fadeToWhite"),
  ...transitions("Slide", "slideFromLeft", "slideFromRight"),
  ...animations,
]

/**
 * Built once, when the module loads. Of two entries with the same id, the map would keep only the
 * later one.
 */
const byId = new Map(CATALOG.map((entry) => [entry.id, entry]))

export const entryById = (id: string): EffectEntry | undefined => byId.get(id)
