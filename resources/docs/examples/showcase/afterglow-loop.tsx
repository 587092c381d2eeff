// A music visualizer that can't get out of time: the drum track is written once, as text. Each x in it is a sound, and
// also a neon ring that you fly through at the very moment when it is heard. Move an x and both move.

/** Four bars of sixteenth notes, played twice. */
const track = {
  kick: "x...x...x...x... x...x...x...x... x...x...x...x... x...x...x..x.x..",
  clap: "....x.......x... ....x.......x..x ....x.......x... ....x.......x.xx",
  tick: "..x...x...x...x. ..x...x...x...x. ..x...x...x...x. ..x...x...x.....",
  bell: "x.....x...x..... ......x...x..... x.....x...x..... ......x.........",
}

const STEP = 0.125 // seconds: 120 beats a minute
const steps = track.kick.replaceAll(" ", "").length

/** When a voice plays, as the numbers of its steps. */
const hitsOf = (voice: string) => [...voice.replaceAll(" ", "")].flatMap((step, i) => (step === "x" ? [i] : []))

export default function AfterglowLoop() {
  return (
    <stage>
      <scene id="main" name="Loop" width={1080} height={1080} fps={30} fill="#05010f" active>
        <rect name="Tunnel" width={1080} height={1080} fill="#05010f" end={16}>
          <shaderPaint wgsl={TUNNEL} uniforms={{ notes: notes() }} />
        </rect>
        <text
          name="Title"
          y={930}
          width={1080}
          textAlign="center"
          fontSize={44}
          fontWeight={700}
          letterSpacing={22}
          color="white"
          end={16}
        >
          AFTERGLOW
        </text>
        <group name="Drums" end={16}>
          <Voice hits={track.kick} src="sfx/cut_hit-sub.wav" volume={-5} />
          <Voice hits={track.clap} src="sfx/cut_hit-air.wav" volume={-9} />
          <Voice hits={track.tick} src="sfx/click-bright.wav" volume={-9} />
        </group>
        <group name="Bells" end={16}>
          <Voice hits={track.bell} src="sfx/mallet-glock.wav" volume={-6} />
        </group>
        <audio name="Into the second half" src="sfx/reverse_swell-cymbal.wav" start={7.1} end={8} volume={-10} />
      </scene>
    </stage>
  )
}

/** Plays one sound on each of its hits, both times round. */
function Voice(props: { hits: string; src: string; volume: number }) {
  const times = () => hitsOf(props.hits).flatMap((step) => [step * STEP, (step + steps) * STEP])
  return times().map((time) => <audio id={`${props.src}-${time}`} src={props.src} start={time} volume={props.volume} />)
}

/** What plays at each step, for the shader: kick, clap, tick and bell as the four numbers of a vector. */
function notes(): number[] {
  const all = Array.from({ length: steps * 4 }, () => 0)
  for (const [voice, hits] of Object.values(track).entries()) for (const step of hitsOf(hits)) all[step * 4 + voice] = 1
  return all
}

const TUNNEL = `
@group(1) @binding(0) var<uniform> notes: array<vec4f, ${steps}>;

const KICK = vec3f(1.0, 0.08, 0.42);
const CLAP = vec3f(1.0, 0.45, 0.08);
const TICK = vec3f(0.08, 0.42, 1.0);
const BELL = vec3f(0.45, 0.95, 0.9);
const AROUND = 6.283185;

// How far a point is from the middle, counted so that all points of a shape's edge are equally far.
fn hexagon(p: vec2f) -> f32 { return max(abs(p.x), 0.5 * abs(p.x) + 0.866 * abs(p.y)); }
fn triangle(p: vec2f) -> f32 { return max(-p.y, 0.866 * abs(p.x) + 0.5 * p.y); }
fn diamond(p: vec2f) -> f32 { return 0.707 * (abs(p.x) + abs(p.y)); }

/// A tube of neon: white-hot on the line, with a glow around it.
fn neon(distance: f32, width: f32) -> f32 {
  let near = width / (abs(distance) + 0.45 * width);
  return near * near;
}

/// What plays so many steps from now.
fn note_at(step: f32) -> vec4f {
  return notes[u32(step + ${steps}.0) % ${steps}u];
}

@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
  let now = pelmor.time / ${STEP};
  let lap = AROUND * pelmor.time / 16.0;
  let bend = 0.09 * vec2f(sin(lap), sin(2.0 * lap));
  let p = (uv - 0.5) * 2.0;

  // Each note is a ring, and passes you when it is heard: 1 away is where you are.
  var light = vec3f(0.0);
  for (var step = floor(now) - 2.0; step < now + 22.0; step += 1.0) {
    let note = note_at(step);
    let away = 1.0 + (step - now) / 3.0;
    let q = p * away - bend * (away - 1.0);
    let tube = 0.011 + 0.004 * away;
    light += min(1.0, 1.6 * away - 0.5) / (1.0 + 0.12 * away * away) * (
      KICK * note.x * neon(hexagon(q) - 0.93, 2.2 * tube) +
      CLAP * note.y * neon(triangle(q) - 0.46, 1.3 * tube) +
      TICK * note.z * neon(length(q) - 0.8, 0.7 * tube) +
      BELL * note.w * neon(diamond(q) - 0.6, 0.8 * tube));
  }

  // What sounds right now lights up the walls, whose panels get lost in the dark.
  var room = vec3f(0.004, 0.002, 0.012);
  for (var step = floor(now) - 4.0; step <= now; step += 1.0) {
    let note = note_at(step);
    room += exp(0.8 * (step - now)) * (KICK * note.x + 0.5 * CLAP * note.y + 0.1 * TICK * note.z + 0.1 * BELL * note.w);
  }
  let wall = 0.95 / max(hexagon(p - bend), 0.03);
  let seam = smoothstep(0.0, 0.05, abs(fract(wall * 1.5 + now / 2.0) - 0.5));
  light += 0.5 * room * exp(-0.7 * wall) * (0.25 + 0.75 * seam);
  return vec4f(1.0 - exp(-1.3 * light), 1.0);
}`
