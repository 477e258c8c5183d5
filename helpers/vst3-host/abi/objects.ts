// A plug-in and its host speak through objects: each an address, at which stands the address of a table of functions.
import koffi from 'koffi';

export type Address = bigint;

export const OK = 0;
export const NO = 1;
const NO_INTERFACE = -1;

type Values = {
  void: undefined;
  uint8: number;
  int16: number;
  int: number;
  uint: number;
  int64: number | bigint;
  float: number;
  double: number;
  str: string;
  'void *': Address | null;
};

/** The result, then the arguments behind the object itself. */
type Signature = readonly [keyof Values, ...(keyof Values)[]];
type Table = Readonly<Record<string, Signature>>;

type Method<S, Given> = S extends readonly [infer Result extends keyof Values, ...infer Rest]
  ? (...args: { [N in keyof Rest]: Given[Rest[N] & keyof Given] }) => Values[Result]
  : never;

export type Interface<T extends Table> = { readonly id: Buffer; readonly table: T };

const first = { queryInterface: ['int', 'void *', 'void *'], addRef: ['uint'], release: ['uint'] } as const;
const ANY_INTERFACE = Buffer.from('0000000000000000C000000000000046', 'hex');

/** The methods stand in the order of the table. */
export const declare = <const T extends Table>(id: string, table: T): Interface<T> => ({
  id: Buffer.from(id, 'hex'),
  table,
});

type Passed = Omit<Values, 'void *'> & { 'void *': Address | ArrayBufferView | null };
type Methods<T, Given> = { readonly [Name in keyof T]: Method<T[Name], Given> };

/** An object of a plug-in. */
export type Theirs<I extends Interface<Table>> = Methods<I['table'] & typeof first, Passed> & {
  readonly address: Address;
};

const prototypes = new Map<string, ReturnType<typeof koffi.proto>>();

function prototypeOf([result, ...args]: Signature) {
  const key = [result, ...args].join();
  const prototype = prototypes.get(key) ?? koffi.proto(result, ['void *', ...args]);
  prototypes.set(key, prototype);
  return prototype;
}

export const bytesAt = (address: Address | null, length: number): Buffer =>
  address && length > 0 ? Buffer.from(koffi.view(address, length)) : Buffer.alloc(0);

/** Zeroed, and never moved. */
export const allocate = (bytes: number): Address => koffi.alloc('uint8', Math.max(1, bytes));

/** Answers through an argument, which the caller may have left out. */
export function tell(place: Address | null, type: keyof Values, value: number | bigint | null): typeof OK {
  if (place) koffi.encode(place, type, value);
  return OK;
}

export function theirs<I extends Interface<Table>>({ table }: I, address: Address): Theirs<I> {
  const functions: Address = koffi.decode(address, 'void *');
  const methods = Object.entries<Signature>({ ...first, ...table }).map(([name, signature], place) => {
    const method: Address = koffi.decode(functions, place * 8, 'void *');
    const prototype = prototypeOf(signature);
    return [name, (...args: unknown[]) => koffi.call(method, prototype, address, ...args)];
  });
  return { ...Object.fromEntries(methods), address };
}

/** The object that `ask` puts into the place that it is given, if it does. */
export function obtain<I extends Interface<Table>>(kind: I, ask: (place: BigUint64Array) => number) {
  const place = new BigUint64Array(1);
  return ask(place) === OK && place[0] ? theirs(kind, place[0]) : undefined;
}

/** The same object by another of its interfaces. */
export const query = <I extends Interface<Table>>(object: Methods<typeof first, Passed>, kind: I) =>
  obtain(kind, (place) => object.queryInterface(kind.id, place));

type Extras = {
  /** What it gives out when it is asked for another interface. */
  readonly others?: readonly (readonly [Interface<Table>, Address])[];
  readonly onGone?: () => void;
};

type Living = Extras & { readonly id: Buffer; readonly methods: object; references: number };

const living = new Map<Address, Living>();

function addRef(self: Address): number {
  const object = living.get(self);
  return object ? ++object.references : 0;
}

/** Gives up one reference to an object of ours. It ends with the last. */
export function release(self: Address): number {
  const object = living.get(self);
  if (!object || --object.references > 0) return object?.references ?? 0;
  living.delete(self);
  object.onGone?.();
  koffi.free(self);
  return 0;
}

function queryInterface(self: Address, id: Address, place: Address): number {
  const object = living.get(self);
  const wanted = bytesAt(id, 16);
  const isItself = wanted.equals(ANY_INTERFACE) || object?.id.equals(wanted);
  const found = isItself ? self : object?.others?.find(([other]) => other.id.equals(wanted))?.[1];
  tell(place, 'void *', found ?? null);
  return found && addRef(found) ? OK : NO_INTERFACE;
}

type Implemented<T extends Table> = Interface<T> & { readonly functions: Address };

/**
 * Declares an interface whose objects are ours. They share one table, since there are only so many callbacks. It is made
 * at once: a callback that is registered from within another would later run on the wrong stack.
 */
export function implement<const T extends Table>(id: string, table: T): Implemented<T> {
  const entries = Object.entries<Signature>({ ...first, ...table });
  const functions = allocate(entries.length * 8);
  for (const [place, [name, signature]] of entries.entries()) {
    const method =
      { queryInterface, addRef, release }[name] ??
      ((self: Address, ...args: unknown[]) => Reflect.get(living.get(self)?.methods ?? {}, name)(...args));
    koffi.encode(functions, place * 8, 'void *', koffi.register(method, koffi.pointer(prototypeOf(signature))));
  }
  return { ...declare(id, table), functions };
}

/** An object for a plug-in to call, with one reference. Its methods run on the thread that made it. */
export function ours<T extends Table>(kind: Implemented<T>, methods: Methods<T, Values>, extras: Extras = {}): Address {
  const self = allocate(8);
  koffi.encode(self, 'void *', kind.functions);
  living.set(self, { ...extras, id: kind.id, methods, references: 1 });
  return self;
}
