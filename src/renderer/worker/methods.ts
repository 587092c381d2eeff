/*
 * Ties the name of each call to the function in the worker that answers it, with no logic beyond
 * taking the job id out of a cancel order. A handler gets one order and a signal, and may answer
 * at once or with a promise. The functions from `scene-plans` declare only the order, so the
 * signal doesn't reach their work.
 */
import type { WorkerCalls } from "../../shared/worker/calls"
import { localFaces, localFamilies } from "../fonts/local"
import { capture } from "./capture/capture"
import { context } from "./capture/context"
import { motion } from "./capture/motion"
import { check } from "./check/check"
import { cancelExport, exportScene } from "./export/export-scene"
import {
  clipSurroundings,
  drawnElsewhere,
  exportCheck,
  handoffPlan,
  sceneFiles,
  scenePlan,
  sceneSound,
  spokenScenes,
} from "./export/scene-plans"
import { segmentPreview, segmentSheet } from "./segmentation/pictures"
import { samInfo } from "./segmentation/sam-model"
import { segment } from "./segmentation/segment"
import { sheetsFromImages } from "./sheets/contact-sheet"
import { filmstrip } from "./sheets/filmstrip"
import { waveform } from "./sheets/waveform"

type Answer<Call extends keyof WorkerCalls> = ReturnType<WorkerCalls[Call]>

/** How each call of the main process is answered. The signal ends when nobody waits any more. */
export const METHODS: {
  /**
   * Mapped over the keys of `WorkerCalls`, so a call without a handler, or a handler whose order
   * or answer doesn't fit, fails to compile.
   */
  [Call in keyof WorkerCalls]: (
    order: Parameters<WorkerCalls[Call]>[0],
    signal: AbortSignal,
  ) => Answer<Call> | Promise<Answer<Call>>
} = {
  capture,
  motion,
  check,
  context,
  export: exportScene,
  "export:cancel": ({ jobId }) => cancelExport(jobId),
  "export:check": exportCheck,
  handoff: handoffPlan,
  "audio-plan": scenePlan,
  "scene-files": sceneFiles,
  "drawn-elsewhere": drawnElsewhere,
  "spoken-scenes": spokenScenes,
  "clip-surroundings": clipSurroundings,
  "scene-sound": sceneSound,
  segment,
  "segment:info": samInfo,
  "segment:preview-image": segmentPreview,
  "segment:sheet": segmentSheet,
  sheets: sheetsFromImages,
  filmstrip,
  waveform,
  fonts: localFamilies,
  "font-faces": localFaces,
}
