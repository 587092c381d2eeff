// The shader of a colour grade. It takes the steps of `pixel.ts` in the same order, and sharpens before them.

export const GRADE_WGSL = `\
struct Grade {
  balance: vec4f,
  tone: vec4f,
  finish: vec4f,
  creative: vec4f,
  wheelShadows: vec4f,
  wheelMidtones: vec4f,
  wheelHighlights: vec4f,
  hslKey: vec4f,
  hslLimits: vec4f,
  hslFix: vec4f,
  vignette: vec4f,
  switches: vec4f,
  toneOn: vec4f,
  sideOn: vec4f,
  sideMore: vec4f,
}

@group(1) @binding(0) var<uniform> grade: Grade;
@group(1) @binding(1) var<uniform> toneLut: array<vec4f, 256>;
@group(1) @binding(2) var<uniform> sideLut: array<vec4f, 256>;
@group(1) @binding(3) var<uniform> satLut: array<vec4f, 256>;

const LIFT_FLOOR = 0.02;

@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
  let pixel = sharpened(uv);
  var c = correct(pixel.rgb, uv);
  c = applyCurves(applyWheels(applyLook(c)));
  if (grade.hslLimits.w > 0.5) { c = correctSecondary(c); }
  return vec4f(c, pixel.a);
}

fn sharpened(uv: vec2f) -> vec4f {
  let c = source(uv);
  let amount = grade.creative.z;
  if (abs(amount) < 0.001) { return c; }
  let d = 1.2 * grade.creative.w / pelmor.size;
  let x = vec2f(d.x, 0.0);
  let y = vec2f(0.0, d.y);
  let near = source(uv + x).rgb + source(uv - x).rgb + source(uv + y).rgb + source(uv - y).rgb;
  let far = source(uv + x + y).rgb + source(uv - x - y).rgb + source(uv + x - y).rgb + source(uv - x + y).rgb;
  let blur = c.rgb * 0.25 + near * 0.125 + far * 0.0625;
  return vec4f(saturate(c.rgb + (c.rgb - blur) * max(amount, -1.0)), c.a);
}

fn correct(color: vec3f, uv: vec2f) -> vec3f {
  let black = -grade.finish.x * 0.15;
  let range = max(0.001, 1.0 - grade.tone.w * 0.15 - black);
  var c = (toSrgb(max(vec3f(0.0), toLinear(color) * grade.balance.rgb * grade.balance.w)) - black) / range;

  let light = luma(c);
  let lift = grade.tone.z * 0.35 * cubed(saturate(1.0 - light)) + grade.tone.y * 0.35 * cubed(saturate(light));
  let wanted = max(0.0, light + lift);
  var scale = 1.0;
  if (light > 0.00001) { scale = min(wanted / light, 1.0 + max(0.0, wanted - light) / LIFT_FLOOR); }
  c = c * scale + (wanted - max(0.0, light) * scale);

  let contrast = grade.tone.x;
  if (abs(contrast) > 0.0001) {
    let y = saturate(c);
    if (contrast >= 0.0) { c = y + (smooth3(y) - y) * contrast; }
    else { c = 0.5 + (y - 0.5) * (1.0 + contrast); }
  }

  let faded = grade.finish.w;
  if (faded > 0.0) { c = c * (1.0 - 0.25 * faded) + 0.12 * faded; }

  let grey = luma(c);
  let spread = saturate(max(c.r, max(c.g, c.b)) - min(c.r, min(c.g, c.b)));
  c = grey + (c - grey) * grade.finish.y * (1.0 + grade.finish.z * (1.0 - spread));

  return saturate(vignetted(c, uv));
}

fn vignetted(c: vec3f, uv: vec2f) -> vec3f {
  let amount = grade.vignette.x;
  if (abs(amount) <= 0.0001) { return c; }
  let stretch = pow(pelmor.size.x / pelmor.size.y, grade.vignette.z);
  let distance = length((uv - 0.5) * 2.0 * vec2f(stretch, 1.0)) / sqrt(2.0);
  let edge = saturate((distance - grade.vignette.y * 0.9) / max(0.01, grade.vignette.w * 0.9));
  let change = amount * 0.2 * edge * edge * (3.0 - 2.0 * edge);
  if (amount < 0.0) { return c * max(0.0, 1.0 + change); }
  return c + (1.0 - c) * change;
}

fn applyLook(c: vec3f) -> vec3f {
  let l = luma(c);
  let grey = vec3f(l);
  var looked = c;
  switch i32(round(grade.creative.x)) {
    case 1: { looked = curved(c + vec3f(0.1 * l, 0.08 * (1.0 - l) + 0.04 * l, 0.1 * (1.0 - l) - 0.06 * l), 0.35); }
    case 2: { looked = toward(c * vec3f(1.06, 1.0, 0.9) + vec3f(0.02, 0.01, 0.0), grey, 0.15) * 0.94 + 0.04; }
    case 3: { looked = curved(c * vec3f(0.9, 0.98, 1.1) + vec3f(0.0, 0.0, 0.02), 0.2); }
    case 4: { looked = curved(toward(c, grey, 0.55), 0.6); }
    case 5: { looked = 0.08 + toward(c, grey, 0.25) * 0.84; }
    case 6: { looked = curved(grey, 0.3); }
    case 7: { looked = curved(c * vec3f(1.1, 1.02, 0.82) + vec3f(0.03, 0.01, 0.0), 0.15); }
    case 8: { looked = c * vec3f(0.75, 0.85, 1.15) * 0.8; }
    default: { return c; }
  }
  return toward(c, looked, grade.creative.y);
}

fn applyWheels(c: vec3f) -> vec3f {
  if (grade.switches.x < 0.5) { return c; }
  let l = saturate(luma(c));
  let dark = (1.0 - l) * (1.0 - l);
  let bright = l * l;
  let middle = max(0.0, 1.0 - dark - bright);
  let shadows = (grade.wheelShadows.rgb + grade.wheelShadows.w) * 0.3 * dark;
  let midtones = (grade.wheelMidtones.rgb + grade.wheelMidtones.w) * 0.3 * middle;
  return (c + shadows + midtones) * (1.0 + (grade.wheelHighlights.rgb + grade.wheelHighlights.w) * 0.5 * bright);
}

fn applyCurves(color: vec3f) -> vec3f {
  var c = color;
  if (grade.switches.y > 0.5) {
    if (grade.toneOn.x > 0.5) { c = vec3f(read(&toneLut, c.r).x, read(&toneLut, c.g).x, read(&toneLut, c.b).x); }
    let own = vec3f(read(&toneLut, c.r).y, read(&toneLut, c.g).z, read(&toneLut, c.b).w);
    c = select(c, own, grade.toneOn.yzw > vec3f(0.5));
  }
  if (grade.switches.z > 0.5) { c = applyHueCurves(saturate(c)); }
  return saturate(c);
}

fn applyHueCurves(c: vec3f) -> vec3f {
  let hsl = rgbToHsl(c);
  let atHue = read(&sideLut, hsl.x);
  var saturation = hsl.y;
  if (grade.sideOn.x > 0.5) { saturation *= 2.0 * atHue.x; }
  if (grade.sideOn.w > 0.5) { saturation *= 2.0 * read(&sideLut, hsl.z).w; }
  if (grade.sideMore.x > 0.5) { saturation *= 2.0 * read(&satLut, hsl.y).x; }
  let hue = select(hsl.x, fract(hsl.x + atHue.y - 0.5), grade.sideOn.y > 0.5);
  let lightness = select(hsl.z, saturate(hsl.z + (atHue.z - 0.5) * 0.5), grade.sideOn.z > 0.5);
  return hslToRgb(vec3f(hue, saturate(saturation), lightness));
}

fn correctSecondary(c: vec3f) -> vec3f {
  let hsl = rgbToHsl(c);
  let soft = grade.hslLimits.y;
  let away = abs(hsl.x - grade.hslKey.x);
  let inHue = 1.0 - saturate((min(away, 1.0 - away) - grade.hslKey.y / 2.0) / soft);
  let inSaturation = saturate((hsl.y - grade.hslKey.z) / soft);
  let inLuma = min(saturate((hsl.z - grade.hslKey.w) / soft), saturate((grade.hslLimits.x - hsl.z) / soft));
  let inside = inHue * inSaturation * inLuma;
  switch i32(round(grade.hslLimits.z)) {
    case 1: { return hsl.z + (c - hsl.z) * inside; }
    case 2: { return c * inside; }
    case 3: { return vec3f(inside); }
    default: {}
  }
  let fix = grade.hslFix;
  let shifted = hslToRgb(vec3f(fract(hsl.x + fix.w), saturate(hsl.y * fix.z), hsl.z));
  let warmed = shifted * vec3f(1.0 + 0.25 * fix.x, 1.0 - 0.2 * fix.y, 1.0 - 0.25 * fix.x);
  return saturate(toward(c, warmed, inside));
}

// Four tables at once, each between the two entries around x.
fn read(tables: ptr<uniform, array<vec4f, 256>>, x: f32) -> vec4f {
  let p = saturate(x) * 255.0;
  let i = min(u32(p), 254u);
  return mix(tables[i], tables[i + 1], p - f32(i));
}

fn luma(c: vec3f) -> f32 { return dot(c, vec3f(0.2126, 0.7152, 0.0722)); }

fn toward(a: vec3f, b: vec3f, amount: f32) -> vec3f { return a + (b - a) * amount; }

fn cubed(x: f32) -> f32 { return x * x * x; }

fn smooth3(c: vec3f) -> vec3f { return c * c * (3.0 - 2.0 * c); }

fn curved(color: vec3f, strength: f32) -> vec3f {
  let c = saturate(color);
  return c + (smooth3(c) - c) * strength;
}

fn toLinear(c: vec3f) -> vec3f {
  return select(pow((c + 0.055) / 1.055, vec3f(2.4)), c / 12.92, c <= vec3f(0.04045));
}

fn toSrgb(c: vec3f) -> vec3f {
  return select(1.055 * pow(c, vec3f(1.0 / 2.4)) - 0.055, c * 12.92, c <= vec3f(0.0031308));
}

fn rgbToHsl(c: vec3f) -> vec3f {
  let high = max(c.r, max(c.g, c.b));
  let low = min(c.r, min(c.g, c.b));
  let l = (high + low) / 2.0;
  let range = high - low;
  if (range < 0.0000001) { return vec3f(0.0, 0.0, l); }
  let s = range / select(high + low, 2.0 - high - low, l > 0.5);
  if (high == c.r) { return vec3f(((c.g - c.b) / range + select(0.0, 6.0, c.g < c.b)) / 6.0, s, l); }
  if (high == c.g) { return vec3f(((c.b - c.r) / range + 2.0) / 6.0, s, l); }
  return vec3f(((c.r - c.g) / range + 4.0) / 6.0, s, l);
}

fn hslToRgb(hsl: vec3f) -> vec3f {
  let l = hsl.z;
  if (hsl.y <= 0.0) { return vec3f(l); }
  let high = select(l + hsl.y - l * hsl.y, l * (1.0 + hsl.y), l < 0.5);
  let low = 2.0 * l - high;
  let x = fract(hsl.x + vec3f(1.0 / 3.0, 0.0, -1.0 / 3.0));
  // Up a sixth of a turn, on top for a third, down a sixth, and on the ground.
  return low + (high - low) * saturate(min(6.0 * x, 4.0 - 6.0 * x));
}
`
