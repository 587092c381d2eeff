/*
 * Edits the frame and the folder that new projects start with. The frame is kept by this window
 * through remember, in the same place the New Project dialog uses, while the folder belongs to the
 * main process and is set there. The two meet in pickFolder, where a new folder also drops the
 * remembered parent.
 */
import { createSignal, Show } from "solid-js"
import { bridge } from "../../../host/bridge"
import { Setting, SettingControls } from "../../commands/settings/setting"
import { ASPECTS, type NewProjectDefaults, rateOptions, readRate, sizeLabel } from "../../dashboard/new-project/formats"
import { remember, rememberedDefaults } from "../../dashboard/new-project/new-project"
import { Button } from "../../ui/buttons/button"
import { Select } from "../../ui/menu/select"
import { attempt } from "../../ui/toast"
import { createAnswer } from "../answer"

/** The frame and the folder that a new project starts with. Its dialog remembers its last choices in the same place. */
export function NewProjectSettings() {
  // Read once, when the view is made. From then on this signal is what the menus show, and change
  // keeps it and the remembered copy alike.
  const [defaults, setDefaults] = createSignal(rememberedDefaults())
  // Of the whole answer only the root is kept. Its mutate lets pickFolder show a new folder
  // without asking again.
  const [root, { mutate: setRoot }] = createAnswer(async () => (await bridge.invoke("app:info")).root)
  // The remembered aspect has to be one of ASPECTS, since its sizes fill the frame size menu.
  const aspect = () => ASPECTS.find(({ id }) => id === defaults().aspect)!

  // The setter returns the merged defaults, and those are what is remembered. A new shape brings
  // its own first size along, because the old size may not exist in it: choosing Vertical 9:16
  // also sets 1080 × 1920.
  function change(changed: Partial<NewProjectDefaults>): void {
    remember(setDefaults((now) => ({ ...now, ...changed })))
  }

  const pickFolder = () =>
    attempt(async () => {
      const folder = await bridge.invoke("project:set-root")
      // Projects start in the folder that is set here, not where the last one was made.
      if (folder !== root()) change({ parent: undefined })
      // Comes after the comparison above, which needs the old folder. Set earlier, the two would
      // be equal and the parent would be kept.
      setRoot(folder)
    })

  return (
    <>
      <Setting title="Frame Size and Rate" words="default resolution aspect frame rate fps sequence settings format">
        <p>
          What File &gt; New Project starts with. The dialog remembers the last choice you made there, and this is that
          choice.
        </p>
        <SettingControls>
          <Select
            title="Shape"
            value={defaults().aspect}
            options={ASPECTS.map(({ id, label }) => ({ value: id, label }))}
            onChange={(id) => change({ aspect: id, ...ASPECTS.find((aspect) => aspect.id === id)!.sizes[0] })}
          />
          <Select
            title="Frame size"
            value={sizeLabel(defaults())}
            options={aspect().sizes.map((size) => ({ value: sizeLabel(size), label: sizeLabel(size) }))}
            onChange={(label) => change(aspect().sizes.find((size) => sizeLabel(size) === label)!)}
          />
          <Select
            title="Frame rate"
            value={String(defaults().rate)}
            options={rateOptions()}
            onChange={(rate) => change({ rate: readRate(rate) })}
          />
        </SettingControls>
      </Setting>
      <Setting title="Pelmor Folder" words="root location path folder where projects workspaces shared skills">
        <p>
          New workspaces are made here, each in a folder named after it, and a new project goes in its workspace's
          folder. Skills shared by every workspace live here too. You can still choose another place for a project when
          you make it.
        </p>
        <SettingControls>
          <Show when={root.latest}>{(folder) => <code>{folder()}</code>}</Show>
          <Button onClick={pickFolder}>Change…</Button>
        </SettingControls>
      </Setting>
    </>
  )
}
