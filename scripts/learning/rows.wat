;; Sums over the rows of matrices, four numbers at a time. Rows are as long as a multiple of four.
(module
  (memory (import "shared" "memory") 1 16384 shared)

  ;; Adds to `sum` each row of a matrix, times its number in `by`. There are a multiple of four of them.
  (func (export "addRows") (param $sum i32) (param $row i32) (param $by i32) (param $rows i32) (param $width i32)
    (local $at i32) (local $end i32) (local $bytes i32)
    (local $row2 i32) (local $row3 i32) (local $row4 i32)
    (local $a v128) (local $b v128) (local $c v128) (local $d v128)
    (local.set $bytes (i32.shl (local.get $width) (i32.const 2)))
    (local.set $end (i32.add (local.get $by) (i32.shl (local.get $rows) (i32.const 2))))
    (loop $four
      (local.set $a (v128.load32_splat (local.get $by)))
      (local.set $b (v128.load32_splat offset=4 (local.get $by)))
      (local.set $c (v128.load32_splat offset=8 (local.get $by)))
      (local.set $d (v128.load32_splat offset=12 (local.get $by)))
      (local.set $row2 (i32.add (local.get $row) (local.get $bytes)))
      (local.set $row3 (i32.add (local.get $row2) (local.get $bytes)))
      (local.set $row4 (i32.add (local.get $row3) (local.get $bytes)))
      (local.set $at (i32.const 0))
      (loop $along
        (v128.store (i32.add (local.get $sum) (local.get $at))
          (f32x4.add
            (v128.load (i32.add (local.get $sum) (local.get $at)))
            (f32x4.add
              (f32x4.add
                (f32x4.mul (local.get $a) (v128.load (i32.add (local.get $row) (local.get $at))))
                (f32x4.mul (local.get $b) (v128.load (i32.add (local.get $row2) (local.get $at)))))
              (f32x4.add
                (f32x4.mul (local.get $c) (v128.load (i32.add (local.get $row3) (local.get $at))))
                (f32x4.mul (local.get $d) (v128.load (i32.add (local.get $row4) (local.get $at))))))))
        (local.set $at (i32.add (local.get $at) (i32.const 16)))
        (br_if $along (i32.lt_u (local.get $at) (local.get $bytes))))
      (local.set $row (i32.add (local.get $row4) (local.get $bytes)))
      (local.set $by (i32.add (local.get $by) (i32.const 16)))
      (br_if $four (i32.lt_u (local.get $by) (local.get $end)))))

  ;; Adds to each number of `sums` a row of a matrix times `with`, number by number.
  (func (export "addProducts") (param $sums i32) (param $row i32) (param $with i32) (param $rows i32) (param $width i32)
    (local $at i32) (local $end i32) (local $bytes i32) (local $sum v128)
    (local.set $bytes (i32.shl (local.get $width) (i32.const 2)))
    (local.set $end (i32.add (local.get $sums) (i32.shl (local.get $rows) (i32.const 2))))
    (loop $each
      (local.set $sum (v128.const f32x4 0 0 0 0))
      (local.set $at (i32.const 0))
      (loop $along
        (local.set $sum
          (f32x4.add
            (local.get $sum)
            (f32x4.mul
              (v128.load (i32.add (local.get $with) (local.get $at)))
              (v128.load (i32.add (local.get $row) (local.get $at))))))
        (local.set $at (i32.add (local.get $at) (i32.const 16)))
        (br_if $along (i32.lt_u (local.get $at) (local.get $bytes))))
      (f32.store (local.get $sums)
        (f32.add
          (f32.load (local.get $sums))
          (f32.add
            (f32.add (f32x4.extract_lane 0 (local.get $sum)) (f32x4.extract_lane 1 (local.get $sum)))
            (f32.add (f32x4.extract_lane 2 (local.get $sum)) (f32x4.extract_lane 3 (local.get $sum))))))
      (local.set $row (i32.add (local.get $row) (local.get $bytes)))
      (local.set $sums (i32.add (local.get $sums) (i32.const 4)))
      (br_if $each (i32.lt_u (local.get $sums) (local.get $end))))))
