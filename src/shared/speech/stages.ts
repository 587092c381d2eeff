const TEXTS = new Map([
  ["preparing", "Reading the sound"],
  ["installing", "Downloading the speech models"],
  ["diarizing", "Telling the speakers apart"],
  ["detecting", "Finding the language"],
  ["recognizing", "Listening to the words"],
  ["aligning", "Timing every word"],
])

/** What a transcription is at, for people and agents. */
export const stageText = ({ stage }: { stage: string }): string => TEXTS.get(stage) ?? stage
