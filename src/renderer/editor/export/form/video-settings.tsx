/*
 * Edits the picture of an export: whether it is included, its codec, size and frame rate, and then
 * a ProRes profile or a rate control. Values are read from `filled`, and each control sends up
 * through `onChange` just the fields it sets. An `undefined` among them clears a field, so that
 * the scene or a default decides again. The settings themselves are not kept here, so the controls
 * follow what comes back through the props.
 */
import { Show } from "solid-js"
import {
  DEFAULT_QUALITY,
  type ExportVideo,
  type Normalized,
  PRORES_PROFILES,
  QUALITIES,
} from "../../../../shared/export/settings"
import { clamp } from "../../../../shared/numbers"
import type { Picture } from "../../project/picture/picture"
import { Button } from "../../ui/buttons/button"
import { Checkbox } from "../../ui/fields/checkbox"
import { readNumber } from "../../ui/fields/numbers/number"
import { TextBox } from "../../ui/fields/text/text-box"
import {
  type Capabilities,
  CODEC_LABELS,
  defaultVideoBitrate,
  frameRateOptions,
  frameRateValue,
  PRORES_LABELS,
  QUALITY_LABELS,
  RATE_LABELS,
  RATE_NOTES,
  rateAdvice,
  rateControlsFor,
  resolutionOptions,
  resolutionValue,
  videoCodecsFor,
} from "../settings/choices"
import type { SceneFacts } from "../settings/summary"
import { Choice, named } from "./choice"
import { Hint, Pair, Setting, SettingGroup } from "./setting"

interface VideoSettingsProps {
  picture: Picture
  scene: SceneFacts
  filled: Normalized
  capabilities: Capabilities | null
  onChange: (video: ExportVideo) => void
}

/** The picture of the file. */
export function VideoSettings(props: VideoSettingsProps) {
  const video = () => props.filled.video
  // Only an explicit `false` switches it off; a missing value counts as on.
  const isOn = () => video().enabled !== false
  // A tuple, so that it can be spread into the first two arguments of the resolution helpers.
  const size = () => [props.scene.width, props.scene.height] as const
  const codecs = () => named(videoCodecsFor(props.filled.format, props.capabilities), CODEC_LABELS)

  const advice = () => {
    const scene = props.picture.scene()
    // Without a rate of its own the file takes the scene's, so that one is weighed against the
    // footage. No scene means no advice, and no warning.
    return scene && rateAdvice(video().fps ?? props.scene.fps, props.picture.sceneRateOf(scene).footage)
  }

  // Turns the value of an option into a change: "1920x1080" gives a width of 1920 and a height of
  // 1080, while "1080" has no second part and becomes `resolution: 1080`.
  function pickResolution(value: string): void {
    const [width, height] = value.split("x").map(Number)
    // The two words are settled before the numbers, which are NaN for them. "custom" starts from
    // the scene's size, so both sides are set at once.
    if (value === "scene") props.onChange({ resolution: undefined })
    else if (value === "custom") props.onChange({ width: size()[0], height: size()[1] })
    else props.onChange(height ? { width, height } : { resolution: width })
  }

  return (
    <SettingGroup
      title="Video"
      action={
        <Checkbox checked={isOn()} onChange={(enabled) => props.onChange({ enabled })}>
          Include
        </Checkbox>
      }
    >
      <Show when={isOn()}>
        <Pair>
          <Choice
            label="Codec"
            value={video().codec!}
            options={codecs()}
            onChange={(codec) => props.onChange({ codec })}
          />
          <Choice
            label="Resolution"
            value={resolutionValue(...size(), video())}
            options={resolutionOptions(...size(), video())}
            onChange={pickResolution}
          />
        </Pair>
        <Show when={resolutionValue(...size(), video()) === "custom"}>
          <Pair>
            <Side label="Width" value={video().width!} onChange={(width) => props.onChange({ width })} />
            <Side label="Height" value={video().height!} onChange={(height) => props.onChange({ height })} />
          </Pair>
        </Show>
        <Choice
          label="Frame rate"
          value={frameRateValue(video().fps)}
          options={frameRateOptions(props.scene.fps, video().fps)}
          onChange={(value) => props.onChange({ fps: value === "scene" ? undefined : Number(value) })}
          warning={
            <Show when={advice()}>
              {(advice) => (
                <>
                  {advice().text}{" "}
                  <Button kind="link" onClick={() => props.onChange({ fps: advice().fps })}>
                    Use the footage's rate
                  </Button>
                </>
              )}
            </Show>
          }
        />
        <Show when={video().codec !== "prores"} fallback={<Profile {...props} />}>
          <Rate {...props} />
        </Show>
      </Show>
    </SettingGroup>
  )
}

function Profile(props: VideoSettingsProps) {
  // Profiles belong to ProRes, and this shows for that codec alone; the `!` counts on `filled`
  // having one then.
  const profile = () => props.filled.video.profile!
  return (
    <Choice
      label="Profile"
      value={profile()}
      note={profile() === "4444" ? "Keeps what is see-through." : "What is see-through turns black."}
      options={named(PRORES_PROFILES, PRORES_LABELS)}
      onChange={(profile) => props.onChange({ profile })}
    />
  )
}

function Rate(props: VideoSettingsProps) {
  const video = () => props.filled.video
  const control = () => video().rateControl!
  // In bits per second. Until one is set, the field shows the default for this size and these
  // settings, in megabits with two decimals at most: 12345678 reads 12.35.
  const bitrate = () => video().bitrate ?? defaultVideoBitrate(props.scene.width, props.scene.height, video())

  function type(text: string): void {
    const megabits = readNumber(text) ?? 0
    // Megabits are typed and bits are kept: 12.5 becomes 12500000, 0.01 is raised to 0.1 and so
    // 100000, and 5000 is held at 800 megabits. Zero, less than zero or no number clears the
    // bitrate, and the default applies again.
    props.onChange({ bitrate: megabits > 0 ? Math.round(clamp(megabits, 0.1, 800) * 1e6) : undefined })
  }

  return (
    <>
      <Pair>
        <Choice
          label="Bitrate"
          value={control()}
          options={named(rateControlsFor(video().codec), RATE_LABELS)}
          onChange={(rateControl) => props.onChange({ rateControl })}
        />
        <Show
          when={control() === "quality"}
          fallback={
            <Setting label="Target">
              <TextBox
                label="Target bitrate"
                unit="Mbps"
                inputMode="decimal"
                value={String(Number((bitrate() / 1e6).toFixed(2)))}
                onChange={({ currentTarget }) => type(currentTarget.value)}
              />
            </Setting>
          }
        >
          <Choice
            label="Level"
            value={video().quality ?? DEFAULT_QUALITY}
            options={named(QUALITIES, QUALITY_LABELS)}
            onChange={(quality) => props.onChange({ quality })}
          />
        </Show>
      </Pair>
      <Hint>{RATE_NOTES[control()]}</Hint>
    </>
  )
}

/** One side of the picture, in pixels. Encoders want it even. */
function Side(props: { label: string; value: number; onChange: (pixels: number) => void }) {
  return (
    <Setting label={props.label}>
      <TextBox
        label={props.label}
        unit="px"
        inputMode="numeric"
        value={String(props.value)}
        onChange={({ currentTarget }) => {
          const pixels = readNumber(currentTarget.value) ?? 0
          // Rounds to an even number first, then keeps it between 16 and 8192, both even
          // themselves: 1081 becomes 1082, and 5 becomes 6 and then 16. Zero or no number changes
          // nothing.
          if (pixels > 0) props.onChange(clamp(2 * Math.round(pixels / 2), 16, 8192))
          // Written by hand because the value may not have changed: 1081 typed over 1082 gives
          // 1082 again, Solid sees nothing new, and the typed text would stay.
          currentTarget.value = String(props.value)
        }}
      />
    </Setting>
  )
}
