// The parts of a colour grade that can each be switched off. The switch is a prop of the section's name.

import type { Props } from "../scene/node"

export type GradeSectionId = "basic" | "creative" | "curves" | "wheels" | "hsl" | "vignette"

export interface GradeSection {
  id: GradeSectionId
  title: string
  /** Whether it is on where the source doesn't say. */
  on: boolean
}

export const GRADE_SECTIONS: readonly GradeSection[] = [
  { id: "basic", title: "Basic Correction", on: true },
  { id: "creative", title: "Creative", on: true },
  { id: "curves", title: "Curves", on: true },
  { id: "wheels", title: "Color Wheels", on: true },
  { id: "hsl", title: "HSL Secondary", on: false },
  { id: "vignette", title: "Vignette", on: true },
]

export function isSectionOn(props: Readonly<Props>, id: GradeSectionId): boolean {
  const value = props[id]
  return typeof value === "boolean" ? value : GRADE_SECTIONS.some((section) => section.id === id && section.on)
}
