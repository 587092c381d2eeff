/*
 * Shows one of four views, chosen by skills.shown(): the form for a new skill, the library, a
 * single skill, or the list as the fallback. The views change places by calling skills.show(), not
 * by talking to each other. List and single skill stay blank until their data has been read, and a
 * progress line stands above any view while a change is running.
 */
import { Match, onCleanup, onMount, Show, Switch } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { Progress } from "../../ui/notices/progress"
import { LibraryBrowser } from "./library/library-browser"
import { NewSkillForm } from "./list/new-skill-form"
import { SkillList } from "./list/skill-list"
import { SkillPage } from "./skill/skill-page"
import { skillsOf } from "./skills"
import styles from "./skills-panel.module.css"

/** How the person's films are made, as agents are told: skills to read, to write and to share. */
export function SkillsPanel(props: { project: EditorProject }) {
  const skills = skillsOf(props.project)
  // follow() starts listening and reads for the first time; what it returns stops the listening,
  // so it is handed to onCleanup. Without that, a closed panel would go on reloading.
  onMount(() => onCleanup(skills.follow()))
  return (
    <div class={styles.skills}>
      <Show when={skills.busy()}>{(doing) => <Progress label={doing()} />}</Show>
      <Switch fallback={<Show when={skills.rows()}>{(rows) => <SkillList skills={skills} rows={rows()} />}</Show>}>
        <Match when={skills.shown() === "new"}>
          <NewSkillForm skills={skills} />
        </Match>
        <Match when={skills.shown() === "library"}>
          <LibraryBrowser
            used={skills.used()}
            setUsed={skills.use}
            reveal={(name) => skills.show({ skill: name })}
            back={() => skills.show("list")}
          />
        </Match>
        <Match when={typeof skills.shown() === "object"}>
          <Show when={skills.skill()}>{(skill) => <SkillPage skill={skill()} skills={skills} />}</Show>
        </Match>
      </Switch>
    </div>
  )
}
