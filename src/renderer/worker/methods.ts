import { localFaces, localFamilies } from "../fonts/local"
import { capture } from "./capture/capture"
import { context } from "./capture/context"
import { motion } from "./capture/motion"
import { check } from "./check/check"
import { cancelExport, exportScene } from "./export/export-scene"
import { exportCheck, handoffPlan, scenePlan, sceneSound } from "./export/scene-plans"
import { sheetsFromImages } from "./sheets/contact-sheet"
import { filmstrip } from "./sheets/filmstrip"
import { waveform } from "./sheets/waveform"

/** All that the main process can ask of the hidden worker. */
export const METHODS = {
  capture,
  motion,
  check,
  context,
  export: exportScene,
  "export:cancel": ({ jobId }: { jobId: string }) => cancelExport(jobId),
  "export:check": exportCheck,
  handoff: handoffPlan,
  "audio-plan": scenePlan,
  "scene-sound": sceneSound,
  sheets: sheetsFromImages,
  filmstrip,
  waveform,
  fonts: localFamilies,
  "font-faces": localFaces,
}
