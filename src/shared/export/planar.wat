;; Turns opaque pixels, each blue, green, red and opacity, into the planes of video: high-definition colours in the range
;; of television. It works on eight pixels of two rows at once. After a change run `node scripts/assemble.mjs`, which
;; writes `planar-pass.ts` anew.
(module
  (import "" "memory" (memory 1))

  ;; Brightness of eight pixels, given as pairs of two bytes a channel. Factors are in 32,768ths.
  (func $bright (param $a v128) (param $b v128) (param $c v128) (param $d v128) (result v128)
    (i16x8.narrow_i32x4_s
      (i32x4.shr_s
        (i32x4.add
          (call $sums
            (i32x4.dot_i16x8_s (local.get $a) (v128.const i16x8 2032 20127 5983 0 2032 20127 5983 0))
            (i32x4.dot_i16x8_s (local.get $b) (v128.const i16x8 2032 20127 5983 0 2032 20127 5983 0)))
          ;; Black is 16, and half a step rounds.
          (v128.const i32x4 540672 540672 540672 540672))
        (i32.const 15))
      (i32x4.shr_s
        (i32x4.add
          (call $sums
            (i32x4.dot_i16x8_s (local.get $c) (v128.const i16x8 2032 20127 5983 0 2032 20127 5983 0))
            (i32x4.dot_i16x8_s (local.get $d) (v128.const i16x8 2032 20127 5983 0 2032 20127 5983 0)))
          (v128.const i32x4 540672 540672 540672 540672))
        (i32.const 15))))

  ;; Adds up neighbours: the two halves that the product of a pixel comes in.
  (func $sums (param $a v128) (param $b v128) (result v128)
    (i32x4.add
      (i8x16.shuffle 0 1 2 3 8 9 10 11 16 17 18 19 24 25 26 27 (local.get $a) (local.get $b))
      (i8x16.shuffle 4 5 6 7 12 13 14 15 20 21 22 23 28 29 30 31 (local.get $a) (local.get $b))))

  ;; Adds up neighbouring pixels.
  (func $pairs (param $a v128) (param $b v128) (result v128)
    (i16x8.add
      (i8x16.shuffle 0 1 2 3 4 5 6 7 16 17 18 19 20 21 22 23 (local.get $a) (local.get $b))
      (i8x16.shuffle 8 9 10 11 12 13 14 15 24 25 26 27 28 29 30 31 (local.get $a) (local.get $b))))

  ;; What a row's last step writes too much, the next row writes over; behind each plane there has to be room for it.
  (func (export "planes") (param $above i32) (param $width i32) (param $height i32)
    (param $light i32) (param $blue i32) (param $red i32)
    (local $below i32) (local $end i32) (local $row i32) (local $x i32) (local $colours v128)
    (local $a v128) (local $b v128) (local $c v128) (local $d v128)
    (local $e v128) (local $f v128) (local $g v128) (local $h v128)
    (local.set $row (i32.shl (local.get $width) (i32.const 2)))
    (local.set $end (i32.add (local.get $above) (i32.mul (local.get $row) (local.get $height))))
    (loop $rows
      (local.set $below (i32.add (local.get $above) (local.get $row)))
      (local.set $x (i32.const 0))
      (loop $steps
        (local.set $a (i16x8.extend_low_i8x16_u (v128.load (local.get $above))))
        (local.set $b (i16x8.extend_high_i8x16_u (v128.load (local.get $above))))
        (local.set $c (i16x8.extend_low_i8x16_u (v128.load offset=16 (local.get $above))))
        (local.set $d (i16x8.extend_high_i8x16_u (v128.load offset=16 (local.get $above))))
        (local.set $e (i16x8.extend_low_i8x16_u (v128.load (local.get $below))))
        (local.set $f (i16x8.extend_high_i8x16_u (v128.load (local.get $below))))
        (local.set $g (i16x8.extend_low_i8x16_u (v128.load offset=16 (local.get $below))))
        (local.set $h (i16x8.extend_high_i8x16_u (v128.load offset=16 (local.get $below))))
        (local.set $colours
          (i8x16.narrow_i16x8_u
            (call $bright (local.get $a) (local.get $b) (local.get $c) (local.get $d))
            (call $bright (local.get $e) (local.get $f) (local.get $g) (local.get $h))))
        (v128.store64_lane 0 (i32.add (local.get $light) (local.get $x)) (local.get $colours))
        (v128.store64_lane 1 (i32.add (i32.add (local.get $light) (local.get $width)) (local.get $x)) (local.get $colours))
        ;; Each blue and red is that of four pixels.
        (local.set $a
          (call $pairs (i16x8.add (local.get $a) (local.get $e)) (i16x8.add (local.get $b) (local.get $f))))
        (local.set $c
          (call $pairs (i16x8.add (local.get $c) (local.get $g)) (i16x8.add (local.get $d) (local.get $h))))
        (local.set $colours
          (i16x8.narrow_i32x4_s
            (i32x4.shr_s
              (i32x4.add
                (call $sums
                  (i32x4.dot_i16x8_s (local.get $a) (v128.const i16x8 14392 -11094 -3298 0 14392 -11094 -3298 0))
                  (i32x4.dot_i16x8_s (local.get $c) (v128.const i16x8 14392 -11094 -3298 0 14392 -11094 -3298 0)))
                (v128.const i32x4 16842752 16842752 16842752 16842752))
              (i32.const 17))
            (i32x4.shr_s
              (i32x4.add
                (call $sums
                  (i32x4.dot_i16x8_s (local.get $a) (v128.const i16x8 -1319 -13073 14392 0 -1319 -13073 14392 0))
                  (i32x4.dot_i16x8_s (local.get $c) (v128.const i16x8 -1319 -13073 14392 0 -1319 -13073 14392 0)))
                (v128.const i32x4 16842752 16842752 16842752 16842752))
              (i32.const 17))))
        (local.set $colours (i8x16.narrow_i16x8_u (local.get $colours) (local.get $colours)))
        (v128.store32_lane 0 (i32.add (local.get $blue) (i32.shr_u (local.get $x) (i32.const 1))) (local.get $colours))
        (v128.store32_lane 1 (i32.add (local.get $red) (i32.shr_u (local.get $x) (i32.const 1))) (local.get $colours))
        (local.set $above (i32.add (local.get $above) (i32.const 32)))
        (local.set $below (i32.add (local.get $below) (i32.const 32)))
        (local.set $x (i32.add (local.get $x) (i32.const 8)))
        (br_if $steps (i32.lt_u (local.get $x) (local.get $width))))
      ;; Back from behind the row to the row after the next.
      (local.set $above
        (i32.add
          (i32.sub (local.get $above) (i32.shl (local.get $x) (i32.const 2)))
          (i32.shl (local.get $row) (i32.const 1))))
      (local.set $light (i32.add (local.get $light) (i32.shl (local.get $width) (i32.const 1))))
      (local.set $blue (i32.add (local.get $blue) (i32.shr_u (local.get $width) (i32.const 1))))
      (local.set $red (i32.add (local.get $red) (i32.shr_u (local.get $width) (i32.const 1))))
      (br_if $rows (i32.lt_u (local.get $above) (local.get $end))))))
