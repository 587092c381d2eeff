import { setRoute } from "../../project/route"

/** The sections of the settings page in their order, whichever rooms bring them. */
export const SETTING_GROUPS = [
  "Connected Accounts",
  "Playback",
  "New Projects",
  "Saving",
  "Media Cache",
  "Keyboard",
  "Transcription",
  "Voiceover",
  "Agents",
  "Privacy",
  "About",
] as const

export type SettingGroup = (typeof SETTING_GROUPS)[number]

/** Shows the settings, at one of their sections if it is named. */
export const openSettings = (section?: SettingGroup) => void setRoute({ name: "settings", section })
