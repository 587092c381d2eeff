import { execFile } from "node:child_process"
import { mkdtemp, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { expect, test } from "vitest"
import { NAMED_EASINGS } from "../../runtime/animation/easing"
import { ANIMATABLE } from "../../runtime/animation/keyframes"
import { CAPTION_PRESETS } from "../../runtime/captions/presets"
import { BLEND_MODES } from "../../runtime/draw/layer/blend"
import { LOOKS, MASK_VIEWS } from "../../runtime/grade/choices"
import { HUE_CURVES, TONE_CURVES } from "../../runtime/grade/curves"
import { GRADE_NUMBERS } from "../../runtime/grade/numbers"
import { GRADE_SECTIONS } from "../../runtime/grade/sections"
import { MARKER_COLORS } from "../../runtime/timing/markers"
import { COMPOSITION_TAGS } from "../../shared/source/tags"
import { ensureTypes } from "../projects/new/element-types"
import { starterFor, TSCONFIG } from "../projects/new/starter"

/** What an author writes, and below each comment a slip that has to be one for the type checker as well. */
const FILM = `import { useResolution, useTicker } from "@pelmor/jsx"
import { createEffect, For, Show } from "solid-js"

const beats = [0.5, 1, 1.5]

function Title(props: { text: string; at: number }) {
  return <text x={120} y={80} fontSize={64} start={props.at} end="4s" color="#fff">{props.text}</text>
}

export default function Film() {
  const { time, frame, hold } = useTicker()
  const resolution = useResolution()
  const draw = (node: { element: HTMLCanvasElement }) =>
    createEffect(() => node.element.getContext("2d")?.fillRect(0, 0, time() * resolution(), frame()))
  hold(() => fetch("data.json"))
  return (
    <stage background="#161616" camera={[0.3, 0, 0, 0.3, 85, 150]}>
      <scene name="Main" width={1920} height={1080} fps={25} fill="black" active workarea={[0, "01:30"]}>
        <video id="take" src="assets/take.mp4" keep={[[0, 1.5], [4, 9]]} volume={-3} objectFit="contain">
          <animation type="gain" phase="out" duration={0.5} />
          <effect type="blur"><mask src="assets/face.mask" inverted /><keyframeTrack property="value"><keyframe time={0} value={8} easing="easeOut" /></keyframeTrack></effect>
          <colorGrade exposure={0.5} look="night" lumaCurve={[[0, 0], [1, 0.9]]} />
        </video>
        <captions follow="take" src="assets/take.json" preset="punch" colors={["red"]} />
        <Show when={time() > 1}><Title text="Hi" at={1} /></Show>
        <For each={beats}>{(beat) => <rect id={\`beat-\${beat}\`} start={beat} end={beat + 0.2} fill="red"><stroke color="#000" width={2} /></rect>}</For>
        <surface width={640} height={360} ref={draw} />
        <html width={300} height={80}><div style={{ color: "red" }} class="note">1 &lt; 2</div></html>
        <sequence start="45f"><image src="a.png" end={2} transition={{ type: "fadeToBlack", duration: "500ms" }} /></sequence>
        <marker time={3} name="Here" color="Cyan" />
        {/* @ts-expect-error a prop that there is not */}
        <rect duration={3} />
        {/* @ts-expect-error a prop of another element */}
        <audio src="a.mp3" width={3} />
        {/* @ts-expect-error a value that there is not */}
        <text textAlign="middle">Hi</text>
        {/* @ts-expect-error a size as text */}
        <rect width="50%" />
        {/* @ts-expect-error no time */}
        <rect start="soon" />
        {/* @ts-expect-error no source */}
        <video />
        {/* @ts-expect-error a prop that no keyframes change */}
        <keyframeTrack property="opactiy" />
        {/* @ts-expect-error no element */}
        <rectangle />
      </scene>
    </stage>
  )
}
`

test("a project type-checks against the declarations that it gets, and slips are errors", async () => {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-types-"))
  // The path is resolved from the working directory, as are those of node_modules and tsc below,
  // so the test has to be started at the root of the repository.
  await ensureTypes(folder, resolve("resources/jsx-types"))
  // The link lets imports such as solid-js resolve from the temporary folder. Removing the folder
  // later deletes the link and not what it leads to.
  await symlink(resolve("node_modules"), join(folder, "node_modules"))
  // The configuration and the starter are those made for new projects, so they are checked along
  // with the declarations.
  const files = {
    "tsconfig.json": JSON.stringify(TSCONFIG),
    "index.tsx": starterFor({ width: 1080, height: 1920, fps: 30 }),
    "film.tsx": FILM,
    "vocabulary.tsx": vocabulary(),
  }
  for (const [file, text] of Object.entries(files)) await writeFile(join(folder, file), text)
  // tsc prints its findings to standard output and exits with an error code when there are any.
  // The promise therefore ignores the error and hands on the text, which the assertion then shows
  // in full.
  const findings = await new Promise((tell) =>
    execFile(process.execPath, [resolve("node_modules/typescript/bin/tsc"), "-p", folder], (_, out) => tell(out)),
  )
  // The folder goes before the assertion, so a failing check leaves nothing behind.
  await rm(folder, { recursive: true })
  expect(findings).toBe("")
})

/** A use of every tag and value that the runtime knows. */
function vocabulary(): string {
  // Takes any iterable, as some lists are arrays and others the keys of a map. Each use gets a
  // line of its own, so a finding's line number leads to the value.
  const each = (values: Iterable<unknown>, element: (value: string) => string) =>
    [...values].map((value) => element(String(value))).join("\n")
  // The fallback stands in as a value of the right type for its prop.
  const numbers = GRADE_NUMBERS.map(({ prop, fallback }) => `${prop}={${fallback}}`)
  // A section's id is itself a prop that takes a boolean, so `false` is enough to use it.
  const switches = GRADE_SECTIONS.map(({ id }) => `${id}={false}`)
  // One point, at 0 with the value 0.5, is enough to check the name of a curve and the shape of
  // its value.
  const curves = [...TONE_CURVES, ...HUE_CURVES].map((curve) => `${curve}={[[0, 0.5]]}`)
  // The record checks the tags in both directions: a declared element that the runtime's list
  // lacks leaves a property missing, and a listed tag without a declaration is one too many in the
  // object literal. The elements below it cover the values, each in the prop that takes it.
  return `import type { CompositionElements } from "@pelmor/jsx"
export const tags: Record<keyof CompositionElements, true> = ${JSON.stringify(Object.fromEntries(COMPOSITION_TAGS.map((tag) => [tag, true])))}
export const all = <>
<colorGrade ${[...numbers, ...switches, ...curves].join(" ")} />
${each(LOOKS, (look) => `<colorGrade look="${look}" />`)}
${each(MASK_VIEWS, (view) => `<colorGrade hslShowMask="${view}" />`)}
${each(Object.keys(CAPTION_PRESETS), (preset) => `<captions preset="${preset}" />`)}
${each(BLEND_MODES.keys(), (mode) => `<rect blendMode="${mode}" />`)}
${each(ANIMATABLE, (property) => `<keyframeTrack property="${property}" />`)}
${each(Object.keys(NAMED_EASINGS), (easing) => `<keyframe time={0} value={0} easing="${easing}" />`)}
${each(MARKER_COLORS.keys(), (color) => `<marker time={0} color="${color}" />`)}
</>
`
}
