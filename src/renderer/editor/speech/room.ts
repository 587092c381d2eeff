import { projectCommands } from "../commands/command"
import type { Room } from "../commands/room"
import { askForCaptions, CaptionDialog } from "./caption-dialog"
import { LanguagesRow, SpeechModelRow } from "./model-rows"

export const SPEECH: Room = {
  commands: projectCommands([
    {
      id: "clip.captionSpeech",
      title: "Caption Speech…",
      icon: "captions",
      menu: "Clip",
      group: 2,
      isEnabled: ({ scene }) => scene() !== undefined,
      run: askForCaptions,
    },
  ]),
  dialogs: CaptionDialog,
  settings: {
    title: "Transcription",
    rows: [
      { title: "Speech Model", words: "captions transcript parakeet speech download model", view: SpeechModelRow },
      {
        title: "Languages and Speakers",
        words: "captions whisper language speaker diarization download model",
        view: LanguagesRow,
      },
    ],
  },
}
