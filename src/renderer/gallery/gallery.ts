// Pictures that show what drawing can do. `node bench/run.mjs gallery` writes them to PNG files, each room also as one
// sheet, and `node bench/run.mjs gallery text` those of one room.
//
// To add some: list them in a room's file under `rooms/`, or start a room and name it here. An entry says what a scene
// of 480 by 270 pixels holds; `node` of the scene graph's test tree makes the nodes, and the sources of `media.ts` are
// at hand. One marked `isReference` is also compared with its file in `references/` by the tests, so keep those few.
// `node bench/run.mjs gallery --references` makes these files anew.

import type { MediaProvider } from "../../runtime/draw/media-provider"
import type { Props, SceneNode } from "../../runtime/scene/node"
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

export interface Entry {
  /** Names the file, too. */
  name: string
  /** What the scene holds. It is asked for in the page, where canvases are. */
  nodes: () => SceneNode[]
  /** Props of the scene, over a plain dark one. */
  scene?: Props
  /** Seconds of the scene; 1 unless it says otherwise. */
  time?: number
  /** Device pixels for one pixel of the scene. */
  scale?: number
  /** What the provider does differently here. */
  media?: Partial<MediaProvider>
  /** Waits for what must load before the picture is drawn. */
  prepare?: (scene: SceneNode) => Promise<unknown>
  isReference?: boolean
}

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
