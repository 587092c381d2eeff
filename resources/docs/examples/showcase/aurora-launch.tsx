// A film of a product that nobody has built yet. It is chrome made of arithmetic: the shader below knows its shape and
// the lights of a studio, and each shot only says from where to look. The title hangs in the same studio.

import { mergeProps } from "solid-js"

/**
 * Lays shots end to end over 20 seconds, with sounds and captions in the same groups, whose
 * children count time from their group's start. Each picture of the product comes from `Product`,
 * which hands a few numbers of a view to the `PRODUCT` shader; that shader traces rays against a
 * ball and two rings. `Montage` does the same with a list of views, one for each beat. The title's
 * letters go through `CHROME` instead. Both shaders have the text of `STUDIO` pasted in, so a
 * change to its lights shows in the product and the title alike.
 */
export default function AuroraLaunch() {
  // The shots meet at 4, 6, 8, 10 and 14 seconds, so a longer one moves all that follow. The drums
  // run beside them from 4 to 14: 20 beats of 0.5 seconds are those 10 seconds.
  return (
    <stage>
      <scene id="main" name="Launch" width={1920} height={1080} fps={30} fill="#05060b" active>
        <group name="Opening" start={0} end={4}>
          <Product turn={0.2} tilt={-0.1} distance={1.9} closer={-0.35} seconds={4} />
          <audio src="sfx/impact-deep.wav" volume={-4} />
          <audio src="sfx/whoosh_big-heavy.wav" start={1.6} volume={-8} />
          <audio src="sfx/riser-short.wav" start={3.2} volume={-12} />
        </group>
        <group name="Ball" start={4} end={6}>
          <Product aside={0.52} turn={0.9} tilt={0.5} distance={3.4} phase={3} seconds={2} />
          <text x={120} y={450} fontFamily="Montserrat" fontSize={150} fontWeight={700} color="#f4f6fb" end={2}>
            One ball.
            <animation type="slideRight" duration={0.3} />
          </text>
        </group>
        <group name="Rings" start={6} end={8}>
          <Product aside={0.5} turn={2.4} tilt={-0.2} distance={3.1} phase={6} seconds={2} />
          <text x={120} y={450} fontFamily="Montserrat" fontSize={150} fontWeight={700} color="#f4f6fb" end={2}>
            Two rings.
            <animation type="slideRight" duration={0.3} />
          </text>
        </group>
        <group name="Wires" start={8} end={10}>
          <Product aside={0.5} turn={4} tilt={-0.5} distance={4} phase={8} seconds={2} />
          <text x={120} y={450} fontFamily="Montserrat" fontSize={150} fontWeight={700} color="#f4f6fb" end={2}>
            No wires.
            <animation type="slideRight" duration={0.3} />
          </text>
        </group>
        <group name="Cut to the beat" start={10} end={14}>
          <Montage />
          <audio src="sfx/riser-bright.wav" start={2.4} volume={-8} />
        </group>
        <group name="Title" start={14} end={20}>
          <Product y={-210} turn={0.6} tilt={0.25} distance={6.2} closer={0.03} phase={5.5} seconds={6} />
          <text
            y={640}
            width={1920}
            height={300}
            textAlign="center"
            textBaseline="middle"
            fontFamily="Montserrat"
            fontSize={280}
            fontWeight={800}
            letterSpacing={12}
            color="white"
            end={6}
          >
            AURORA
            <Chrome />
          </text>
          <text
            y={930}
            width={1920}
            textAlign="center"
            fontFamily="Montserrat"
            fontSize={52}
            fontWeight={500}
            color="#a9b4cc"
            start={1}
            end={6}
          >
            The lamp that floats. From 4 May.
            <animation type="fade" duration={0.6} />
          </text>
          <audio src="sfx/impact-deep.wav" volume={-3} />
          {[1, 1.75, 2.5, 3, 3.75, 4.5].map((time, i) => (
            <audio
              id={`chime-${i}`}
              src="sfx/mallet-marimba.wav"
              start={time}
              volume={-6 - 2 * i}
              pan={i % 2 ? 40 : -40}
            />
          ))}
          <audio src="sfx/mallet-glock.wav" start={1} volume={-12} />
          <audio src="sfx/mallet-glock.wav" start={3} volume={-16} />
        </group>
        <group name="Drums" start={4} end={14}>
          <Drums beats={20} />
        </group>
      </scene>
    </stage>
  )
}

/** Seconds: 120 beats a minute. */
const BEAT = 0.5

/**
 * Describes where the camera stands, and not a pose of the product: only `phase` changes the
 * product itself, by turning its rings. What is optional gets its default in `Product`.
 */
interface View {
  /** Around the product and over it, in radians. */
  turn: number
  /**
   * Above 0 the camera looks down from above, below 0 up from beneath. Tilt 0.5 at distance 3.4
   * puts it 3.4 * sin(0.5) = 1.63 high, and `turn` then walks it around at that height.
   */
  tilt: number
  /**
   * From the product's centre, at time 0, in the units of the shader, where the ball's radius is
   * 0.62. The frame shows distance / 1.6 of height at the centre: 2 units at 3.2, a little less
   * than the outer ring's width of 2.24.
   */
  distance: number
  /** How much nearer the camera comes each second. */
  closer?: number
  /** How far right of the middle the product is, in heights of the frame. */
  aside?: number
  /** How long the rings have been turning, in seconds. */
  phase?: number
}

/** The product, seen from somewhere. */
function Product(props: View & { id?: string; y?: number; seconds: number }) {
  // Merged and not destructured, since Solid props lose their reactivity when they are taken
  // apart. What a caller gives wins over these defaults.
  const view = mergeProps({ closer: 0.1, aside: 0, phase: 0 }, props)
  // The keys bear the names of the uniforms that `PRODUCT` declares, so a new number needs a place
  // in both.
  const uniforms = () => ({
    turn: view.turn,
    tilt: view.tilt,
    distance: view.distance,
    closer: view.closer,
    aside: view.aside,
    phase: view.phase,
  })
  // The shader leaves all but the product transparent, so the title's shot can move the whole
  // rectangle up by 210 without a visible edge. `seconds` has to match the group around it, or the
  // product is gone before the shot ends.
  return (
    <rect id={props.id} y={props.y ?? 0} width={1920} height={1080} end={props.seconds}>
      <shaderPaint wgsl={PRODUCT} uniforms={uniforms()} />
    </rect>
  )
}

/** Another view with each beat: a new line here is a new cut. */
function Montage() {
  // Eight views of 0.5 seconds fill the 4 seconds of the group that holds them. A ninth would
  // start at 8 * 0.5 = 4, just where that group ends.
  const views: View[] = [
    { turn: 1.2, tilt: 0.9, distance: 1.7, phase: 1 },
    { turn: 5.0, tilt: 0.1, distance: 1.5, phase: 4 },
    { turn: 2.9, tilt: -0.7, distance: 2.4, phase: 7 },
    { turn: 0.3, tilt: 1.4, distance: 2.6, phase: 2 },
    { turn: 4.1, tilt: 0.3, distance: 1.4, phase: 9 },
    { turn: 1.9, tilt: -0.2, distance: 1.8, phase: 5 },
    { turn: 3.6, tilt: 0.6, distance: 2.2, phase: 3 },
    { turn: 0.0, tilt: 0.0, distance: 1.3, phase: 6 },
  ]
  // The third view, with i = 2, runs from 1 to 1.5 seconds. `closer` stands after the spread, so
  // it also wins over one that a view in the list might bring.
  return views.map((view, i) => (
    <group id={`cut-${i}`} name={`Cut ${i + 1}`} start={i * BEAT} end={(i + 1) * BEAT}>
      <Product id={`view-${i}`} {...view} closer={0.5} seconds={BEAT} />
      <audio id={`shutter-${i}`} src="sfx/shutter-snap.wav" volume={-8} />
    </group>
  ))
}

/** A kick on each beat and a tick after it. */
function Drums(props: { beats: number }) {
  // Beat 3 starts at 1.5 seconds, with its kick there and its tick at 1.75, because the tick's
  // start counts from the beat's own group.
  return Array.from({ length: props.beats }, (_, beat) => (
    <group id={`beat-${beat}`} name={`Beat ${beat + 1}`} start={beat * BEAT}>
      <audio id={`kick-${beat}`} src="sfx/cut_hit-sub.wav" volume={-5} />
      <audio id={`tick-${beat}`} src="sfx/click-bright.wav" start={BEAT / 2} volume={-9} />
    </group>
  ))
}

/** Makes chrome of the letters that it stands in. */
function Chrome() {
  // Needs no uniforms: the shader works from the letters' own alpha and the time.
  return <shaderPaint wgsl={CHROME} />
}

/** What there is to be mirrored: the same lights for the product and the title. */
const STUDIO = `
const AROUND = 6.283185;

/// The light that comes from a direction. Two tall lamps walk around the room, one passing with every second beat.
fn studio(ray: vec3f, time: f32) -> vec3f {
  let up = ray.y;
  var light = mix(vec3f(0.02, 0.025, 0.04), vec3f(0.22, 0.25, 0.34), smoothstep(-0.1, 1.0, up));
  light += vec3f(0.30, 0.33, 0.42) * smoothstep(-0.05, -0.12, up) * smoothstep(-0.8, -0.1, up);
  let lamp = abs(fract((atan2(ray.x, ray.z) + time * AROUND / 4.0) / AROUND * 2.0) - 0.5);
  light += 2.2 * smoothstep(0.08, 0.05, lamp) * smoothstep(-0.2, 0.0, up) * smoothstep(0.95, 0.8, up);
  light += 1.3 * smoothstep(0.88, 0.94, up);
  let sides = max(vec2f(0.0), vec2f(dot(ray, vec3f(-0.80, -0.35, 0.49)), dot(ray, vec3f(0.86, -0.25, 0.45))));
  let glow = sides * sides * sides * sides * sides;
  light += vec3f(0.0, 0.85, 0.70) * glow.x + vec3f(0.85, 0.12, 0.90) * glow.y;
  return light;
}

/// As a camera would show it: what is too bright turns white.
fn developed(light: vec3f) -> vec3f {
  return pow(1.0 - exp(-1.6 * light), vec3f(0.85));
}`

/**
 * `main` must set the three matrices before it calls `seen`, which reads them. A miss is a way of
 * -1, which `nearer` skips; its 0.001 also keeps a mirrored ray from meeting the surface it
 * leaves. `seen` first drops rays that pass the centre by more than 1.13. The outer ring's edge
 * lies at sqrt(1.12² + 0.1²) = 1.125, so a larger ring needs a larger limit, or it is cut off. In
 * `ring`, `hit.normal * turned` turns the normal back, which holds only while the matrix is a pure
 * rotation.
 */
const PRODUCT = `
${STUDIO}
@group(1) @binding(0) var<uniform> turn: f32;
@group(1) @binding(1) var<uniform> tilt: f32;
@group(1) @binding(2) var<uniform> distance: f32;
@group(1) @binding(3) var<uniform> closer: f32;
@group(1) @binding(4) var<uniform> phase: f32;
@group(1) @binding(5) var<uniform> aside: f32;

// Turned once for each pixel, and not for each ray.
var<private> camera: mat3x3f;
var<private> inner: mat3x3f;
var<private> outer: mat3x3f;

/// How far a ray went until it met a surface, and where that surface looks.
struct Hit { way: f32, normal: vec3f }

fn nearer(a: Hit, b: Hit) -> Hit {
  if (b.way > 0.001 && b.way < a.way) { return b; }
  return a;
}

fn around_x(angle: f32) -> mat3x3f {
  return mat3x3f(1.0, 0.0, 0.0, 0.0, cos(angle), sin(angle), 0.0, -sin(angle), cos(angle));
}

fn around_y(angle: f32) -> mat3x3f {
  return mat3x3f(cos(angle), 0.0, -sin(angle), 0.0, 1.0, 0.0, sin(angle), 0.0, cos(angle));
}

fn ball(eye: vec3f, ray: vec3f, radius: f32) -> Hit {
  let b = dot(eye, ray);
  let inside = b * b - dot(eye, eye) + radius * radius;
  if (inside < 0.0) { return Hit(-1.0, ray); }
  let way = -b - sqrt(inside);
  return Hit(way, (eye + ray * way) / radius);
}

/// The wall of an upright tube, seen from outside (side is 1) or from inside (-1). Its edges are a little round.
fn wall(eye: vec3f, ray: vec3f, radius: f32, height: f32, side: f32) -> Hit {
  let a = dot(ray.xz, ray.xz);
  let b = dot(eye.xz, ray.xz);
  let inside = b * b - a * (dot(eye.xz, eye.xz) - radius * radius);
  let way = (-b - side * sqrt(max(inside, 0.0))) / a;
  let p = eye + ray * way;
  if (inside < 0.0 || abs(p.y) > height) { return Hit(-1.0, ray); }
  let edge = sign(p.y) * smoothstep(0.75, 1.0, abs(p.y) / height);
  return Hit(way, normalize(vec3f(side * p.x / radius, edge, side * p.z / radius)));
}

/// A ring, turned by a matrix: two walls and the rim that a ray can see.
fn ring(eye: vec3f, ray: vec3f, radius: f32, height: f32, turned: mat3x3f) -> Hit {
  let e = turned * eye;
  let r = turned * ray;
  let thick = 0.045;
  let up = -sign(r.y);
  let way = (up * height - e.y) / r.y;
  let across = length(e.xz + r.xz * way);
  var hit = Hit(1e9, ray);
  if (across > radius - thick && across < radius) { hit = nearer(hit, Hit(way, vec3f(0.0, up, 0.0))); }
  hit = nearer(hit, wall(e, r, radius, height, 1.0));
  hit = nearer(hit, wall(e, r, radius - thick, height, -1.0));
  return Hit(hit.way, hit.normal * turned);
}

/// The product: a ball, and two rings that turn around it.
fn product(eye: vec3f, ray: vec3f) -> Hit {
  let hit = nearer(Hit(1e9, ray), ball(eye, ray, 0.62));
  return nearer(nearer(hit, ring(eye, ray, 0.88, 0.08, inner)), ring(eye, ray, 1.12, 0.1, outer));
}

/// What the camera sees in one direction; nothing where the ray passes the product.
fn seen(p: vec2f) -> vec4f {
  let eye = camera * vec3f(0.0, 0.0, closer * pelmor.time - distance);
  let ray = camera * normalize(vec3f(p.x - aside, p.y, 1.6));
  if (length(eye - ray * dot(eye, ray)) > 1.13) { return vec4f(0.0); }
  let hit = product(eye, ray);
  if (hit.way > 100.0) { return vec4f(0.0); }

  let place = eye + ray * hit.way;
  let mirrored = reflect(ray, hit.normal);
  var light = studio(mirrored, pelmor.time);
  // Chrome shows chrome, which shows the room.
  let again = product(place, mirrored);
  if (again.way < 100.0) { light = 0.8 * studio(reflect(mirrored, again.normal), pelmor.time); }
  return vec4f(developed(light * (0.85 + 0.6 * pow(1.0 + dot(ray, hit.normal), 4.0))), 1.0);
}

@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
  let time = pelmor.time + phase;
  camera = around_y(turn) * around_x(tilt);
  inner = around_x(0.5 + 0.9 * time);
  outer = around_x(1.4 - 0.6 * time) * around_y(1.3 + 0.3 * time);

  let pixel = 1.0 / pelmor.size.y;
  let p = (uv - 0.5) * vec2f(pelmor.size.x / pelmor.size.y, -1.0);
  // Two looks at each pixel make smooth edges.
  return 0.5 * (seen(p + pixel * vec2f(0.25, 0.25)) + seen(p - pixel * vec2f(0.25, 0.25)));
}`

/**
 * The loop looks at 96 places on a spiral around the pixel, and the square root spreads them
 * evenly over the disc. Deep inside a letter they nearly cancel out and the surface stays flat;
 * near an edge the slope points outwards. The factor of height by width keeps the disc round: on
 * 1920 by 300, 0.06 reaches 18 pixels both ways. The term with `uv.y` bends the whole line of text
 * from top to bottom, so that even flat parts mirror different heights of the room. Colour is
 * multiplied by the alpha, which keeps the letters' edges smooth.
 */
const CHROME = `
${STUDIO}
@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
  let letter = source(uv).a;
  if (letter < 0.01) { return vec4f(0.0); }

  // A letter's surface falls to where less of the letter is around.
  var slope = vec2f(0.0);
  for (var i = 0.5; i < 96.0; i += 1.0) {
    let reach = i / 96.0;
    let way = sqrt(reach) * vec2f(cos(2.4 * i), sin(2.4 * i));
    let around = source(uv + 0.06 * way * vec2f(pelmor.size.y / pelmor.size.x, 1.0)).a;
    slope -= way * (1.0 - reach) * around / 9.0;
  }
  let normal = normalize(vec3f(1.4 * slope.x, 2.2 * (0.5 - uv.y) - 1.4 * slope.y, -1.0));
  let ray = normalize(vec3f(2.0 * (uv.x - 0.5), 0.0, 1.0));
  return vec4f(developed(1.5 * studio(reflect(ray, normal), pelmor.time)) * letter, letter);
}`
