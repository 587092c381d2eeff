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
          <Voice hits={track.kick} src="sfx/cut_hit-sub.wav" volume={-3} />
          <Voice hits={track.clap} src="sfx/cut_hit-air.wav" volume={-10} />
          <Voice hits={track.tick} src="sfx/click-bright.wav" volume={-12} />
        </group>
        <group name="Bells" end={16}>
          <Voice hits={track.bell} src="sfx/mallet-glock.wav" volume={-14} />
        </group>
        <audio name="Into the second half" src="sfx/reverse_swell-cymbal.wav" start={7.1} end={8} volume={-16} />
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

/// How far a point is from the middle, counted so that every point of a polygon's edge is equally far.
fn reach(p: vec2f, corners: f32, turn: f32) -> f32 {
  let side = AROUND / corners;
  let angle = atan2(p.y, p.x) + turn;
  return length(p) * cos(angle - side * round(angle / side));
}

/// A tube of neon: white-hot on the line, with a glow around it.
fn neon(distance: f32, width: f32) -> f32 {
  return pow(width / (abs(distance) + width * 0.4), 1.8);
}

@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
  let now = pelmor.time / ${STEP};
  let lap = AROUND * pelmor.time / 16.0;
  let bend = 0.09 * vec2f(sin(lap), sin(2.0 * lap));
  let p = (uv - 0.5) * 2.0;

  var light = vec3f(0.0);
  var room = vec3f(0.004, 0.002, 0.012);
  for (var i = -8.0; i < 34.0; i += 1.0) {
    let step = floor(now) + i;
    let note = notes[u32(step + ${steps}.0) % ${steps}u];
    let late = now - step;

    // What sounds right now lights up the room.
    if (late >= 0.0) {
      room += exp(-0.8 * late) * (KICK * note.x + 0.5 * CLAP * note.y + 0.12 * TICK * note.z + 0.12 * BELL * note.w);
    }

    // Its ring passes you at the same moment: 1 away is where you are.
    let away = 1.0 - late / 3.0;
    let q = (p - bend * (1.0 - 1.0 / max(away, 0.2))) * away;
    let haze = exp(-0.3 * away) * smoothstep(0.25, 0.9, away);
    let tube = 0.011 + 0.004 * away;
    light += haze * KICK * note.x * neon(reach(q, 6.0, 0.0) - 0.93, 2.0 * tube);
    light += haze * CLAP * note.y * neon(reach(q, 3.0, AROUND / 4.0) - 0.46, 1.2 * tube);
    light += haze * TICK * note.z * neon(length(q) - 0.8, 0.6 * tube);
    light += haze * BELL * note.w * neon(reach(q, 4.0, AROUND / 8.0) - 0.6, 0.7 * tube);
  }

  // The room's walls are panels, and the light gets lost in their depth.
  let wall = 0.95 / max(reach(p - bend, 6.0, 0.0), 0.03);
  let seam = smoothstep(0.0, 0.05, abs(fract(wall * 1.5 + now / 2.0) - 0.5));
  light += 0.5 * room * exp(-0.7 * wall) * (0.25 + 0.75 * seam);
  return vec4f(1.0 - exp(-1.3 * light), 1.0);
}`
