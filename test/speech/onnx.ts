/** Writes ONNX models of a few nodes: as much of the protocol buffer encoding as they need. */

export const FLOAT = 1;
export const INT32 = 6;
export const INT64 = 7;

/** A text is a dimension of any size. */
export type Port = [name: string, type: number, shape: (number | string)[]];

export interface Graph {
  inputs: Port[];
  outputs: Port[];
  /** By the name of the value that each computes, in order. */
  nodes: Record<string, [operator: string, inputs: string[], lists?: Record<string, number[]>]>;
  constants?: Record<string, [shape: number[], values: number[]]>;
  metadata?: Record<string, string | number>;
}

type Field = [number: number, value: number | string | Uint8Array];

const varint = (value: number): number[] => (value < 128 ? [value] : [128 + (value % 128), ...varint(value >>> 7)]);

function encode(...fields: Field[]): Buffer {
  return Buffer.concat(
    fields.map(([number, value]) => {
      if (typeof value === 'number') return Buffer.from([...varint(number * 8), ...varint(value)]);
      const bytes = Buffer.from(value);
      return Buffer.from([...varint(number * 8 + 2), ...varint(bytes.length), ...bytes]);
    }),
  );
}

const repeated = (number: number, values: Field[1][]): Field[] => values.map((value) => [number, value]);

function port([name, type, shape]: Port): Buffer {
  const sizes = shape.map((size) => encode([typeof size === 'number' ? 1 : 2, size]));
  const tensor = encode([1, type], [2, encode(...repeated(1, sizes))]);
  return encode([1, name], [2, encode([1, tensor])]);
}

export function onnxModel({ inputs, outputs, nodes, constants = {}, metadata = {} }: Graph): Buffer {
  const LIST_OF_INTEGERS = 7;
  const operations = Object.entries(nodes).map(([output, [operator, from, lists = {}]]) => {
    const attributes = Object.entries(lists).map(([name, list]) =>
      encode([1, name], ...repeated(8, list), [20, LIST_OF_INTEGERS]),
    );
    return encode(...repeated(1, from), [2, output], [4, operator], ...repeated(5, attributes));
  });
  const tensors = Object.entries(constants).map(([name, [shape, values]]) =>
    encode(...repeated(1, shape), [2, FLOAT], [8, name], [9, new Uint8Array(Float32Array.from(values).buffer)]),
  );
  const graph = encode(
    ...repeated(1, operations),
    [2, 'test'],
    ...repeated(5, tensors),
    ...repeated(11, inputs.map(port)),
    ...repeated(12, outputs.map(port)),
  );
  const entries = Object.entries(metadata).map(([key, value]) => encode([1, key], [2, String(value)]));
  // File format 7, operator set 12.
  return encode([1, 7], [7, graph], [8, encode([2, 12])], ...repeated(14, entries));
}
