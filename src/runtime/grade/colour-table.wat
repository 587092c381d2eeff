;; The pass of `colour-table.ts` over all pixels, four or five times as fast as in script: one instruction works on red,
;; green and blue at once. After a change run `node scripts/assemble.mjs`, which writes `colour-table-pass.ts` anew.
(module
  ;; From 0 on the places of red, green and blue, then the paths, the tables and the pixels.
  (import "" "memory" (memory 1))

  ;; Grades the pixels from $at to $end in place. Stops at a pixel whose cell is still empty, and tells where that is.
  (func (export "grade") (param $at i32) (param $end i32) (param $table i32) (result i32)
    (local $pixel i32)
    (local $place i32)
    (local $cell i32)
    (local $path i32)
    (local $sum v128)
    (local $graded i32)
    (block $stop
      (loop $next
        (br_if $stop (i32.ge_u (local.get $at) (local.get $end)))
        (local.set $pixel (i32.load (local.get $at)))
        (local.set $place
          (i32.add
            (i32.load (i32.shl (i32.and (local.get $pixel) (i32.const 0xff)) (i32.const 2)))
            (i32.add
              (i32.load offset=1024 (i32.and (i32.shr_u (local.get $pixel) (i32.const 6)) (i32.const 0x3fc)))
              (i32.load offset=2048 (i32.and (i32.shr_u (local.get $pixel) (i32.const 14)) (i32.const 0x3fc))))))
        ;; Eight bytes a colour in the table: two for red, green and blue each, and one that tells of a filled cell.
        (local.set $cell
          (i32.add (local.get $table) (i32.shl (i32.shr_u (local.get $place) (i32.const 6)) (i32.const 3))))
        (br_if $stop (i32.eqz (i32.load8_u offset=6 (local.get $cell))))
        ;; Sixteen bytes a path: the shares of its four corners, then how far it is to the second and the third.
        (local.set $path (i32.shl (i32.and (local.get $place) (i32.const 63)) (i32.const 4)))
        (local.set $sum
          (i32x4.add
            (i32x4.dot_i16x8_s
              (i8x16.shuffle 0 1 16 17 2 3 18 19 4 5 20 21 6 7 22 23
                (v128.load64_zero (local.get $cell))
                (v128.load64_zero (i32.add (local.get $cell) (i32.load offset=3080 (local.get $path)))))
              (v128.load32_splat offset=3072 (local.get $path)))
            (i32x4.dot_i16x8_s
              (i8x16.shuffle 0 1 16 17 2 3 18 19 4 5 20 21 6 7 22 23
                (v128.load64_zero (i32.add (local.get $cell) (i32.load offset=3084 (local.get $path))))
                ;; The brightest corner is one further in each channel, of which there are 77 values.
                (v128.load64_zero offset=48056 (local.get $cell)))
              (v128.load32_splat offset=3076 (local.get $path)))))
        ;; Rounded, and back to a byte a channel.
        (local.set $sum (i32x4.shr_u (i32x4.add (local.get $sum) (v128.const i32x4 128 128 128 128)) (i32.const 8)))
        (local.set $sum (i16x8.narrow_i32x4_u (local.get $sum) (local.get $sum)))
        (local.set $graded
          (i32.or
            (i32.and (i32x4.extract_lane 0 (i8x16.narrow_i16x8_u (local.get $sum) (local.get $sum))) (i32.const 0xffffff))
            (i32.and (local.get $pixel) (i32.const 0xff000000))))
        (i32.store (local.get $at) (local.get $graded))
        (local.set $at (i32.add (local.get $at) (i32.const 4)))
        ;; Even places, where the next four are of the same colour, are filled by fours.
        (loop $even
          (br_if $next (i32.gt_u (i32.add (local.get $at) (i32.const 16)) (local.get $end)))
          (br_if $next
            (i32.eqz
              (i32x4.all_true (i32x4.eq (v128.load (local.get $at)) (i32x4.splat (local.get $pixel))))))
          (v128.store (local.get $at) (i32x4.splat (local.get $graded)))
          (local.set $at (i32.add (local.get $at) (i32.const 16)))
          (br $even))))
    (local.get $at)))
