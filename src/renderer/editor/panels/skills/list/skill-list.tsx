/*
 * Lists the skills in sections: first names that the project follows but this machine lacks, then
 * folders that could not be read as skills, then the readable ones grouped by scope. If all three
 * are empty, an empty state offers ways to a first skill instead. Ticking a box changes what the
 * project follows, while clicking a row's text leads on to the skill, its folder or the library.
 * The sections are worked out from the rows in props and from the skills object, and nothing is
 * stored here.
 */
import { For, Show } from "solid-js"
import { askAgent } from "../../../chat/session/agent-request"
import { Button, IconButton } from "../../../ui/buttons/button"
import { Checkbox } from "../../../ui/fields/checkbox"
import { Icon } from "../../../ui/icon"
import { HeadActions } from "../../../ui/lists/head-actions"
import { walkRows } from "../../../ui/lists/walk-rows"
import { Empty } from "../../../ui/notices/empty"
import { groups, hiddenBy, type SkillRow } from "../scopes"
import { saveRequest } from "../skill/agent-requests"
import type { Skills } from "../skills"
import { blurb } from "../texts"
import styles from "./skill-list.module.css"

/** All skills, by whom they are for. */
export function SkillList(props: { skills: Skills; rows: readonly SkillRow[] }) {
  const { skills } = props
  // Empty groups are dropped so that no heading stands without rows. Built-in skills have no
  // group, so rows of that scope alone leave this list empty.
  const filled = () => groups(props.rows, skills.workspace()).filter(({ rows }) => rows.length > 0)
  /** The project follows them, and this machine has none of their names. */
  const missing = () => {
    // Broken skills count as present under their folder names, or one that the project follows
    // would be listed both here and under To Mend. The names come from all rows, not just the
    // grouped ones, so a built-in skill isn't reported as missing either.
    const here = [...props.rows.map(({ name }) => name), ...skills.broken().map(({ folder }) => folder)]
    // With a, b and c in use, a row for a and a broken folder b, only c is left.
    return skills.used().filter((name) => !here.includes(name))
  }
  // The three counts are added up, so a single missing name is enough to show the list in place of
  // the empty state.
  return (
    <>
      <HeadActions>
        <IconButton icon="library" iconSize={15} label="Skill Library" onClick={() => skills.show("library")} />
        <IconButton icon="plus" iconSize={15} label="New Skill" onClick={() => skills.show("new")} />
      </HeadActions>
      <Show
        when={filled().length + missing().length + skills.broken().length > 0}
        fallback={<NoSkills skills={skills} />}
      >
        <div class={styles.list} on:keydown={(event) => walkRows(event, event.currentTarget)}>
          <Show when={missing().length > 0}>
            <section aria-label="Not on this computer">
              <h3>Not on This Computer</h3>
              <For each={missing()}>
                {(name) => (
                  <div class={styles.row}>
                    <Use skills={skills} name={name} />
                    <button type="button" data-row="" onClick={() => skills.show("library")}>
                      <b>{name}</b>
                      <small>This project follows it. Look for it in the library.</small>
                    </button>
                  </div>
                )}
              </For>
            </section>
          </Show>
          <Show when={skills.broken().length > 0}>
            <section aria-label="To mend">
              <h3>To Mend</h3>
              <For each={skills.broken()}>
                {(skill) => (
                  <div class={styles.broken}>
                    <span>
                      <Icon name="warning" size={14} />
                    </span>
                    <button
                      type="button"
                      data-row=""
                      data-tip="Open Its Folder"
                      onClick={() => void skills.reveal(skill)}
                    >
                      <b>{skill.folder}</b>
                      <small>{skill.problem}</small>
                    </button>
                  </div>
                )}
              </For>
            </section>
          </Show>
          <For each={filled()}>
            {({ title, rows }) => (
              <section aria-label={title}>
                <h3>{title}</h3>
                <For each={rows}>{(row) => <Row row={row} skills={skills} />}</For>
              </section>
            )}
          </For>
        </div>
        <footer class={styles.foot}>Agents follow the ticked skills in this project, and read others that fit.</footer>
      </Show>
    </>
  )
}

/**
 * The checkbox and the button are siblings, not nested, so ticking a skill doesn't also open its
 * page. The tip is there only if the skill hides another of the same name: when that one is built
 * in, it reads "Counts in place of Pelmor's own".
 */
function Row(props: { row: SkillRow; skills: Skills }) {
  // Read once when the row is made. For builds a new Row for a new row object, so a change has to
  // arrive as a new object and not as an edit of the old one.
  const { name, description } = props.row
  return (
    <div class={styles.row}>
      <Use skills={props.skills} name={name} />
      <button
        type="button"
        data-row=""
        data-tip={hiddenBy(props.row, props.skills.workspace())}
        onClick={() => props.skills.show({ skill: name })}
      >
        <b>{name}</b>
        <small>{blurb(description)}</small>
      </button>
    </div>
  )
}

/**
 * Takes a bare name instead of a row because the missing section uses it too, and a missing skill
 * has no row. There, unticking is how the project stops following it.
 */
function Use(props: { skills: Skills; name: string }) {
  return (
    <span data-tip="Use in This Project">
      <Checkbox
        label={`Use ${props.name} in this project`}
        checked={props.skills.isUsed(props.name)}
        onChange={(isOn) => void props.skills.use(props.name, isOn)}
      />
    </span>
  )
}

/**
 * Offers three ways to a first skill: the form, a request to the agent of the open project, and
 * the library. The request asks for workspace scope, the same one that the form starts with.
 */
function NoSkills(props: { skills: Skills }) {
  return (
    <Empty
      icon="skill"
      action={
        <>
          <Button kind="primary" onClick={() => props.skills.show("new")}>
            New Skill
          </Button>
          <Button onClick={() => askAgent(props.skills.project.id, saveRequest("workspace"))}>
            Save from This Film…
          </Button>
          <Button onClick={() => props.skills.show("library")}>Skill Library</Button>
        </>
      }
    >
      A skill tells agents how you make a kind of film: its pacing, captions, motion and sound. Write one, have an agent
      write down how this film was made, or take one from the library.
    </Empty>
  )
}
