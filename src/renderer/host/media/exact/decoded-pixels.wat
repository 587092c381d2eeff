;; Turns the planes of a decoded frame into opaque pixels, whole or half as wide and high, eight at a time. After a change
;; run `node scripts/assemble.mjs`, which writes `decoded-pixels-pass.ts` anew.
(module
  (import "" "memory" (memory 1))

  ;; One row. $above and $below are its rows of brightness: the same one for a whole picture, two for a half one. Factors
  ;; are such that a rounded product of 16 bits gives a colour in 64ths. What the last step writes too much, the next row
  ;; writes over.
  (func (export "row") (param $above i32) (param $below i32) (param $blue i32) (param $red i32) (param $to i32)
    (param $width i32) (param $isHalf i32) (param $black i32) (param $gain i32)
    (param $redGain i32) (param $greenByRed i32) (param $greenByBlue i32) (param $blueGain i32)
    (local $end i32) (local $light v128) (local $u v128) (local $v v128)
    (local $r v128) (local $g v128) (local $b v128)
    (local.set $end (i32.add (local.get $to) (i32.shl (local.get $width) (i32.const 2))))
    (loop $steps
      (if (local.get $isHalf)
        (then
          ;; The sum of four, in the same units as one times 128.
          (local.set $light
            (i16x8.shl
              (i16x8.sub
                (i16x8.add
                  (i16x8.extadd_pairwise_i8x16_u (v128.load (local.get $above)))
                  (i16x8.extadd_pairwise_i8x16_u (v128.load (local.get $below))))
                (i16x8.splat (i32.shl (local.get $black) (i32.const 2))))
              (i32.const 5)))
          (local.set $u (v128.load64_zero (local.get $blue)))
          (local.set $v (v128.load64_zero (local.get $red)))
          (local.set $above (i32.add (local.get $above) (i32.const 16)))
          (local.set $below (i32.add (local.get $below) (i32.const 16)))
          (local.set $blue (i32.add (local.get $blue) (i32.const 8)))
          (local.set $red (i32.add (local.get $red) (i32.const 8))))
        (else
          (local.set $light
            (i16x8.shl
              (i16x8.sub (v128.load8x8_u (local.get $above)) (i16x8.splat (local.get $black)))
              (i32.const 7)))
          ;; Each colour stands for two pixels of the row.
          (local.set $u (v128.load32_zero (local.get $blue)))
          (local.set $u (i8x16.shuffle 0 0 1 1 2 2 3 3 0 0 0 0 0 0 0 0 (local.get $u) (local.get $u)))
          (local.set $v (v128.load32_zero (local.get $red)))
          (local.set $v (i8x16.shuffle 0 0 1 1 2 2 3 3 0 0 0 0 0 0 0 0 (local.get $v) (local.get $v)))
          (local.set $above (i32.add (local.get $above) (i32.const 8)))
          (local.set $blue (i32.add (local.get $blue) (i32.const 4)))
          (local.set $red (i32.add (local.get $red) (i32.const 4)))))
      ;; Half a value rounds.
      (local.set $light
        (i16x8.add_sat_s
          (i16x8.q15mulr_sat_s (local.get $light) (i16x8.splat (local.get $gain)))
          (v128.const i16x8 32 32 32 32 32 32 32 32)))
      ;; Colours count from 128.
      (local.set $u
        (i16x8.shl
          (i16x8.sub (i16x8.extend_low_i8x16_u (local.get $u)) (v128.const i16x8 128 128 128 128 128 128 128 128))
          (i32.const 8)))
      (local.set $v
        (i16x8.shl
          (i16x8.sub (i16x8.extend_low_i8x16_u (local.get $v)) (v128.const i16x8 128 128 128 128 128 128 128 128))
          (i32.const 8)))
      (local.set $r
        (i16x8.add_sat_s (local.get $light) (i16x8.q15mulr_sat_s (local.get $v) (i16x8.splat (local.get $redGain)))))
      (local.set $g
        (i16x8.sub_sat_s
          (i16x8.sub_sat_s
            (local.get $light)
            (i16x8.q15mulr_sat_s (local.get $v) (i16x8.splat (local.get $greenByRed))))
          (i16x8.q15mulr_sat_s (local.get $u) (i16x8.splat (local.get $greenByBlue)))))
      (local.set $b
        (i16x8.add_sat_s (local.get $light) (i16x8.q15mulr_sat_s (local.get $u) (i16x8.splat (local.get $blueGain)))))
      ;; Red and blue, then green and opacity, each held to a byte.
      (local.set $r
        (i8x16.narrow_i16x8_u
          (i16x8.shr_s (local.get $r) (i32.const 6))
          (i16x8.shr_s (local.get $b) (i32.const 6))))
      (local.set $g
        (i8x16.narrow_i16x8_u
          (i16x8.shr_s (local.get $g) (i32.const 6))
          (v128.const i16x8 255 255 255 255 255 255 255 255)))
      (v128.store (local.get $to)
        (i8x16.shuffle 0 16 8 24 1 17 9 25 2 18 10 26 3 19 11 27 (local.get $r) (local.get $g)))
      (v128.store offset=16 (local.get $to)
        (i8x16.shuffle 4 20 12 28 5 21 13 29 6 22 14 30 7 23 15 31 (local.get $r) (local.get $g)))
      (local.set $to (i32.add (local.get $to) (i32.const 32)))
      (br_if $steps (i32.lt_u (local.get $to) (local.get $end))))))
