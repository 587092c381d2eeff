/*
 * Renders the form's text fields, tags, category, playlist and presets, and holds almost no state
 * of its own. Values are read from the form's draft and each edit goes back as a patch through
 * `form.change`, so what an agent or a preset writes appears in the same fields. The exception is
 * the tag line, which is kept as raw text while it is being typed. Problems come in from outside
 * and are shown below the field they belong to.
 */
import { createSignal, Show } from "solid-js"
import { sceneInWords } from "../../../../../shared/chat/scene-in-words"
import { type Problem, YOUTUBE, youtubeTagsLength } from "../../../../../shared/publish/checks"
import { parseTags } from "../../../../../shared/publish/draft"
import { askAgent } from "../../../chat/session/agent-request"
import type { EditorProject } from "../../../project/editor-project"
import { Button } from "../../../ui/buttons/button"
import { TextArea } from "../../../ui/fields/text/text-area"
import { TextBox } from "../../../ui/fields/text/text-box"
import { Select } from "../../../ui/menu/select"
import { Choice } from "../../form/choice"
import { PresetPicker } from "../../form/preset-picker"
import { Pair, Setting, SettingGroup } from "../../form/setting"
import { publishing } from "../account/accounts"
import { createChannelOptions } from "./channel-options"
import { createPublishPresets, matchingPreset, presetPatch } from "./presets"
import { Problems } from "./problems"
import type { YouTubeForm } from "./youtube-form"
import styles from "./youtube-panel.module.css"

const PRESET_NAME_MAX = 60
/** From here on a description's length is worth a look. */
const LONG_BYTES = YOUTUBE.descriptionMaxBytes * 0.8

/** What YouTube shows beside a video, and where it sorts it. */
export function Details(props: { project: EditorProject; scene: string; form: YouTubeForm; problems: Problem[] }) {
  // Taken once, so another project or form needs a new instance of this component. The scene and
  // the problems are read through `props` where they are used and may change.
  const { project, form } = props
  const { main } = project
  const draft = form.draft
  const social = publishing(main)
  const presets = createPublishPresets(project)
  // Derived from the draft and not remembered from the last choice: editing a field that a preset
  // covers turns the picker to "Custom", and setting it back finds the preset again.
  const preset = () => matchingPreset(draft(), presets.all())
  // The line as typed, or null when the field shows the draft's tags. Joining the parsed tags
  // again at each key would rewrite the text under the caret, for example a comma that was just
  // typed.
  const [tagLine, setTagLine] = createSignal<string | null>(null)
  const channel = createChannelOptions(main)
  // Counted in UTF-8 bytes, as the limit is: "é" takes two and most emoji four. The title is
  // counted in code points instead, so an emoji made of one code point is one there.
  const descriptionBytes = () => new TextEncoder().encode(draft().description).length

  // Works on the scene's name at the time of the click. The request tells the agent to write
  // through publish_draft, so its answer arrives in the draft and not here, and it leaves
  // publishing to the person.
  function suggest(): void {
    const named = sceneInWords(props.scene, project.picture.scene()?.props.name)
    askAgent(
      project.id,
      `Suggest a YouTube title, description and tags for the scene ${named}. Base them on what the video says and shows: read its transcript and look at captures of it. Write them in the language of the video with publish_draft. Do not publish, export or change the edit: I will review the details in the Export page and publish myself.`,
    )
  }

  return (
    <SettingGroup
      title="Details"
      action={
        <Button
          kind="link"
          tip="Opens a chat with the request ready to send. The agent fills in the details; you review them here and publish."
          onClick={suggest}
        >
          Suggest with Agent…
        </Button>
      }
    >
      <Show when={form.isSuggested()}>
        <p class={styles.note} role="status">
          The agent filled in these details. Read them and change anything before you publish.
        </p>
      </Show>
      <PresetPicker
        presets={presets.all()}
        current={preset()}
        none={presets.all().length > 0 ? "Custom" : "No presets yet"}
        note={
          preset() ? "One of this project's presets." : "Save… keeps these settings for the next video of a series."
        }
        tip="Visibility, tags, category, playlist and made for kids, kept with this project for a series"
        saveTip="Keep these settings as a preset of this project"
        nameMax={PRESET_NAME_MAX}
        isOwn={() => true}
        onChoose={(id) => form.change(presetPatch(presets.all().find((preset) => preset.id === id)!))}
        onSave={(name) => presets.save(name, draft())}
        onDelete={({ id }) => presets.remove(id)}
      />
      <Setting label="Title" count={{ now: [...draft().title].length, most: YOUTUBE.titleMax }}>
        <TextBox
          label="Title"
          spellcheck
          placeholder="What the video is about"
          value={draft().title}
          onInput={({ currentTarget }) => form.change({ title: currentTarget.value })}
        />
      </Setting>
      <Problems of="title" form={form} all={props.problems} />
      <Setting
        label="Description"
        count={
          descriptionBytes() > LONG_BYTES ? { now: descriptionBytes(), most: YOUTUBE.descriptionMaxBytes } : undefined
        }
      >
        <TextArea
          label="Description"
          rows={5}
          placeholder="Tell viewers about your video"
          value={draft().description}
          onInput={(description) => form.change({ description })}
        />
      </Setting>
      <Problems of="description" form={form} all={props.problems} />
      <Show when={form.missingCredits().length > 0}>
        <p class={styles.note}>
          <Button kind="link" onClick={form.addCredits}>
            Add Credits
          </Button>
        </p>
      </Show>
      <Setting label="Tags" count={{ now: youtubeTagsLength(draft().tags), most: YOUTUBE.tagsMax }}>
        <TextBox
          label="Tags"
          placeholder="Comma separated: editing, tutorial"
          value={tagLine() ?? draft().tags.join(", ")}
          onInput={({ currentTarget }) => {
            // The raw line is set before the draft changes, so the box goes on showing what was
            // typed while the draft already has the parsed tags. Leaving the field clears it, and
            // the tags then show as the draft has them.
            setTagLine(currentTarget.value)
            form.change({ tags: parseTags(currentTarget.value) })
          }}
          onBlur={() => setTagLine(null)}
        />
      </Setting>
      <Problems of="tags" form={form} all={props.problems} />
      <Pair>
        <Choice
          label="Category"
          value={draft().categoryId}
          options={channel.categories().map(titled)}
          onChange={(categoryId) => form.change({ categoryId })}
        />
        <Setting label="Playlist">
          <Select
            title="Playlist"
            disabled={!social.account()}
            value={draft().playlistId ?? ""}
            options={playlistOptions(channel.playlists(), draft().playlistId)}
            onChange={(playlistId) => form.change({ playlistId: playlistId || undefined })}
          />
        </Setting>
      </Pair>
      <Problems of="categoryId" form={form} all={props.problems} />
      <Show when={channel.error()}>
        <p class={styles.note} data-level="error">
          {channel.error()}{" "}
          <Button kind="link" onClick={channel.readAgain}>
            Try again
          </Button>
        </p>
      </Show>
    </SettingGroup>
  )
}

/**
 * Gives categories and playlists the same shape for their menus: the id is the value, the title is
 * what is read.
 */
const titled = ({ id, title }: { id: string; title: string }) => ({ value: id, label: title })

/**
 * The empty value stands for no playlist, since a menu entry needs a string. The `onChange` above
 * turns it back into undefined, so the draft never gets an empty id from this menu.
 */
function playlistOptions(playlists: readonly { id: string; title: string }[], chosen: string | undefined) {
  // A chosen id that is not among the playlists gets an entry of its own, or the menu would have
  // none for the draft's value. With "p9" chosen and only "p1" listed, the entries are None, p1
  // and "A playlist not found".
  const isLost = chosen !== undefined && !playlists.some(({ id }) => id === chosen)
  return [
    { value: "", label: "None" },
    ...playlists.map(titled),
    ...(isLost ? [{ value: chosen, label: "A playlist not found" }] : []),
  ]
}
