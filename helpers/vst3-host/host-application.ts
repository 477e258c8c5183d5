import koffi from 'koffi';
import { Attributes, HostApplication, Message, RunLoop } from './abi/interfaces.ts';
import { type Address, allocate, bytesAt, NO, OK, ours, release, tell } from './abi/objects.ts';
import { Words } from './abi/records.ts';
import { runLoop } from './editor/run-loop.ts';

function copied(bytes: Uint8Array): Address {
  const address = allocate(bytes.length);
  bytesAt(address, bytes.length).set(bytes);
  return address;
}

function newAttributes(): Address {
  const numbers = new Map<string, number | bigint>();
  const texts = new Map<string, string>();
  const binaries = new Map<string, { readonly address: Address; readonly size: number }>();
  const put = <T>(values: Map<string, T>, name: string, value: T) => {
    values.set(name, value);
    return OK;
  };
  const number = (type: 'int64' | 'double') => (name: string, place: Address | null) => {
    const value = numbers.get(name);
    return value === undefined ? NO : tell(place, type, value);
  };
  const forget = (name: string) => koffi.free(binaries.get(name)?.address ?? null);
  return ours(
    Attributes,
    {
      setInt: (name, value) => put(numbers, name, value),
      getInt: number('int64'),
      setFloat: (name, value) => put(numbers, name, value),
      getFloat: number('double'),
      setString: (name, text) => put(texts, name, text ? koffi.decode.string16(text) : ''),
      getString(name, place, size) {
        if (!texts.has(name)) return NO;
        bytesAt(place, size).write(`${texts.get(name)}\0`, 'utf16le');
        return OK;
      },
      setBinary(name, bytes, size) {
        const address = copied(bytesAt(bytes, size));
        forget(name);
        return put(binaries, name, { address, size });
      },
      getBinary(name, place, size) {
        const binary = binaries.get(name);
        if (!binary) return NO;
        tell(place, 'void *', binary.address);
        return tell(size, 'uint', binary.size);
      },
    },
    { onGone: () => [...binaries.keys()].forEach(forget) },
  );
}

function newMessage(): Address {
  const attributes = newAttributes();
  let id: Address | null = null;
  return ours(
    Message,
    {
      getMessageId: () => id,
      setMessageId(text) {
        koffi.free(id);
        id = copied(Buffer.from(`${text}\0`));
      },
      getAttributes: () => attributes,
    },
    {
      onGone() {
        koffi.free(id);
        release(attributes);
      },
    },
  );
}

/** The host as a plug-in sees it. It makes the messages by which a plug-in's parts talk to each other. */
export const hostApplication = ours(
  HostApplication,
  {
    getName(place) {
      Words.write(place, { text: 'Corvellan Halvane' });
      return OK;
    },
    createInstance(_, id, place) {
      const wanted = bytesAt(id, 16);
      const made = wanted.equals(Message.id) ? newMessage() : wanted.equals(Attributes.id) ? newAttributes() : null;
      tell(place, 'void *', made);
      return made ? OK : NO;
    },
  },
  { others: [[RunLoop, runLoop]] },
);
