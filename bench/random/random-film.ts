/** Numbers from 0 to 1 that are the same for the same seed. */
export function randomly(seed: number): () => number {
  let state = seed * 2654435761
  return () => {
    // `| 0` wraps the sum to 32 bits, which also turns the seed's product into an integer on the
    // first call.
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // `>>> 0` makes the result unsigned, and dividing by 2 to the power of 32 keeps it below 1.
    // `pick` needs that: a 1 would index past the end of its list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

/** A film of plain and cut clips, groups, components, unlinked sound, music and a second camera. */
export function randomFilm(random: () => number): string {
  let count = 0
  const frame = (seconds: number) => Math.round(seconds * 30) / 30
  // Rounds to a frame first and to three decimals after: 1.33 becomes 40 / 30, written as 1.333.
  const some = (least: number, most: number) => Number(frame(least + random() * (most - least)).toFixed(3))
  const pick = (...from: string[]) => from[Math.floor(random() * from.length)]!
  // One counter serves the whole film, so these ids never repeat.
  const id = () => `c${count++}`
  const shot = (start: number, length: number) =>
    `<video id="${id()}" src="${pick("talk.mp4", "city.mp4")}" start={${start}} end={${Number((start + length).toFixed(3))}} sourceIn={${some(0, 6)}} width={1280} height={720} />`
  const lines: string[] = []
  let time = 0
  for (let i = 0; i < 4; i++) {
    // Each draw advances the same generator. Adding, removing or reordering one changes the rest
    // of the film for a given seed.
    const length = some(1, 4)
    // "shot" stands here twice, which makes it twice as likely as each other kind.
    const kind = pick("shot", "shot", "cut", "group", "unlinked", "camera")
    if (kind === "shot") lines.push(shot(time, length))
    if (kind === "cut") {
      // The first range ends by 1.5 and the second starts at 3 or later, so they never overlap.
      // The second lasts at least a second, from 5 to 6.
      const keep = `[[0, ${some(0.5, 1.5)}], [${some(3, 5)}, ${some(6, 7)}]]`
      lines.push(`<video id="${id()}" src="talk.mp4" start={${time}} keep={${keep}} width={1280} height={720} />`)
    }
    if (kind === "group") {
      lines.push(`<group id="${id()}" start={${time}} end={${Number((time + length).toFixed(3))}}>`)
      // The children run from 0 to `length`, while the group itself carries the place in the film.
      lines.push(
        `  ${shot(0, length)}`,
        `  <text id="${id()}" start={0} end={${length}} fontSize={60}>In a group</text>`,
      )
      lines.push("</group>")
    }
    if (kind === "unlinked") {
      // Written once for both elements, so that picture and sound share their span and their place
      // in the source.
      const times = `start={${time}} end={${Number((time + length).toFixed(3))}} sourceIn={${some(0, 6)}}`
      lines.push(`<video id="${id()}" src="city.mp4" ${times} muted width={1280} height={720} />`)
      lines.push(`<audio id="${id()}" src="city.mp4" ${times} />`)
    }
    if (kind === "camera") {
      const anchor = shot(time, length)
      // Reads the id and file back from the markup, so `shot` has to keep `id` directly before
      // `src`. The second camera then shows the same file and names the first as its `syncTo`.
      const [, name, src] = /id="(\w+)" src="([\w.]+)"/.exec(anchor)!
      lines.push(anchor)
      lines.push(
        `<video id="${id()}" src="${src}" syncTo="${name}" sourceIn={2} sourceOut={6} x={900} width={320} height={180} />`,
      )
    }
    // About one clip in five is followed by half a second of nothing. Rounding keeps
    // floating-point remainders out of the next start.
    time = Number((time + length + (random() < 0.2 ? 0.5 : 0)).toFixed(3))
  }
  lines.push(`<Title id="first" words="One" at={0.5} />`, `<Title id="second" words="Two" at={3} />`, "<Sign />")
  lines.push(`<Lines one="Three" two="Four" />`, `<group id="${id()}" start={2}><Lines one="Five" two="Six" /></group>`)
  // Rounded up to a whole second, so the music reaches at least to where the loop stopped: 9.533
  // gives 10.
  lines.push(`<audio id="${id()}" src="song.wav" start={0} end={${Math.ceil(time)}} volume={-12} />`)
  return `const Title = (props) => (
  <group id={props.id} start={props.at} end={props.at + 2}>
    <text fontSize={80} start={0} end={2}>{props.words}</text>
  </group>
)
const Lines = (props) => (
  <>
    <text id="one" y={200} fontSize={60} start={0} end={3}>{props.one}</text>
    <text id="two" y={300} fontSize={60} start={1} end={4}>{props.two}</text>
  </>
)
const Sign = () => <rect id="sign" x={20} y={20} width={90} height={40} fill="#f80" start={1} end={6} />

export default () => (
  <stage id="stage">
    <scene id="main" width={1280} height={720} fps={30}>
${lines.map((line) => `      ${line}`).join("\n")}
    </scene>
  </stage>
)
`
}
