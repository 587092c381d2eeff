import { z } from "zod"
import { type Tool, tool } from "../calls/tool"
import {
  CAMPPLUS,
  DPDFNET,
  FOOTAGE,
  KOKORO,
  type ModelManifest,
  PARAKEET,
  PYANNOTE_SEGMENTATION,
  SAM2_BASE,
  SAM2_LARGE,
  SAM2_SMALL,
  SAM2_TINY,
  SILERO_VAD,
  SUPERTONIC,
  TAGGING,
  WAV2VEC2,
  WHISPER_BASE,
  WHISPER_SMALL,
  YUNET,
} from "./manifests"
import type { Models } from "./models"

const BY_TYPE: Record<"speech" | "voice" | "sound" | "image", ModelManifest[]> = {
  speech: [PARAKEET, WAV2VEC2, SILERO_VAD, WHISPER_BASE, WHISPER_SMALL, PYANNOTE_SEGMENTATION, CAMPPLUS],
  voice: [KOKORO, SUPERTONIC],
  sound: [TAGGING, DPDFNET],
  image: [FOOTAGE, YUNET, SAM2_TINY, SAM2_SMALL, SAM2_BASE, SAM2_LARGE],
}

export const modelTools = (models: Pick<Models, "status">): Tool[] => [
  tool({
    name: "models",
    title: "List the models on this machine",
    description:
      "Lists the models that Pelmor runs on this machine, and which of them are downloaded. Nothing has to be installed by hand: a tool that needs one downloads it, which takes a while the first time.",
    example: {},
    input: {
      type: z.enum(["speech", "voice", "sound", "image"]).optional().describe("Only those for one kind of work."),
    },
    readOnly: true,
    async run({ type }) {
      const types = type ? [type] : (Object.keys(BY_TYPE) as (keyof typeof BY_TYPE)[])
      const manifests = types.flatMap((type) => BY_TYPE[type].map((manifest) => ({ type, manifest })))
      return Promise.all(
        manifests.map(async ({ type, manifest }) => {
          const { id, label, installed, expectedBytes } = await models.status(manifest)
          return { id, type, label, installed, megabytes: Math.ceil(expectedBytes / 1e6), license: manifest.license }
        }),
      )
    },
  }),
]
