// Small Lottie files of two seconds, 100 by 50.

const still = (k: unknown) => ({ a: 0, k })
/**
 * Straight easing over the file's 60 frames: from x 0 to 100, frame 15 (0.5 s) gives 25.
 */
const moving = (from: unknown, to: unknown) => ({
  a: 1,
  k: [
    { t: 0, s: from, i: { x: [1], y: [1] }, o: { x: [0], y: [0] } },
    { t: 60, s: to },
  ],
})

/**
 * Opacity and scale are percentages, so 100 changes nothing; the layer's own origin lands on x, y.
 */
const place = (x = 0, y = 0) => ({
  o: still(100),
  r: still(0),
  p: still([x, y]),
  a: still([0, 0]),
  s: still([100, 100]),
})

/**
 * `more` comes last, so a layer can replace the default place in the middle of the picture.
 */
const layer = (ty: number, more: object) => ({ ty, ind: 1, ip: 0, op: 60, st: 0, sr: 1, ks: place(50, 25), ...more })

/**
 * The rectangle is centred on the layer's origin: 100 by 50 placed at 50, 25 fills the picture
 * exactly.
 */
function box(width: number, height: number, more: object = {}) {
  const it = [
    { ty: "rc", s: still([width, height]), p: still([0, 0]), r: still(0) },
    { ty: "fl", c: still([1, 0, 0, 1]), o: still(100) },
    { ty: "tr", ...place() },
  ]
  return layer(4, { shapes: [{ ty: "gr", it }], ...more })
}

/**
 * `more` can replace any field, as endless.json does with `op`.
 */
const file = (layers: object[], more: object = {}) =>
  JSON.stringify({ v: "5.7.0", fr: 30, ip: 0, op: 60, w: 100, h: 50, assets: [], layers, ...more })

const text = layer(5, {
  ks: place(50, 35),
  t: {
    d: { k: [{ t: 0, s: { f: "Title", s: 30, t: "Hé", j: 2, lh: 30, fc: [0, 0, 1] } }] },
    p: {},
    m: { g: 1, a: still([0, 0]) },
    a: [],
  },
})

/**
 * The text finds its font by `fName`, so that stays "Title" while the family decides whether a
 * font is found.
 */
const titled = (font: object) => file([text], { fonts: { list: [{ fName: "Title", fStyle: "Bold", ...font }] } })

/**
 * The tangents are zero, so the edges are straight and the mask keeps half the picture, 2500 of
 * 5000 pixels.
 */
const triangle = { c: true, v: [[-50, -25], [50, -25], [-50, 25]], i: [[0, 0], [0, 0], [0, 0]], o: [[0, 0], [0, 0], [0, 0]] } // biome-ignore format: a path

export const FILES: Record<string, string> = {
  "full.json": file([box(100, 50)]),
  "sliding.json": file([box(20, 50, { ks: { ...place(), p: moving([0, 25], [100, 25]) } })]),
  "masked.json": file([
    box(100, 50, { hasMask: true, masksProperties: [{ mode: "a", inv: false, pt: still(triangle), o: still(100) }] }),
  ]),
  "pictured.json": file([layer(2, { refId: "picture", ks: place() })], {
    assets: [{ id: "picture", w: 100, h: 50, u: "images/", p: "green.png", e: 0 }],
  }),
  "titled.json": titled({ fFamily: "Inter" }),
  "titled-strangely.json": titled({ fFamily: "No Such Font" }),
  "broken.json": "{",
  "endless.json": file([], { op: 1e300 }),
}
