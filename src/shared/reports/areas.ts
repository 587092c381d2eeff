/** What a problem report can be about, in the order in which people are offered it. */
export const REPORT_AREAS = [
  "Timeline and editing",
  "Preview and playback",
  "Export",
  "Agent chat",
  "Terminal",
  "Captions, voice and audio",
  "Projects and files",
  "Publishing",
  "Something else",
] as const
