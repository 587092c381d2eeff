import { mediaFile, windowEnd, windowStart } from "../../calls/fields"
import { clampedWindow } from "../../calls/times"
import { tool } from "../../calls/tool"
import { type MediaPlaces, openAudio } from "../../library/media-file"
import type { Transcriber } from "../transcriber"

export const mediaListen = ({ transcriber, ...places }: MediaPlaces & { transcriber: Pick<Transcriber, "listen"> }) =>
  tool({
    name: "media_listen",
    title: "Hear what sounds a file has",
    description:
      "Tells what is heard in a recording, and when: speech, music, applause, a dog, silence. Use it where media_waveform shows sound and media_transcribe finds no words, or to choose among recordings without speech.",
    example: { projectId: "teaser", path: "street.wav" },
    input: { ...mediaFile, start: windowStart, end: windowEnd },
    readOnly: true,
    async run(given, { signal }) {
      const { file, duration } = await openAudio(places, given, signal)
      const [start, end] = clampedWindow(given, duration)
      return transcriber.listen(file, { start, end, signal })
    },
  })
