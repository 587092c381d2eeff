;; Works on the planes of a decoded frame. After a change run `node scripts/assemble.mjs`, which writes
;; `decoded-pixels-pass.ts` anew.
(module
  (import "" "memory" (memory 1))

  ;; Makes opaque pixels, eight at a time: two rows of a whole picture, which have their colours in common, or one row that
  ;; is half as wide. $above and $below are rows of brightness; the pixels go to $to and $next. Factors are such that a rounded product of
  ;; 16 bits gives a colour in 64ths. The last step reads and writes up to seven pixels too many.
  (func (export "rows") (param $above i32) (param $below i32) (param $blue i32) (param $red i32)
    (param $to i32) (param $next i32) (param $width i32) (param $isHalf i32) (param $black i32) (param $gain i32)
    (param $redGain i32) (param $greenByRed i32) (param $greenByBlue i32) (param $blueGain i32)
    (local $end i32) (local $u v128) (local $v v128) (local $r v128) (local $g v128) (local $b v128)
    (local.set $end (i32.add (local.get $to) (i32.shl (local.get $width) (i32.const 2))))
    (loop $steps
      ;; A colour becomes the upper byte of 16 bits; there is no 16th byte, so the lower one is 0.
      (if (local.get $isHalf)
        (then
          (local.set $u
            (i8x16.swizzle
              (v128.load64_zero (local.get $blue))
              (v128.const i8x16 16 0 16 1 16 2 16 3 16 4 16 5 16 6 16 7)))
          (local.set $v
            (i8x16.swizzle
              (v128.load64_zero (local.get $red))
              (v128.const i8x16 16 0 16 1 16 2 16 3 16 4 16 5 16 6 16 7)))
          (local.set $blue (i32.add (local.get $blue) (i32.const 8)))
          (local.set $red (i32.add (local.get $red) (i32.const 8))))
        (else
          ;; Each stands for two pixels of the row.
          (local.set $u
            (i8x16.swizzle
              (v128.load32_zero (local.get $blue))
              (v128.const i8x16 16 0 16 0 16 1 16 1 16 2 16 2 16 3 16 3)))
          (local.set $v
            (i8x16.swizzle
              (v128.load32_zero (local.get $red))
              (v128.const i8x16 16 0 16 0 16 1 16 1 16 2 16 2 16 3 16 3)))
          (local.set $blue (i32.add (local.get $blue) (i32.const 4)))
          (local.set $red (i32.add (local.get $red) (i32.const 4)))))
      ;; Colours count from 128.
      (local.set $u (v128.xor (local.get $u) (v128.const i8x16 0 128 0 128 0 128 0 128 0 128 0 128 0 128 0 128)))
      (local.set $v (v128.xor (local.get $v) (v128.const i8x16 0 128 0 128 0 128 0 128 0 128 0 128 0 128 0 128)))
      (local.set $r (i16x8.q15mulr_sat_s (local.get $v) (i16x8.splat (local.get $redGain))))
      (local.set $g
        (i16x8.add
          (i16x8.q15mulr_sat_s (local.get $v) (i16x8.splat (local.get $greenByRed)))
          (i16x8.q15mulr_sat_s (local.get $u) (i16x8.splat (local.get $greenByBlue)))))
      (local.set $b (i16x8.q15mulr_sat_s (local.get $u) (i16x8.splat (local.get $blueGain))))
      (if (local.get $isHalf)
        (then
          ;; The sum of four, in the same units as one times 128.
          (call $write
            (local.get $to)
            (i16x8.shl
              (i16x8.sub
                (i16x8.add
                  (i16x8.extadd_pairwise_i8x16_u (v128.load (local.get $above)))
                  (i16x8.extadd_pairwise_i8x16_u (v128.load (local.get $below))))
                (i16x8.splat (i32.shl (local.get $black) (i32.const 2))))
              (i32.const 5))
            (i16x8.splat (local.get $gain)) (local.get $r) (local.get $g) (local.get $b))
          (local.set $above (i32.add (local.get $above) (i32.const 16)))
          (local.set $below (i32.add (local.get $below) (i32.const 16))))
        (else
          (call $write
            (local.get $to)
            (i16x8.shl
              (i16x8.sub (v128.load8x8_u (local.get $above)) (i16x8.splat (local.get $black)))
              (i32.const 7))
            (i16x8.splat (local.get $gain)) (local.get $r) (local.get $g) (local.get $b))
          (call $write
            (local.get $next)
            (i16x8.shl
              (i16x8.sub (v128.load8x8_u (local.get $below)) (i16x8.splat (local.get $black)))
              (i32.const 7))
            (i16x8.splat (local.get $gain)) (local.get $r) (local.get $g) (local.get $b))
          (local.set $above (i32.add (local.get $above) (i32.const 8)))
          (local.set $below (i32.add (local.get $below) (i32.const 8)))
          (local.set $next (i32.add (local.get $next) (i32.const 32)))))
      (local.set $to (i32.add (local.get $to) (i32.const 32)))
      (br_if $steps (i32.lt_u (local.get $to) (local.get $end)))))

  ;; Eight pixels of that brightness, each with what its colours add to it.
  (func $write (param $to i32) (param $light v128) (param $gain v128) (param $r v128) (param $g v128) (param $b v128)
    ;; Half a value rounds.
    (local.set $light
      (i16x8.add_sat_s
        (i16x8.q15mulr_sat_s (local.get $light) (local.get $gain))
        (v128.const i16x8 32 32 32 32 32 32 32 32)))
    ;; Red and blue, then green and opacity, each held to a byte.
    (local.set $r
      (i8x16.narrow_i16x8_u
        (i16x8.shr_s (i16x8.add_sat_s (local.get $light) (local.get $r)) (i32.const 6))
        (i16x8.shr_s (i16x8.add_sat_s (local.get $light) (local.get $b)) (i32.const 6))))
    (local.set $g
      (i8x16.narrow_i16x8_u
        (i16x8.shr_s (i16x8.sub_sat_s (local.get $light) (local.get $g)) (i32.const 6))
        (v128.const i16x8 255 255 255 255 255 255 255 255)))
    ;; In two steps that the processor has instructions for: pairs of bytes, then pairs of those.
    (local.set $b
      (i8x16.shuffle 8 24 9 25 10 26 11 27 12 28 13 29 14 30 15 31 (local.get $r) (local.get $g)))
    (local.set $r
      (i8x16.shuffle 0 16 1 17 2 18 3 19 4 20 5 21 6 22 7 23 (local.get $r) (local.get $g)))
    (v128.store (local.get $to)
      (i8x16.shuffle 0 1 16 17 2 3 18 19 4 5 20 21 6 7 22 23 (local.get $r) (local.get $b)))
    (v128.store offset=16 (local.get $to)
      (i8x16.shuffle 8 9 24 25 10 11 26 27 12 13 28 29 14 15 30 31 (local.get $r) (local.get $b))))

  ;; Makes of a frame, where it lies, what an encoder would get of its picture once it was drawn. Where $isSame, its colours
  ;; are the encoder's already: then only those change that no pixel can have, and all others would come back as they were.
  ;; $light is the first of the planes, which are at least sixteen wide, and in whole steps of eight.
  (func (export "redraw") (param $light i32) (param $width i32) (param $height i32) (param $isSame i32) (param $black i32)
    (param $gain i32) (param $redGain i32) (param $greenByRed i32) (param $greenByBlue i32) (param $blueGain i32)
    (local $blue i32) (local $red i32) (local $end i32) (local $x i32) (local $at i32) (local $to i32)
    (local $blacks v128) (local $gains v128) (local $redGains v128) (local $greensByRed v128) (local $greensByBlue v128)
    (local $blueGains v128) (local $u v128) (local $v v128) (local $r v128) (local $g v128) (local $b v128)
    (local $above v128) (local $below v128) (local $low v128) (local $high v128)
    (local.set $blacks (i16x8.splat (local.get $black)))
    (local.set $gains (i16x8.splat (local.get $gain)))
    (local.set $redGains (i16x8.splat (local.get $redGain)))
    (local.set $greensByRed (i16x8.splat (local.get $greenByRed)))
    (local.set $greensByBlue (i16x8.splat (local.get $greenByBlue)))
    (local.set $blueGains (i16x8.splat (local.get $blueGain)))
    (local.set $end (i32.add (local.get $light) (i32.mul (local.get $width) (local.get $height))))
    (local.set $blue (local.get $end))
    (local.set $red
      (i32.add (local.get $blue) (i32.shr_u (i32.mul (local.get $width) (local.get $height)) (i32.const 2))))
    (loop $rows
      (local.set $x (i32.const 0))
      (loop $steps
        ;; A last step that is too long begins earlier, and leaves its first half as it is.
        (local.set $at
          (select
            (local.get $x)
            (i32.sub (local.get $width) (i32.const 16))
            (i32.le_u (i32.add (local.get $x) (i32.const 16)) (local.get $width))))
        (local.set $to (i32.shr_u (local.get $at) (i32.const 1)))
        (local.set $u (call $centred (i32.add (local.get $blue) (local.get $to))))
        (local.set $v (call $centred (i32.add (local.get $red) (local.get $to))))
        (local.set $r (i16x8.q15mulr_sat_s (local.get $v) (local.get $redGains)))
        (local.set $g
          (i16x8.neg
            (i16x8.add
              (i16x8.q15mulr_sat_s (local.get $v) (local.get $greensByRed))
              (i16x8.q15mulr_sat_s (local.get $u) (local.get $greensByBlue)))))
        (local.set $b (i16x8.q15mulr_sat_s (local.get $u) (local.get $blueGains)))
        (local.set $above (v128.load (i32.add (local.get $light) (local.get $at))))
        (local.set $below (v128.load (i32.add (i32.add (local.get $light) (local.get $width)) (local.get $at))))
        ;; Whether all pixels can have their colours show the darkest and the brightest of each four.
        (local.set $low (i8x16.min_u (local.get $above) (local.get $below)))
        (local.set $high (i8x16.max_u (local.get $above) (local.get $below)))
        (local.set $low
          (call $bright
            (i16x8.min_s (i16x8.shr_u (local.get $low) (i32.const 8)) (v128.and (local.get $low) (v128.const i16x8 255 255 255 255 255 255 255 255)))
            (local.get $blacks) (local.get $gains)))
        (local.set $high
          (call $bright
            (i16x8.max_s (i16x8.shr_u (local.get $high) (i32.const 8)) (v128.and (local.get $high) (v128.const i16x8 255 255 255 255 255 255 255 255)))
            (local.get $blacks) (local.get $gains)))
        (if
          (i32.or
            (i32.eqz (local.get $isSame))
            (i16x8.bitmask
              (v128.or
                (i16x8.add
                  (local.get $low)
                  (i16x8.min_s (i16x8.min_s (local.get $r) (local.get $g)) (local.get $b)))
                (i16x8.sub
                  (i16x8.sub (v128.const i16x8 16383 16383 16383 16383 16383 16383 16383 16383) (local.get $high))
                  (i16x8.max_s (i16x8.max_s (local.get $r) (local.get $g)) (local.get $b))))))
          (then
            (if (i32.eq (local.get $at) (local.get $x))
              (then
                (call $eight
                  (i32.add (local.get $light) (local.get $at)) (local.get $width)
                  (i32.add (local.get $blue) (local.get $to)) (i32.add (local.get $red) (local.get $to))
                  (call $bright (i16x8.extend_low_i8x16_u (local.get $above)) (local.get $blacks) (local.get $gains))
                  (call $bright (i16x8.extend_low_i8x16_u (local.get $below)) (local.get $blacks) (local.get $gains))
                  (i8x16.shuffle 0 1 0 1 2 3 2 3 4 5 4 5 6 7 6 7 (local.get $r) (local.get $r))
                  (i8x16.shuffle 0 1 0 1 2 3 2 3 4 5 4 5 6 7 6 7 (local.get $g) (local.get $g))
                  (i8x16.shuffle 0 1 0 1 2 3 2 3 4 5 4 5 6 7 6 7 (local.get $b) (local.get $b)))))
            (call $eight
              (i32.add (i32.add (local.get $light) (local.get $at)) (i32.const 8)) (local.get $width)
              (i32.add (i32.add (local.get $blue) (local.get $to)) (i32.const 4))
              (i32.add (i32.add (local.get $red) (local.get $to)) (i32.const 4))
              (call $bright (i16x8.extend_high_i8x16_u (local.get $above)) (local.get $blacks) (local.get $gains))
              (call $bright (i16x8.extend_high_i8x16_u (local.get $below)) (local.get $blacks) (local.get $gains))
              (i8x16.shuffle 8 9 8 9 10 11 10 11 12 13 12 13 14 15 14 15 (local.get $r) (local.get $r))
              (i8x16.shuffle 8 9 8 9 10 11 10 11 12 13 12 13 14 15 14 15 (local.get $g) (local.get $g))
              (i8x16.shuffle 8 9 8 9 10 11 10 11 12 13 12 13 14 15 14 15 (local.get $b) (local.get $b)))))
        (local.set $x (i32.add (local.get $x) (i32.const 16)))
        (br_if $steps (i32.lt_u (local.get $x) (local.get $width))))
      (local.set $light (i32.add (local.get $light) (i32.shl (local.get $width) (i32.const 1))))
      (local.set $blue (i32.add (local.get $blue) (i32.shr_u (local.get $width) (i32.const 1))))
      (local.set $red (i32.add (local.get $red) (i32.shr_u (local.get $width) (i32.const 1))))
      (br_if $rows (i32.lt_u (local.get $light) (local.get $end)))))

  ;; Eight colours of a plane, counted from 128 and in the upper bytes.
  (func $centred (param $at i32) (result v128)
    (i16x8.shl
      (i16x8.sub (v128.load8x8_u (local.get $at)) (v128.const i16x8 128 128 128 128 128 128 128 128))
      (i32.const 8)))

  ;; Brightness in 64ths, and half a value, which rounds.
  (func $bright (param $values v128) (param $black v128) (param $gain v128) (result v128)
    (i16x8.add_sat_s
      (i16x8.q15mulr_sat_s (i16x8.shl (i16x8.sub (local.get $values) (local.get $black)) (i32.const 7)) (local.get $gain))
      (v128.const i16x8 32 32 32 32 32 32 32 32)))

  ;; Writes eight pixels of both rows, given their brightness and what their colours add to it, as `planar.wat` would.
  (func $eight (param $light i32) (param $width i32) (param $blue i32) (param $red i32) (param $above v128)
    (param $below v128) (param $r v128) (param $g v128) (param $b v128)
    (local $r2 v128) (local $g2 v128) (local $b2 v128)
    (local.set $r2 (call $held (i16x8.add_sat_s (local.get $below) (local.get $r))))
    (local.set $g2 (call $held (i16x8.add_sat_s (local.get $below) (local.get $g))))
    (local.set $b2 (call $held (i16x8.add_sat_s (local.get $below) (local.get $b))))
    (local.set $r (call $held (i16x8.add_sat_s (local.get $above) (local.get $r))))
    (local.set $g (call $held (i16x8.add_sat_s (local.get $above) (local.get $g))))
    (local.set $b (call $held (i16x8.add_sat_s (local.get $above) (local.get $b))))
    (local.set $above
      (i8x16.narrow_i16x8_u
        (call $light (local.get $r) (local.get $g) (local.get $b))
        (call $light (local.get $r2) (local.get $g2) (local.get $b2))))
    (v128.store64_lane 0 (local.get $light) (local.get $above))
    (v128.store64_lane 1 (i32.add (local.get $light) (local.get $width)) (local.get $above))
    (local.set $r (i16x8.add (local.get $r) (local.get $r2)))
    (local.set $g (i16x8.add (local.get $g) (local.get $g2)))
    (local.set $b (i16x8.add (local.get $b) (local.get $b2)))
    (local.set $below
      (i16x8.narrow_i32x4_s
        (call $colour
          (i32x4.dot_i16x8_s (local.get $r) (v128.const i16x8 -3298 -3298 -3298 -3298 -3298 -3298 -3298 -3298))
          (i32x4.dot_i16x8_s (local.get $g) (v128.const i16x8 -11094 -11094 -11094 -11094 -11094 -11094 -11094 -11094))
          (i32x4.dot_i16x8_s (local.get $b) (v128.const i16x8 14392 14392 14392 14392 14392 14392 14392 14392)))
        (call $colour
          (i32x4.dot_i16x8_s (local.get $r) (v128.const i16x8 14392 14392 14392 14392 14392 14392 14392 14392))
          (i32x4.dot_i16x8_s (local.get $g) (v128.const i16x8 -13073 -13073 -13073 -13073 -13073 -13073 -13073 -13073))
          (i32x4.dot_i16x8_s (local.get $b) (v128.const i16x8 -1319 -1319 -1319 -1319 -1319 -1319 -1319 -1319)))))
    (local.set $below (i8x16.narrow_i16x8_u (local.get $below) (local.get $below)))
    (v128.store32_lane 0 (local.get $blue) (local.get $below))
    (v128.store32_lane 1 (local.get $red) (local.get $below)))

  ;; 64ths, held to what a byte holds.
  (func $held (param $colours v128) (result v128)
    (i16x8.shr_u (i16x8.min_s (i16x8.max_s (local.get $colours) (v128.const i16x8 0 0 0 0 0 0 0 0)) (v128.const i16x8 16383 16383 16383 16383 16383 16383 16383 16383)) (i32.const 6)))

  (func $light (param $r v128) (param $g v128) (param $b v128) (result v128)
    (i16x8.narrow_i32x4_s
      (call $fourLights
        (i8x16.shuffle 0 1 16 17 2 3 18 19 4 5 20 21 6 7 22 23 (local.get $g) (local.get $b))
        (i8x16.shuffle 0 1 16 17 2 3 18 19 4 5 20 21 6 7 22 23 (local.get $r) (v128.const i16x8 33 33 33 33 33 33 33 33)))
      (call $fourLights
        (i8x16.shuffle 8 9 24 25 10 11 26 27 12 13 28 29 14 15 30 31 (local.get $g) (local.get $b))
        (i8x16.shuffle 8 9 24 25 10 11 26 27 12 13 28 29 14 15 30 31 (local.get $r) (v128.const i16x8 33 33 33 33 33 33 33 33)))))

  ;; Beside red stands what black is, and half a step, which rounds.
  (func $fourLights (param $greenAndBlue v128) (param $redAndBlack v128) (result v128)
    (i32x4.shr_s
      (i32x4.add
        (i32x4.dot_i16x8_s (local.get $greenAndBlue) (v128.const i16x8 20127 2032 20127 2032 20127 2032 20127 2032))
        (i32x4.dot_i16x8_s (local.get $redAndBlack) (v128.const i16x8 5983 16384 5983 16384 5983 16384 5983 16384)))
      (i32.const 15)))

  (func $colour (param $byRed v128) (param $byGreen v128) (param $byBlue v128) (result v128)
    (i32x4.shr_s
      (i32x4.add
        (i32x4.add (local.get $byRed) (local.get $byGreen))
        (i32x4.add (local.get $byBlue) (v128.const i32x4 16842752 16842752 16842752 16842752)))
      (i32.const 17))))
