/*
 * Offers looping and the time format. Both values and their setters come from the playback
 * preferences, so this view keeps no copy, and whatever else reads them follows a change at once.
 */
import { Setting } from "../../commands/settings/setting"
import { loop, setLoop, setTimeFormat, timeFormat } from "../../project/playback/preferences"
import { Checkbox } from "../../ui/fields/checkbox"
import { Select, type SelectOption } from "../../ui/menu/select"
import type { TimeFormat } from "../../ui/times/time-format"

/**
 * Typed by TimeFormat, so a value that it lacks does not compile.
 */
const FORMATS: readonly SelectOption<TimeFormat>[] = [
  { value: "timecode", label: "Timecode (HH:MM:SS:FF)" },
  { value: "standard", label: "Minutes and seconds (MM:SS:CS)" },
  { value: "frames", label: "Frames" },
]

/**
 * The setters are handed over as they are: each control gives the new value itself, not an event.
 */
export const PlaybackSettings = () => (
  <>
    <Setting title="Loop Playback" words="loop repeat play end">
      <p>When playback reaches the end of the scene or the work area, start again from the beginning.</p>
      <Checkbox checked={loop()} onChange={setLoop}>
        Loop playback
      </Checkbox>
    </Setting>
    <Setting title="Time Display" words="timecode frames seconds time format counter">
      <p>How the monitors and the timeline show time.</p>
      <Select title="Time display" value={timeFormat()} options={FORMATS} onChange={setTimeFormat} />
    </Setting>
  </>
)
