/*
 * Registers speech captioning with the editor: a Clip menu command, the dialog that answers it and
 * a settings group for the models.
 */
import { projectCommands } from "../commands/command"
import type { Room } from "../commands/room"
import { askForCaptions, CaptionDialog } from "./caption-dialog"
import { SpeechModels } from "./model-rows"

/**
 * The status bar opens the settings group by its name, "Transcription", so the two strings must
 * change together.
 */
export const SPEECH: Room = {
  commands: projectCommands([
    {
      id: "clip.captionSpeech",
      title: "Caption Speech…",
      words: "subtitles transcribe text",
      icon: "captions",
      menu: "Clip",
      group: 2,
      isEnabled: ({ picture }) => picture.scene() !== undefined,
      run: askForCaptions,
    },
  ]),
  dialogs: CaptionDialog,
  settings: [{ group: "Transcription", view: SpeechModels }],
}
