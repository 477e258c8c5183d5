/** A caller whose sound has arrived. */
export type ConnectedGuest = { readonly id: string; readonly name: string; readonly live: boolean };
