;; Enlarges a grey picture with the browser's own curve for smooth scaling: `widen` makes each row of the picture as wide as
;; the screen, once, and `mix` makes each row of the screen from four of those. `enlarge.ts` lays out the memory. All
;; numbers are short integers, four or eight at a time. A weight of 1 is 16384; between the two steps a level counts 64.
(module
  (memory (import "page" "memory") 1)

  (func (export "widen")
    (param $row i32) (param $cols i32)
    ;; Room for the row's levels, with two more points at either end.
    (param $levels i32)
    ;; For each column of the screen: where the first of its four neighbours lies in the levels, and their weights.
    (param $places i32) (param $weights i32) (param $width i32)
    (param $wide i32)
    (local $at i32) (local $end i32) (local $a v128) (local $b v128)
    (local.set $at (i32.add (local.get $levels) (i32.const 4)))
    (local.set $end (i32.add (local.get $at) (i32.shl (local.get $cols) (i32.const 1))))
    (loop $reading
      (v128.store (local.get $at)
        (i16x8.narrow_i32x4_s
          (v128.and (v128.const i32x4 255 255 255 255) (v128.load (local.get $row)))
          (v128.and (v128.const i32x4 255 255 255 255) (v128.load offset=16 (local.get $row)))))
      (local.set $row (i32.add (local.get $row) (i32.const 32)))
      (local.set $at (i32.add (local.get $at) (i32.const 16)))
      (br_if $reading (i32.lt_u (local.get $at) (local.get $end))))
    ;; Beyond its edges the picture goes on as at the edge.
    (i32.store (local.get $levels) (i32.mul (i32.const 0x10001) (i32.load16_u offset=4 (local.get $levels))))
    (i32.store (local.get $end) (i32.mul (i32.const 0x10001) (i32.load16_u (i32.sub (local.get $end) (i32.const 2)))))

    (local.set $end (i32.add (local.get $wide) (i32.shl (local.get $width) (i32.const 1))))
    (loop $columns
      (local.set $a
        (i32x4.dot_i16x8_s
          (v128.load (local.get $weights))
          (v128.load64_lane 1
            (i32.add (local.get $levels) (i32.load offset=4 (local.get $places)))
            (v128.load64_zero (i32.add (local.get $levels) (i32.load (local.get $places)))))))
      (local.set $b
        (i32x4.dot_i16x8_s
          (v128.load offset=16 (local.get $weights))
          (v128.load64_lane 1
            (i32.add (local.get $levels) (i32.load offset=12 (local.get $places)))
            (v128.load64_zero (i32.add (local.get $levels) (i32.load offset=8 (local.get $places)))))))
      ;; Each column has the two halves of its sum side by side.
      (local.set $a
        (i32x4.shr_s
          (i32x4.add
            (v128.const i32x4 128 128 128 128)
            (i32x4.add
              (i8x16.shuffle 0 1 2 3 8 9 10 11 16 17 18 19 24 25 26 27 (local.get $a) (local.get $b))
              (i8x16.shuffle 4 5 6 7 12 13 14 15 20 21 22 23 28 29 30 31 (local.get $a) (local.get $b))))
          (i32.const 8)))
      (v128.store64_lane 0 (local.get $wide) (i16x8.narrow_i32x4_s (local.get $a) (local.get $a)))
      (local.set $places (i32.add (local.get $places) (i32.const 16)))
      (local.set $weights (i32.add (local.get $weights) (i32.const 32)))
      (local.set $wide (i32.add (local.get $wide) (i32.const 8)))
      (br_if $columns (i32.lt_u (local.get $wide) (local.get $end)))))

  (func (export "mix")
    (param $row0 i32) (param $row1 i32) (param $row2 i32) (param $row3 i32)
    ;; The weights of the first two rows and those of the others, each pair as one number.
    (param $weights01 i32) (param $weights23 i32)
    (param $width i32)
    (param $screen i32)
    (local $x i32) (local $end i32)
    (local $w01 v128) (local $w23 v128) (local $r0 v128) (local $r1 v128) (local $r2 v128) (local $r3 v128)
    (local $levels v128)
    (local.set $w01 (i32x4.splat (local.get $weights01)))
    (local.set $w23 (i32x4.splat (local.get $weights23)))
    (local.set $end (i32.shl (local.get $width) (i32.const 1)))
    (loop $points
      (local.set $r0 (v128.load (i32.add (local.get $row0) (local.get $x))))
      (local.set $r1 (v128.load (i32.add (local.get $row1) (local.get $x))))
      (local.set $r2 (v128.load (i32.add (local.get $row2) (local.get $x))))
      (local.set $r3 (v128.load (i32.add (local.get $row3) (local.get $x))))
      ;; Rounded and kept between black and white.
      (local.set $levels
        (i16x8.narrow_i32x4_s
          (i32x4.shr_s
            (i32x4.add
              (v128.const i32x4 0x80000 0x80000 0x80000 0x80000)
              (i32x4.add
                (i32x4.dot_i16x8_s (local.get $w01)
                  (i8x16.shuffle 0 1 16 17 2 3 18 19 4 5 20 21 6 7 22 23 (local.get $r0) (local.get $r1)))
                (i32x4.dot_i16x8_s (local.get $w23)
                  (i8x16.shuffle 0 1 16 17 2 3 18 19 4 5 20 21 6 7 22 23 (local.get $r2) (local.get $r3)))))
            (i32.const 20))
          (i32x4.shr_s
            (i32x4.add
              (v128.const i32x4 0x80000 0x80000 0x80000 0x80000)
              (i32x4.add
                (i32x4.dot_i16x8_s (local.get $w01)
                  (i8x16.shuffle 8 9 24 25 10 11 26 27 12 13 28 29 14 15 30 31 (local.get $r0) (local.get $r1)))
                (i32x4.dot_i16x8_s (local.get $w23)
                  (i8x16.shuffle 8 9 24 25 10 11 26 27 12 13 28 29 14 15 30 31 (local.get $r2) (local.get $r3)))))
            (i32.const 20))))
      (local.set $levels (i8x16.narrow_i16x8_u (local.get $levels) (local.get $levels)))
      ;; Written as red, green, blue and full opacity.
      (v128.store (local.get $screen)
        (v128.or
          (v128.const i32x4 0xff000000 0xff000000 0xff000000 0xff000000)
          (i8x16.shuffle 0 0 0 0 1 1 1 1 2 2 2 2 3 3 3 3 (local.get $levels) (local.get $levels))))
      (v128.store offset=16 (local.get $screen)
        (v128.or
          (v128.const i32x4 0xff000000 0xff000000 0xff000000 0xff000000)
          (i8x16.shuffle 4 4 4 4 5 5 5 5 6 6 6 6 7 7 7 7 (local.get $levels) (local.get $levels))))
      (local.set $screen (i32.add (local.get $screen) (i32.const 32)))
      (local.set $x (i32.add (local.get $x) (i32.const 16)))
      (br_if $points (i32.lt_u (local.get $x) (local.get $end))))))
