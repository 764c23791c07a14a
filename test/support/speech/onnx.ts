/** Writes small neural networks in the format that ONNX Runtime reads. */

type Field = readonly [number: number, value: number | string | Uint8Array];

export interface Tensor {
  readonly dims: readonly number[];
  readonly values: readonly number[] | Float32Array;
  /** Whole numbers, for shapes and indexes. */
  readonly whole?: boolean;
}

/** A text stands for a size that differs from run to run. */
type Shape = readonly (number | string)[];
type ElementType = 'float' | 'int32' | 'int64';

interface Port {
  readonly name: string;
  readonly type: ElementType;
  readonly shape: Shape;
}

interface Node {
  readonly op: string;
  readonly inputs: readonly string[];
  readonly outputs: readonly string[];
  readonly attributes?: Readonly<Record<string, number | readonly number[]>>;
}

export interface Graph {
  readonly inputs: readonly Port[];
  readonly outputs: readonly Port[];
  readonly constants: Readonly<Record<string, Tensor>>;
  readonly nodes: readonly Node[];
  readonly metadata: Readonly<Record<string, string | number>>;
}

const ELEMENT_TYPES: Readonly<Record<ElementType, number>> = { float: 1, int32: 6, int64: 7 };

export function onnxModel(graph: Graph): Uint8Array {
  return message([
    [1, 8],
    [
      7,
      message([
        ...graph.nodes.map((node): Field => [1, nodeMessage(node)]),
        [2, 'graph'],
        ...Object.entries(graph.constants).map(
          ([name, tensor]): Field => [5, tensorMessage(name, tensor)],
        ),
        ...graph.inputs.map((port): Field => [11, portMessage(port)]),
        ...graph.outputs.map((port): Field => [12, portMessage(port)]),
      ]),
    ],
    [8, message([[2, 13]])],
    ...Object.entries(graph.metadata).map(
      ([key, value]): Field => [
        14,
        message([
          [1, key],
          [2, String(value)],
        ]),
      ],
    ),
  ]);
}

function nodeMessage({ op, inputs, outputs, attributes = {} }: Node): Uint8Array {
  return message([
    ...inputs.map((name): Field => [1, name]),
    ...outputs.map((name): Field => [2, name]),
    [4, op],
    ...Object.entries(attributes).map(([name, value]): Field => {
      const isList = typeof value !== 'number';
      const values = isList ? value.map((item): Field => [8, item]) : [[3, value] as const];
      return [5, message([[1, name], ...values, [20, isList ? 7 : 2]])];
    }),
  ]);
}

function tensorMessage(name: string, { dims, values, whole = false }: Tensor): Uint8Array {
  const raw = whole
    ? BigInt64Array.from(values as readonly number[], BigInt)
    : Float32Array.from(values);
  return message([
    ...dims.map((dim): Field => [1, dim]),
    [2, ELEMENT_TYPES[whole ? 'int64' : 'float']],
    [8, name],
    [9, new Uint8Array(raw.buffer)],
  ]);
}

function portMessage({ name, type, shape }: Port): Uint8Array {
  const dims = shape.map((dim): Field => [1, message([[typeof dim === 'number' ? 1 : 2, dim]])]);
  const tensor = message([
    [1, ELEMENT_TYPES[type]],
    [2, message(dims)],
  ]);
  return message([
    [1, name],
    [2, message([[1, tensor]])],
  ]);
}

/** Numbers travel as varints, all else with its length in front. */
function message(fields: readonly Field[]): Uint8Array {
  return Buffer.concat(
    fields.flatMap(([number, value]) => {
      if (typeof value === 'number') return [varint(number << 3), varint(value)];
      const bytes = typeof value === 'string' ? Buffer.from(value) : value;
      return [varint((number << 3) | 2), varint(bytes.length), bytes];
    }),
  );
}

function varint(value: number): Uint8Array {
  const bytes: number[] = [];
  let rest = BigInt.asUintN(64, BigInt(value));
  for (; rest > 127n; rest >>= 7n) bytes.push(Number(rest & 127n) | 128);
  return Uint8Array.from([...bytes, Number(rest)]);
}
