/*
 * Shows the audio controls for settings that are already filled in, and reports each change as an
 * object with just the member that changed. It keeps no state: the caller applies the change and
 * passes new settings down. Which controls appear depends on the format and codec, so a format
 * with one codec offers no choice of it, and a codec that isn't lossy gets a bit depth in place of
 * a bitrate.
 */
import { Show } from "solid-js"
import { audioBitrate } from "../../../../shared/export/bitrate"
import {
  AUDIO_CODECS,
  DEFAULT_SAMPLE_RATE,
  type ExportAudio,
  lossyAudio,
  type Normalized,
} from "../../../../shared/export/settings"
import { Checkbox } from "../../ui/fields/checkbox"
import {
  AUDIO_BITRATES,
  BIT_DEPTHS,
  CODEC_LABELS,
  LOUDNESS_TARGETS,
  loudnessLabel,
  SAMPLE_RATES,
} from "../settings/choices"
import { kilobits } from "../settings/summary"
import { Choice, named, numbered } from "./choice"
import { Pair, SettingGroup } from "./setting"

/** The sound of the file. */
export function AudioSettings(props: { filled: Normalized; onChange: (audio: ExportAudio) => void }) {
  const audio = () => props.filled.audio
  // A missing flag counts as on; only an explicit false hides the controls.
  const isOn = () => audio().enabled !== false
  // Puts a value set elsewhere among the usual ones, so the select can show it. With 44100 and
  // 48000 offered and 22050 current, the list is 22050, 44100, 48000. The set drops a current
  // value that is listed already, and the comparison is needed because a plain sort orders numbers
  // as text.
  const withCurrent = (values: readonly number[], current: number) =>
    [...new Set([...values, current])].sort((a, b) => a - b)
  // An unlisted target is added at the end. Null is left out here because the select has its own
  // "null" option, which is turned back into null on a change.
  const targets = () => {
    const { loudness } = audio()
    return loudness == null || LOUDNESS_TARGETS.includes(loudness) ? LOUDNESS_TARGETS : [...LOUDNESS_TARGETS, loudness]
  }

  return (
    <SettingGroup
      title="Audio"
      action={
        <Checkbox checked={isOn()} onChange={(enabled) => props.onChange({ enabled })}>
          Include
        </Checkbox>
      }
    >
      <Show when={isOn()}>
        <Show when={AUDIO_CODECS[props.filled.format].length > 1}>
          <Choice
            label="Codec"
            value={audio().codec!}
            options={named(AUDIO_CODECS[props.filled.format], CODEC_LABELS)}
            onChange={(codec) => props.onChange({ codec })}
          />
        </Show>
        <Pair>
          <Choice
            label="Sample rate"
            value={String(audio().sampleRate ?? DEFAULT_SAMPLE_RATE)}
            options={numbered(
              withCurrent(SAMPLE_RATES, audio().sampleRate ?? DEFAULT_SAMPLE_RATE),
              (rate) => `${rate} Hz`,
            )}
            onChange={(rate) => props.onChange({ sampleRate: Number(rate) })}
          />
          <Show
            when={lossyAudio(audio().codec)}
            fallback={
              <Choice
                label="Bit depth"
                value={String(audio().bitDepth)}
                options={numbered(BIT_DEPTHS, (depth) => `${depth}-bit`)}
                onChange={(depth) => props.onChange({ bitDepth: Number(depth) as (typeof BIT_DEPTHS)[number] })}
              />
            }
          >
            <Choice
              label="Bitrate"
              value={String(audioBitrate(props.filled))}
              options={numbered(withCurrent(AUDIO_BITRATES, audioBitrate(props.filled)), kilobits)}
              onChange={(bitrate) => props.onChange({ bitrate: Number(bitrate) })}
            />
          </Show>
        </Pair>
        <Choice
          label="Loudness"
          value={String(audio().loudness)}
          options={[{ value: "null", label: loudnessLabel(null) }, ...numbered(targets(), loudnessLabel)]}
          onChange={(lufs) => props.onChange({ loudness: lufs === "null" ? null : Number(lufs) })}
        />
      </Show>
    </SettingGroup>
  )
}
