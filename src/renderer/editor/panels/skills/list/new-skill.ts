import { createSignal } from "solid-js"
import { beginningOf } from "../../../../../shared/text/beginning"

// A skill that a person begins: its name, and the text that it starts with.

const NAME = /^[a-z0-9]+(-[a-z0-9]+)*$/
const NAME_MAX = 64
const DESCRIPTION_MAX = 1000
/** Of the app's own. */
const APP_PREFIX = "pelmor-"

const [asked, setAsked] = createSignal(0)

/** How often somebody has asked for a new skill from outside the panel. */
export const newSkillAsked = asked

/** Has the panel open its form, also one that is about to show. */
export const askNewSkill = () => void setAsked((count) => count + 1)

/** What somebody typed, as a skill can be called. */
export function skillName(typed: string): string {
  return typed
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replace(/^[^a-z0-9]+/, "")
    .replace(/[^a-z0-9]+/g, "-")
    .slice(0, NAME_MAX)
    .replace(/-$/, "")
}

/** Why a skill can't be called so. */
export function nameProblem(name: string, taken: readonly string[]): string | undefined {
  if (!name) return "Give the skill a name."
  if (!NAME.test(name)) return "Use letters, digits and hyphens."
  if (name.startsWith(APP_PREFIX)) return `Names starting with ${APP_PREFIX} belong to the app.`
  return taken.includes(name) ? `There is already a skill called ${name}.` : undefined
}

/** The text of a new skill, which agents can follow from the start. */
export function newSkillText(name: string, purpose: string): string {
  const said = purpose.trim().replace(/\s+/g, " ").replace(/\.$/, "")
  const what = said || `making videos in the ${name} style`
  const description = /^use when/i.test(what) ? what : `Use when ${what.charAt(0).toLowerCase()}${what.slice(1)}`
  return `---
name: ${name}
description: ${beginningOf(`${description}.`, DESCRIPTION_MAX)}
---

# ${name}

What a video made with this skill should look and feel like. Add reference videos, study them,
and fill in each section, or ask the agent to.

## Pacing

## Captions and type

## Motion

How titles, captions and transitions move: from where, how fast, the easing, any overshoot.

## Color and look

## Sound

## Structure and hook
`
}
