export type MediaType = 'audio' | 'video';

/** What a page wants to use. `media` without types means camera and microphone together. */
export type PermissionWish = { readonly kind: string; readonly mediaTypes?: readonly MediaType[] };
