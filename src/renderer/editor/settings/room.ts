/*
 * Describes Settings to the editor as one value: the page, the command and key that open it, and
 * the view to show under each group name.
 */
import type { Room } from "../commands/room"
import { openSettings } from "../commands/settings/groups"
import { AgentSettings } from "./agents/agents"
import { AboutSettings } from "./sections/about"
import { KeyboardSettings } from "./sections/keyboard"
import { LogSettings } from "./sections/logs"
import { MediaCacheSettings } from "./sections/media-cache"
import { NewProjectSettings } from "./sections/new-projects"
import { PlaybackSettings } from "./sections/playback"
import { SavingSettings } from "./sections/saving"
import { SettingsPage } from "./settings-page"
import { VoiceoverSettings } from "./voiceover/voiceover-settings"

/**
 * The key names its command by id, so the two must stay alike. The views reach the page by group
 * name, and the groups stand there in the order of SETTING_GROUPS, not of this list.
 */
export const SETTINGS: Room = {
  page: { name: "settings", title: "Settings", icon: "settings", place: "end", view: SettingsPage },
  commands: [
    {
      id: "file.settings",
      title: "Settings",
      words: "preferences options",
      icon: "settings",
      menu: "File",
      group: 5,
      // Wrapped, so that whatever a caller passes to run does not reach openSettings.
      run: () => openSettings(),
    },
  ],
  keys: [{ keys: [",", "mod", "!alt", "!shift"], command: "file.settings", isEverywhere: true }],
  settings: [
    { group: "Playback", view: PlaybackSettings },
    { group: "New Projects", view: NewProjectSettings },
    { group: "Saving", view: SavingSettings },
    { group: "Media Cache", view: MediaCacheSettings },
    { group: "Keyboard", view: KeyboardSettings },
    { group: "Voiceover", view: VoiceoverSettings },
    { group: "Agents", view: AgentSettings },
    { group: "Privacy", view: LogSettings },
    { group: "About", view: AboutSettings },
  ],
}
