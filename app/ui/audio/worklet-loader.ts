type Load = { readonly done: Promise<void>; isLoaded: boolean };

const loads = new WeakMap<BaseAudioContext, Map<string, Load>>();

/**
 * Brings the processors of `<name>-worklet.ts` onto the context's audio thread. Whoever asks meanwhile shares the load;
 * one that failed is forgotten, and tried again with the next call.
 */
export function loadWorklet(context: BaseAudioContext, name: string): Promise<void> {
  // Browsers offer them to secure pages only.
  if (!context.audioWorklet) return Promise.reject(new Error('This browser runs no audio processors'));
  const own = loads.get(context) ?? new Map<string, Load>();
  loads.set(context, own);
  const load: Load = own.get(name) ?? {
    isLoaded: false,
    done: context.audioWorklet.addModule(`/audio/${name}-worklet.js`).then(
      () => {
        load.isLoaded = true;
      },
      (problem: unknown) => {
        own.delete(name);
        throw problem;
      },
    ),
  };
  own.set(name, load);
  return load.done;
}

export const hasWorklet = (context: BaseAudioContext, name: string): boolean =>
  loads.get(context)?.get(name)?.isLoaded ?? false;
