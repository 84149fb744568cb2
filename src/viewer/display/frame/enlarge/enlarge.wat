;; Enlarges a grey picture with the browser's own curve for smooth scaling, four points at a time.
;;
;; Each row of the screen is mixed from four rows of the picture, and each of its points from four neighbours in that
;; mix. `enlarge.ts` lays everything out in the memory: for each row and each column of the screen 32 bytes, first the
;; addresses that it is mixed from, then their four weights.
(module
  (memory (import "page" "memory") 1)
  (func (export "enlarge")
    (param $cols i32)
    (param $down i32) (param $height i32)
    (param $across i32) (param $width i32)
    ;; Room for a mixed row, with two more points at either end.
    (param $mix i32)
    (param $screen i32)
    (local $lastRow i32) (local $lastColumn i32) (local $column i32) (local $x i32) (local $at i32) (local $end i32)
    (local $row0 i32) (local $row1 i32) (local $row2 i32) (local $row3 i32)
    (local $weight0 v128) (local $weight1 v128) (local $weight2 v128) (local $weight3 v128)
    (local $level v128)
    (local $a v128) (local $b v128) (local $c v128) (local $d v128)
    (local.set $level (v128.const i32x4 255 255 255 255))
    (local.set $lastRow (i32.add (local.get $down) (i32.shl (local.get $height) (i32.const 5))))
    (local.set $lastColumn (i32.add (local.get $across) (i32.shl (local.get $width) (i32.const 5))))
    (local.set $end (i32.add (local.get $mix) (i32.shl (local.get $cols) (i32.const 2))))
    (loop $rows
      (local.set $row0 (i32.load (local.get $down)))
      (local.set $row1 (i32.load offset=4 (local.get $down)))
      (local.set $row2 (i32.load offset=8 (local.get $down)))
      (local.set $row3 (i32.load offset=12 (local.get $down)))
      (local.set $weight0 (v128.load32_splat offset=16 (local.get $down)))
      (local.set $weight1 (v128.load32_splat offset=20 (local.get $down)))
      (local.set $weight2 (v128.load32_splat offset=24 (local.get $down)))
      (local.set $weight3 (v128.load32_splat offset=28 (local.get $down)))

      (local.set $x (i32.const 0))
      (local.set $at (local.get $mix))
      (loop $mixing
        (v128.store offset=8 (local.get $at)
          (f32x4.add
            (f32x4.add
              (f32x4.mul (local.get $weight0) (f32x4.convert_i32x4_s
                (v128.and (local.get $level) (v128.load (i32.add (local.get $row0) (local.get $x))))))
              (f32x4.mul (local.get $weight1) (f32x4.convert_i32x4_s
                (v128.and (local.get $level) (v128.load (i32.add (local.get $row1) (local.get $x)))))))
            (f32x4.add
              (f32x4.mul (local.get $weight2) (f32x4.convert_i32x4_s
                (v128.and (local.get $level) (v128.load (i32.add (local.get $row2) (local.get $x))))))
              (f32x4.mul (local.get $weight3) (f32x4.convert_i32x4_s
                (v128.and (local.get $level) (v128.load (i32.add (local.get $row3) (local.get $x)))))))))
        (local.set $x (i32.add (local.get $x) (i32.const 16)))
        (local.set $at (i32.add (local.get $at) (i32.const 16)))
        (br_if $mixing (i32.lt_u (local.get $at) (local.get $end))))
      ;; Beyond its edges the picture goes on as at the edge.
      (i64.store (local.get $mix) (i64x2.extract_lane 0 (v128.load32_splat offset=8 (local.get $mix))))
      (i64.store offset=8 (local.get $end) (i64x2.extract_lane 0 (v128.load32_splat offset=4 (local.get $end))))

      (local.set $column (local.get $across))
      (local.set $at (local.get $screen))
      (loop $columns
        (local.set $a (f32x4.mul (v128.load offset=16 (local.get $column)) (v128.load (i32.load (local.get $column)))))
        (local.set $b (f32x4.mul (v128.load offset=48 (local.get $column)) (v128.load (i32.load offset=32 (local.get $column)))))
        (local.set $c (f32x4.mul (v128.load offset=80 (local.get $column)) (v128.load (i32.load offset=64 (local.get $column)))))
        (local.set $d (f32x4.mul (v128.load offset=112 (local.get $column)) (v128.load (i32.load offset=96 (local.get $column)))))
        ;; The sums of the four numbers in each: first halves of two points side by side, then the halves together.
        (local.set $a (f32x4.add
          (i8x16.shuffle 0 1 2 3 16 17 18 19 4 5 6 7 20 21 22 23 (local.get $a) (local.get $b))
          (i8x16.shuffle 8 9 10 11 24 25 26 27 12 13 14 15 28 29 30 31 (local.get $a) (local.get $b))))
        (local.set $c (f32x4.add
          (i8x16.shuffle 0 1 2 3 16 17 18 19 4 5 6 7 20 21 22 23 (local.get $c) (local.get $d))
          (i8x16.shuffle 8 9 10 11 24 25 26 27 12 13 14 15 28 29 30 31 (local.get $c) (local.get $d))))
        (local.set $a (f32x4.add
          (i8x16.shuffle 0 1 2 3 4 5 6 7 16 17 18 19 20 21 22 23 (local.get $a) (local.get $c))
          (i8x16.shuffle 8 9 10 11 12 13 14 15 24 25 26 27 28 29 30 31 (local.get $a) (local.get $c))))
        ;; Rounded, kept between black and white, and written as red, green, blue and full opacity.
        (v128.store (local.get $at)
          (v128.or
            (v128.const i32x4 0xff000000 0xff000000 0xff000000 0xff000000)
            (i32x4.mul
              (v128.const i32x4 0x010101 0x010101 0x010101 0x010101)
              (i32x4.min_s (local.get $level)
                (i32x4.trunc_sat_f32x4_u (f32x4.add (local.get $a) (v128.const f32x4 0.5 0.5 0.5 0.5)))))))
        (local.set $column (i32.add (local.get $column) (i32.const 128)))
        (local.set $at (i32.add (local.get $at) (i32.const 16)))
        (br_if $columns (i32.lt_u (local.get $column) (local.get $lastColumn))))

      ;; What was written beyond the end of this row is overwritten by the next.
      (local.set $screen (i32.add (local.get $screen) (i32.shl (local.get $width) (i32.const 2))))
      (local.set $down (i32.add (local.get $down) (i32.const 32)))
      (br_if $rows (i32.lt_u (local.get $down) (local.get $lastRow))))))
