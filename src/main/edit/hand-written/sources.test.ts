import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import type { Edit, Props } from "../../../shared/source/edits"
import { applyEdits } from "../apply-edits"

// The sources are written in different hands. An edit may change what it says and nothing else, so the whole text of all
// of them is compared, with the line breaks of every system.

const FILES = ["interview.tsx", "beach.tsx", "lesson.jsx", "flat.jsx"]
const [INTERVIEW, BEACH, LESSON, FLAT] = FILES.map((name) => `${name}:`)

const drawn = vi.hoisted(() => ({ ids: 0 }))
vi.mock("../../../shared/source/element-id", () => ({ newId: () => `new${++drawn.ids}` }))

const set = (source: string, props: Props, text?: string): Edit => ({ kind: "set", source, props, text })
const remove = (source: string): Edit => ({ kind: "remove", source })

/** The edits, and the lines that change: all others stay. */
const cases: Record<string, [edits: Edit[], lines: string, skipped?: string[]]> = {
  "a prop leaves with its line, but not with the comment beside it": [
    [set(`${INTERVIEW}talk`, { src: null, volume: undefined, opacity: 0.5, playbackRate: 0.42857 })],
    `
    -          src="footage/talk.mp4"
    -          volume={-3} // measured at -16 LUFS
    +          // measured at -16 LUFS
    @
    -          ]}
    +          ]} opacity={0.5} playbackRate={0.4286}
    `,
  ],
  "values replace what stood there, expressions too": [
    [set(`${INTERVIEW}card`, { x: 12.345, fill: "red", hidden: true, id: "no" }), set(`${FLAT}hello`, { x: true })],
    `
    -        <rect id="card" x={half()} width={400} height={300} fill={accent}>
    +        <rect id="card" x={12.35} width={400} height={300} fill="red" hidden>
    @
    -<text id="hello" x={1}y={2}>Hello</text> <text id='world' style={{ color: 'red', shadow: { x: 1 } }}>big
    +<text id="hello" x y={2}>Hello</text> <text id='world' style={{ color: 'red', shadow: { x: 1 } }}>big
    `,
  ],
  "sets of one element add up": [
    [
      set(`${BEACH}title`, { x: 5 }),
      set(`${BEACH}title`, { x: 6, hidden: false }),
      set(`${BEACH}title`, { fontSize: null, y: 1 }),
    ],
    `
    -\t\t\t\tfontSize={72}   hidden
    -\t\t\t\tx={100}>Sommer, Sonne,\tStrand</text>
    +\t\t\t\tx={6} y={1}>Sommer, Sonne,\tStrand</text>
    `,
  ],
  "props between comments and without blanks": [
    [
      set(`${BEACH}logo`, { src: "summer.png", width: null }),
      set(`${FLAT}hello`, { x: null }),
      set(`${FLAT}pair`, { b: null, c: 3 }),
    ],
    `
    -\t\t<image id='logo' src='logo.png' /* swap for the winter one */ width={64} />
    +\t\t<image id='logo' src="summer.png" /* swap for the winter one */ />
    @
    -<text id="hello" x={1}y={2}>Hello</text> <text id='world' style={{ color: 'red', shadow: { x: 1 } }}>big
    +<text id="hello" y={2}>Hello</text> <text id='world' style={{ color: 'red', shadow: { x: 1 } }}>big
    @
    -a={1} // one
    -b={2} // two
    +a={1} c={3} // one
    +// two
    `,
  ],
  "a text, with and without markup of its own": [
    [
      set(`${INTERVIEW}name`, {}, "Ines & Co"),
      set(`${INTERVIEW}role`, { end: 3.33333 }, "Potter"),
      set(`${BEACH}hot`, {}, "  35°"),
      set(`${INTERVIEW}card`, { x: 1 }, "no"),
    ],
    `
    -          Ines Moreau
    +          {"Ines & Co"}
    @
    -        <text id="role" x={margin} y={960} start={0.5} end={3}>Potter &amp; teacher</text>
    +        <text id="role" x={margin} y={960} start={0.5} end={3.333}>Potter</text>
    @
    -        <rect id="card" x={half()} width={400} height={300} fill={accent}>
    +        <rect id="card" x={1} width={400} height={300} fill={accent}>
    @
    -\t\t\t<group id='sun' x={10}><rect id='disc' width={90} height={90} /><text id='hot'>34°</text></group>
    +\t\t\t<group id='sun' x={10}><rect id='disc' width={90} height={90} /><text id='hot'>{"  35°"}</text></group>
    `,
    ["interview.tsx:card (text)"],
  ],
  "variables that a comment before them marks": [
    ["accent", "margin", "WIDTH"].map(
      (name, n): Edit => ({ kind: "variable", file: "interview.tsx", name, value: n + 0.126 }),
    ),
    `
    -export const accent = "#ff5500"
    +export const accent = 0.13
    @
    -const margin = 64
    +const margin = 1.13
    `,
    ["interview.tsx:WIDTH (not an @inspect literal)"],
  ],
  "removed elements take their lines, and a parent without children closes itself": [
    [remove(`${INTERVIEW}name`), remove(`${BEACH}back`), remove(`${INTERVIEW}role`), remove(`${INTERVIEW}cardIn`)],
    `
    -        <text id="name" x={margin} y={900} fontSize={48} start={0.5} end={3}>
    -          Ines Moreau
    -        </text>
    -        <text id="role" x={margin} y={960} start={0.5} end={3}>Potter &amp; teacher</text>
    @
    -        <rect id="card" x={half()} width={400} height={300} fill={accent}>
    -          <animation id="cardIn" type="fade" />
    -        </rect>
    +        <rect id="card" x={half()} width={400} height={300} fill={accent} />
    @
    -\t\t<rect id='back' width={320} height={180} fill='#fff' /> {/* paper */}
    +\t\t{/* paper */}
    `,
  ],
  "elements that share a line": [
    [remove(`${BEACH}disc`), remove(`${FLAT}left`), remove(`${FLAT}hello`), remove(`${FLAT}world`)],
    `
    -\t\t\t<group id='sun' x={10}><rect id='disc' width={90} height={90} /><text id='hot'>34°</text></group>
    +\t\t\t<group id='sun' x={10}><text id='hot'>34°</text></group>
    @
    -<text id="hello" x={1}y={2}>Hello</text> <text id='world' style={{ color: 'red', shadow: { x: 1 } }}>big
    -world</text>
    @
    -<rect id="left"/><rect id="right"/> {/* both */}
    +<rect id="right"/> {/* both */}
    `,
  ],
  "what a loop renders stays, a condition goes with its element": [
    [remove(`${LESSON}@1`), remove(`${LESSON}~0`), remove(`${INTERVIEW}gone`), remove(`${LESSON}subs`)],
    `
    -            {subtitles && <captions id="subs" src="clay.json" />}
    `,
    ["lesson.jsx:@1 (loop)", "lesson.jsx:~0 (a loop is not an element)", "interview.tsx:gone"],
  ],
  "new elements go last, on a line of their own": [
    [
      { kind: "insert", parent: `${BEACH}beach`, tag: "text", props: { x: 1, y: null, id: "hey" }, text: "Hey" },
      { kind: "insert", parent: `${BEACH}empty`, tag: "rect", props: { hidden: true } },
      { kind: "insert", parent: `${INTERVIEW}hands`, tag: "animation", props: { type: "gain" } },
      { kind: "insert", parent: `${BEACH}sun`, tag: "div" },
    ],
    `
     \t\t\t<audio id='waves' src='waves.wav' volume={-12}/>
    +\t\t\t<text x={1} id="hey">Hey</text>
    @
    -\t\t<scene id='empty' width={1280} height={720}></scene>
    +\t\t<scene id='empty' width={1280} height={720}>
    +\t\t\t<rect hidden id="new1" />
    +\t\t</scene>
    @
    -        <video id="hands" src="footage/hands.mp4" sourceIn={2} sourceOut={9} start={12} muted />
    +        <video id="hands" src="footage/hands.mp4" sourceIn={2} sourceOut={9} start={12} muted>
    +          <animation type="gain" id="new2" />
    +        </video>
    `,
    ["beach.tsx:sun (insert) (<div> is not a composition tag)"],
  ],
  "new elements go beside others, what a loop or a condition renders included": [
    [
      { kind: "insert", parent: `${LESSON}wheel`, before: `${LESSON}subs`, tag: "rect" },
      { kind: "insert", parent: `${LESSON}wheel`, after: `${LESSON}@0`, tag: "rect" },
      { kind: "insert", parent: `${BEACH}cardBox`, after: `${BEACH}back`, tag: "rect" },
      { kind: "insert", parent: `${LESSON}wheel`, after: `${LESSON}dot`, tag: "rect" },
    ],
    `
             ))}
    +            <rect id="new2" />
    +            <rect id="new1" />
    @
     \t\t<rect id='back' width={320} height={180} fill='#fff' /> {/* paper */}
    +\t\t<rect id="new3" />
    `,
    ["lesson.jsx:wheel (insert) (anchor is not a direct child of the parent)"],
  ],
  "pasted markup gets free ids, the indentation around it and props over its own": [
    [
      {
        kind: "insert",
        parent: `${BEACH}beach`,
        after: `${BEACH}sun`,
        jsx: "\n<group id='sun' x={1}>\n  <rect id='disc' />\n\n  <text id='fresh'>{`a\n  b`}</text>\n</group>\n",
        props: { x: 50, id: "no" },
        source: "pending:copy",
      },
      set("pending:copy", { y: 7 }),
    ],
    `
     \t\t\t<group id='sun' x={10}><rect id='disc' width={90} height={90} /><text id='hot'>34°</text></group>
    +\t\t\t<group id="new1" x={50} y={7}>
    +\t\t\t\t<rect id="new2" />
    +
    +\t\t\t\t<text id='fresh'>{\`a
    +  b\`}</text>
    +\t\t\t</group>
    `,
  ],
  "moves within a file": [
    [
      { kind: "move", source: `${INTERVIEW}role`, parent: `${INTERVIEW}card`, before: `${INTERVIEW}cardIn` },
      { kind: "move", source: `${BEACH}title`, parent: `${BEACH}empty` },
      { kind: "move", source: `${LESSON}paint`, parent: `${LESSON}wheel`, before: `${LESSON}paint` },
      { kind: "move", source: `${BEACH}sun`, parent: `${BEACH}disc` },
    ],
    `
    -        <text id="role" x={margin} y={960} start={0.5} end={3}>Potter &amp; teacher</text>
    @
    +          <text id="role" x={margin} y={960} start={0.5} end={3}>Potter &amp; teacher</text>
               <animation id="cardIn" type="fade" />
    @
    -\t\t\t<text id='title'
    -\t\t\t\t// the client's own spelling
    -\t\t\t\tfontSize={72}   hidden
    -\t\t\t\tx={100}>Sommer, Sonne,\tStrand</text>
    @
    -\t\t<scene id='empty' width={1280} height={720}></scene>
    +\t\t<scene id='empty' width={1280} height={720}>
    +\t\t\t<text id='title'
    +\t\t\t\t// the client's own spelling
    +\t\t\t\tfontSize={72}   hidden
    +\t\t\t\tx={100}>Sommer, Sonne,\tStrand</text>
    +\t\t</scene>
    `,
    ["beach.tsx:sun (cannot move an element into itself)"],
  ],
  "a move into another file takes its steps of indentation, but not those inside a string": [
    [{ kind: "move", source: `${LESSON}paint`, parent: `${INTERVIEW}main`, after: `${INTERVIEW}words` }],
    `
    -            <rect id="paint" width={400} height={400}>
    -                <shaderPaint id="waves" code={\`
    -fn main(uv: vec2f) -> vec4f {
    -    return vec4f(uv, 0.0, 1.0);
    -}
    -                \`} uniforms={{ gain: 0.5 }} />
    -            </rect>
    @
             <captions id="words" src="footage/talk.json" follow="talk" />
    +        <rect id="paint" width={400} height={400}>
    +          <shaderPaint id="waves" code={\`
    +fn main(uv: vec2f) -> vec4f {
    +    return vec4f(uv, 0.0, 1.0);
    +}
    +                \`} uniforms={{ gain: 0.5 }} />
    +        </rect>
    `,
  ],
  "siblings move into a new container, in the order of the source": [
    [
      {
        kind: "wrap",
        sources: [`${INTERVIEW}role`, `${INTERVIEW}name`],
        tag: "group",
        props: { x: 5 },
        source: "pending:g",
      },
      set("pending:g", { y: 6 }),
      { kind: "wrap", sources: [`${FLAT}right`, `${FLAT}left`], tag: "sequence", props: { id: "pair" } },
      { kind: "wrap", sources: [`${BEACH}sun`, `${BEACH}disc`], tag: "group" },
    ],
    `
    -        <text id="name" x={margin} y={900} fontSize={48} start={0.5} end={3}>
    -          Ines Moreau
    -        </text>
    -        <text id="role" x={margin} y={960} start={0.5} end={3}>Potter &amp; teacher</text>
    +        <group x={5} id="new1" y={6}>
    +          <text id="name" x={margin} y={900} fontSize={48} start={0.5} end={3}>
    +            Ines Moreau
    +          </text>
    +          <text id="role" x={margin} y={960} start={0.5} end={3}>Potter &amp; teacher</text>
    +        </group>
    @
    -<rect id="left"/><rect id="right"/> {/* both */}
    +<sequence id="new2">
    +  <rect id="left"/>
    +  <rect id="right"/>
    +</sequence> {/* both */}
    `,
    ["beach.tsx:sun, beach.tsx:disc (elements are not siblings)"],
  ],
  "a container leaves, and all that it plays stays": [
    [
      { kind: "unwrap", source: `${LESSON}extras` },
      { kind: "unwrap", source: `${FLAT}pair` },
      { kind: "unwrap", source: `${INTERVIEW}card` },
      { kind: "unwrap", source: `${INTERVIEW}film` },
    ],
    `
    -            <group id="extras">
    -                <effect id="blur" type="blur" />
    -                {/* appears last */}
    -                <Title text="The end" />
    -                {steps.map((step) => <rect width={step.length * 10} />)}
    -                <rect id="dot" width={8} />
    -            </group>
    +            {/* appears last */}
    +            <Title text="The end" />
    +            {steps.map((step) => <rect width={step.length * 10} />)}
    +            <rect id="dot" width={8} />
    @
    -<group id="pair"
    -a={1} // one
    -b={2} // two
    ->
     <Logo />
    -<rect id="left"/><rect id="right"/> {/* both */}
    -</group>
    +<rect id="left"/>
    +<rect id="right"/> {/* both */}
    @
    -        <rect id="card" x={half()} width={400} height={300} fill={accent}>
    -          <animation id="cardIn" type="fade" />
    -        </rect>
    `,
    ["interview.tsx:film (element has no parent element)"],
  ],
  "a loop becomes what it rendered": [
    [
      {
        kind: "unroll",
        source: `${LESSON}~0`,
        items: [
          {
            props: { x: 60, y: 200, id: "step0", fontSize: 40, __source: "no" },
            text: "Wet the clay",
            source: "pending:0",
          },
          { props: { x: 60, y: 290.123, hidden: false }, text: "Centre it" },
        ],
      },
      set("pending:0", { start: 1 }),
      {
        kind: "unroll",
        source: `${BEACH}~0`,
        items: [{ props: { src: "sea.mp4", start: 0 } }, { props: { src: "sand.mp4", start: 4 } }],
      },
      { kind: "unroll", source: `${LESSON}~1`, items: [{ props: { height: 5 } }] },
      { kind: "unroll", source: `${LESSON}paint`, items: [{}] },
    ],
    `
    -            {steps.map((step, i) => (
    -                <text id={\`step\${i}\`} x={60} y={200 + i * 90} {...style}>{step}</text>
    -            ))}
    +            <text id="new1" x={60} y={200} fontSize={40} start={1}>Wet the clay</text>
    +            <text id="new2" x={60} y={290.12}>Centre it</text>
    @
    -\t\t\t<For each={clips}>{(clip, i) => <video id={clip.name} src={clip.src} start={i() * 4} />}</For>
    +\t\t\t<video id="new3" src="sea.mp4" start={0} />
    +\t\t\t<video id="new4" src="sand.mp4" start={4} />
    `,
    [
      `lesson.jsx:~1 ("width" depends on the loop and no value was reported for it)`,
      "lesson.jsx:paint (not in a loop)",
    ],
  ],
  "of a cut, the ranges that stay keep their text and their comments": [
    [
      {
        kind: "keep",
        source: `${INTERVIEW}talk`,
        keep: [
          [0.4, 1.2],
          [1.6, 2.9],
          [4, 5],
          [5.5, 7.25],
          [9, 10.7],
          [11, 12.0004],
        ],
        notes: [null, null, null, "and\u2028so\r\non", "not this", "bye"],
      },
      {
        kind: "keep",
        source: `${LESSON}clay`,
        keep: [
          [0, 2],
          [3.5, 4],
          [4.2, 5],
        ],
      },
    ],
    `
    -            [1.567, 2.9], // "and this is our studio"
    -            [4, 7.25],
    +            [1.6, 2.9], // "and this is our studio"
    +            [4, 5],
    +            [5.5, 7.25], // and so on
    @
                 [9, 10.7], // the laugh stays
    +            [11, 12], // bye
    @
    -    const cuts = [[0, 2], [3.5, 5]]
    +    const cuts = [[0, 2], [3.5, 4], [4.2, 5]]
    `,
  ],
  "a plain clip is cut": [
    [
      {
        kind: "keep",
        source: `${INTERVIEW}hands`,
        keep: [
          [2, 4],
          [5, 9],
        ],
        notes: ["first"],
      },
    ],
    `
    -        <video id="hands" src="footage/hands.mp4" sourceIn={2} sourceOut={9} start={12} muted />
    +        <video id="hands" src="footage/hands.mp4" start={12} muted keep={[
    +          [2, 4], // first
    +          [5, 9],
    +        ]} />
    `,
  ],
}

test.each(Object.entries(cases))("%s", async (_name, [edits, lines, skipped = []]) => {
  const sources = new Map<string, string>()
  for (const name of FILES) sources.set(name, await readFile(join(import.meta.dirname, `${name}.txt`), "utf8"))
  for (const form of [(text: string) => text, (text: string) => `\uFEFF${text.replaceAll("\n", "\r\n")}`]) {
    drawn.ids = 0
    const dir = await mkdtemp(join(tmpdir(), "pelmor-edit-"))
    for (const [name, text] of sources) await writeFile(join(dir, name), form(text))
    const result = await applyEdits(dir, edits)
    const after = new Map<string, string>()
    for (const name of sources.keys()) after.set(name, await readFile(join(dir, name), "utf8"))
    await rm(dir, { recursive: true })

    const expected = patch(sources, lines)
    expect(after).toEqual(new Map([...expected].map(([name, text]) => [name, form(text)])))
    expect(result.skipped).toEqual(skipped)
    expect(result.files.sort()).toEqual(
      [...expected]
        .filter(([name, text]) => text !== sources.get(name))
        .map(([name]) => name)
        .sort(),
    )
  }
})

/** Replaces lines marked "-" with those marked "+"; each stretch of them stands once in all sources. */
function patch(sources: ReadonlyMap<string, string>, lines: string): Map<string, string> {
  const patched = new Map(sources)
  for (const stretch of lines.split(/^ *@\n/m)) {
    const marked = stretch
      .split("\n")
      .map((line) => line.slice(4))
      .filter(Boolean)
    const side = (own: string) =>
      marked
        .filter((line) => line[0] === " " || line[0] === own)
        .map((line) => `${line.slice(1)}\n`)
        .join("")
    if (marked.length === 0) continue
    const [found, ...others] = [...patched].filter(([, text]) => text.includes(side("-")))
    expect(found, `lines to change: ${side("-")}`).toBeDefined()
    expect(others).toEqual([])
    const [name, text] = found!
    expect(text.split(side("-"))).toHaveLength(2)
    patched.set(
      name,
      text.replace(side("-"), () => side("+")),
    )
  }
  return patched
}
