import { readFileSync, writeFileSync } from 'node:fs';
import type { PageRight } from '../platform/platform.ts';
import type { MediaType, PermissionWish } from '../shared/permission-wish.ts';
import { asRecord } from '../shared/record.ts';
import type { MessageBoxes } from './message-boxes.ts';

/** What pages of the service origin may do unasked. */
const automatic: readonly PageRight[] = [
  'local-network-access',
  'loopback-network',
  'local-network',
  'speaker-selection',
  'fullscreen',
  'window-management',
  'local-fonts',
  'display-capture',
];

/** What the operator is asked about, once. */
const phrases = new Map([
  ['media', 'use your camera or microphone'],
  ['midi', 'access your MIDI controller'],
  ['midiSysex', 'send MIDI system messages'],
  ['clipboard-read', 'read your clipboard'],
  ['notifications', 'show notifications'],
]);

/** What the browser is told for each grant. It hands out no MIDI at all without the right to system messages. */
const rightsOfGrants: Readonly<Record<string, readonly PageRight[]>> = {
  'media:audio': ['microphone'],
  'media:video': ['camera'],
  midi: ['midi', 'midi-sysex'],
  midiSysex: ['midi', 'midi-sysex'],
  'clipboard-read': ['clipboard-read'],
  notifications: ['notifications'],
};

type PolicyOptions = {
  /** Whether an address is on the service origin. */
  readonly trusted: (address: string) => boolean;
  /** Where grants are remembered. */
  readonly file: string;
  readonly prompt: (kind: string) => Promise<boolean>;
  /** Has the browser give a right to the service origin. */
  readonly grant: (right: PageRight) => Promise<void>;
  /** Nobody is asked, and nothing remembered counts. */
  readonly isSelfCheck?: boolean;
};

export type PermissionPolicy = ReturnType<typeof permissionPolicy>;

/** Decides who may use which device: the service origin only, some things at once, others after one question. */
export function permissionPolicy({ trusted, file, prompt, grant, isSelfCheck = false }: PolicyOptions) {
  const grants = new Set(isSelfCheck ? [] : readGrants(file));
  const prompts = new Map<string, Promise<boolean>>();

  const grantAll = (keys: readonly string[]) =>
    Promise.all(keys.flatMap((key) => rightsOfGrants[key] ?? []).map(grant));

  function check(address: string, wish: PermissionWish): boolean {
    if (!trusted(address)) return false;
    if (automatic.some((kind) => kind === wish.kind)) return true;
    return grants.has(keyOf(wish)) || partsOf(wish).every((part) => grants.has(part));
  }

  async function ask(wish: PermissionWish): Promise<boolean> {
    if (!(await prompt(wish.kind).catch(() => false))) return false;
    for (const key of [keyOf(wish), ...partsOf(wish)]) grants.add(key);
    writeGrants(file, grants);
    return true;
  }

  return {
    /** Tells the browser what is allowed from the start. */
    async open(): Promise<void> {
      await Promise.all([...automatic.map(grant), grantAll([...grants])]);
    },

    /** Whether it is allowed already. */
    check,

    /** Whether the page at the address may. Wishes that come together share one question. */
    async request(address: string, wish: PermissionWish): Promise<boolean> {
      if (!check(address, wish)) {
        if (!trusted(address) || isSelfCheck || !phrases.has(wish.kind)) return false;
        const key = keyOf(wish);
        const answer = prompts.get(key) ?? ask(wish).finally(() => prompts.delete(key));
        prompts.set(key, answer);
        if (!(await answer)) return false;
      }
      await grantAll(partsOf(wish));
      return true;
    },

    /** The next wish asks again. The browser isn't told: it would cut off a camera or microphone that is on air. */
    reset(): void {
      grants.clear();
      writeGrants(file, grants);
    },
  };
}

/** The question that the operator is asked. */
export function permissionPrompt(boxes: Pick<MessageBoxes, 'show'>): PolicyOptions['prompt'] {
  return async (kind) => {
    const answer = await boxes.show({
      kind: 'question',
      message: `Allow Corvellan to ${phrases.get(kind)}?`,
      detail: 'Your choice is remembered on this computer.',
      buttons: ['Allow', 'Cancel'],
      preferred: 'Cancel',
      cancel: 'Cancel',
    });
    return answer === 'Allow';
  };
}

function typesOf({ mediaTypes = [] }: PermissionWish): readonly MediaType[] {
  return mediaTypes.length > 0 ? mediaTypes.toSorted() : ['audio', 'video'];
}

function keyOf(wish: PermissionWish): string {
  return wish.kind === 'media' ? `media:${typesOf(wish).join(',')}` : wish.kind;
}

/** Camera and microphone are granted one by one. */
function partsOf(wish: PermissionWish): readonly string[] {
  return wish.kind === 'media' ? typesOf(wish).map((type) => `media:${type}`) : [wish.kind];
}

function readGrants(file: string): readonly string[] {
  try {
    const stored = asRecord(JSON.parse(readFileSync(file, 'utf8')));
    return Object.keys(stored).filter((key) => stored[key] === true);
  } catch {
    return [];
  }
}

function writeGrants(file: string, grants: ReadonlySet<string>): void {
  try {
    writeFileSync(file, JSON.stringify(Object.fromEntries([...grants].map((key) => [key, true]))), { mode: 0o600 });
  } catch {
    // The grant then lasts for this run.
  }
}
