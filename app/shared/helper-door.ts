/** The helpers that pages call on this computer. */
export const pageHelpers = ['encoder', 'lighting'] as const;
export type PageHelper = (typeof pageHelpers)[number];

/** One run of a helper. Its next run has another key and seal: whoever takes its port then learns nothing of use. */
export type HelperDoor = {
  readonly address: string;
  /** Callers show it, as a bearer's token. */
  readonly key: string;
  /** The helper shows it in each answer to whoever has shown the key. */
  readonly seal: string;
};

/** Below it the service tells a signed-in console of its helpers' doors. */
export const HELPERS_PATH = '/api/helpers/';

export const SEAL_HEADER = 'X-Corvellan-Seal';

/** Whether the helper that was called has answered, and nobody in its place. */
export const isSealed = (
  { headers }: { readonly headers: { get(name: string): string | null } },
  seal: string,
): boolean => headers.get(SEAL_HEADER) === seal;
