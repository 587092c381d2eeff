import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { serializeElements } from "../read-source"

let dir: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-copy-"))
})
afterEach(() => rm(dir, { recursive: true }))

test("a copy has what constants hold, and keeps the ids that components show", async () => {
  await writeFile(
    join(dir, "index.tsx"),
    `import { Box } from "./box"
const CUT = [[0, 1], [2, 3]] as const
const mark = <rect id="dot" />
const logo = (
  <group id="logo">
    {mark}
  </group>
)
const Name = (props) => <text id={props.id}>{props.id}</text>
export default () => (
  <scene id="main">
    <Name id="Ann" />
    <Box id="box" />
    <video id="clip" keep={CUT} />
    {logo}
  </scene>
)
`,
  )
  await writeFile(
    join(dir, "box.tsx"),
    "export const Box = ({ id }) => <group id={id}><rect id={id + '-in'} /></group>\n",
  )
  const [{ jsx } = {}] = await serializeElements(dir, ["index.tsx:main"])
  expect(jsx).toBe(`<scene id="main">
  <Name id={"Ann"} />
  <Box id="box" />
  <video id="clip" keep={[[0, 1], [2, 3]]} />
  <group id="logo">
    <rect id="dot" />
  </group>
</scene>`)
})
