;; Turns the planes of a decoded frame into opaque pixels, eight at a time: two rows of a whole picture, which have their
;; colours in common, or one row that is half as wide. After a change run `node scripts/assemble.mjs`, which writes
;; `decoded-pixels-pass.ts` anew.
(module
  (import "" "memory" (memory 1))

  ;; $above and $below are rows of brightness; the pixels go to $to and $next. Factors are such that a rounded product of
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
      (i8x16.shuffle 8 9 24 25 10 11 26 27 12 13 28 29 14 15 30 31 (local.get $r) (local.get $b)))))
