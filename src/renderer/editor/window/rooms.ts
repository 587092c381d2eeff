import { EDITING } from "../actions/room"
import { CHAT } from "../chat/room"
import type { Room } from "../commands/room"
import { DASHBOARD } from "../dashboard/room"
import { EXPORT } from "../export/room"
import { INSPECTOR } from "../inspector/room"
import { MONITOR } from "../monitor/room"
import { CODE } from "../panels/code/room"
import { COLOR } from "../panels/color/room"
import { EFFECT_CONTROLS } from "../panels/effect-controls/room"
import { EFFECTS } from "../panels/effects/room"
import { HISTORY } from "../panels/history/room"
import { INFO } from "../panels/info/room"
import { LAYERS } from "../panels/layers/room"
import { LIBRARY } from "../panels/library/room"
import { MARKERS } from "../panels/markers/room"
import { METADATA } from "../panels/metadata/room"
import { SCOPES } from "../panels/scopes/room"
import { SCRIPT } from "../panels/script/room"
import { SKILLS } from "../panels/skills/room"
import { VERSIONS } from "../panels/versions/room"
import { REPORTS } from "../reports/room"
import { RESEARCH } from "../research/room"
import { SETTINGS } from "../settings/room"
import { SPEECH } from "../speech/room"
import { TERMINAL } from "../terminal/room"
import { TIMELINE } from "../timeline/room"
import { UPDATES } from "../updates/room"
import { WINDOW } from "./room"

/**
 * All that the window can do. A room joins it here with one record: its commands and keys, a panel of a side bar with
 * the view that draws it, a page, a section of the settings. The bars, menus and lists show them in this order.
 */
export const ROOMS: readonly Room[] = [
  DASHBOARD,
  RESEARCH,
  EDITING,
  EXPORT,
  LAYERS,
  LIBRARY,
  EFFECTS,
  CODE,
  SCRIPT,
  SKILLS,
  MARKERS,
  HISTORY,
  VERSIONS,
  SCOPES,
  MONITOR,
  INSPECTOR,
  EFFECT_CONTROLS,
  COLOR,
  INFO,
  METADATA,
  TIMELINE,
  SPEECH,
  CHAT,
  TERMINAL,
  REPORTS,
  SETTINGS,
  WINDOW,
  UPDATES,
]
