/*
 * Gathers the entries of the rooms under the names by which the page looks them up. The order of
 * the keys is also the order in which the page lists rooms and references, and a room that isn't
 * entered here can't be asked for.
 */
import type { Entry } from "./entry"
import { blending } from "./rooms/blending"
import { boxes } from "./rooms/boxes"
import { captions } from "./rooms/captions"
import { effects } from "./rooms/effects"
import { grades } from "./rooms/grades"
import { html } from "./rooms/html"
import { lottie } from "./rooms/lottie"
import { masks } from "./rooms/masks"
import { motion } from "./rooms/motion"
import { paints } from "./rooms/paints"
import { shaders } from "./rooms/shaders"
import { text } from "./rooms/text"
import { transitions } from "./rooms/transitions"

export const GALLERY: Record<string, readonly Entry[]> = {
  boxes,
  paints,
  blending,
  effects,
  transitions,
  motion,
  text,
  captions,
  grades,
  shaders,
  masks,
  html,
  lottie,
}
