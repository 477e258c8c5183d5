/** Places that one area's view leaves to others. One line a `<Slot>`. */
export type SlotName =
  // The frame
  | 'build-badge'
  | 'top-bar-tools'
  | 'banners'
  | 'tab-notes'
  | 'admin-panels'
  | 'overlays'
  // Live
  | 'live-panels'
  | 'live-stereo-capture'
  | 'live-rehearsal'
  | 'background-tools'
  | 'background-guests'
  | 'background-removal'
  | 'quick-edit-layer'
  // Library
  | 'library-output'
  // Compositor
  | 'compositor-panels'
  | 'selected-layer-color'
  | 'selected-layer-source'
  // Compositor and Streaming
  | 'camera-tools'
  // Audio
  | 'audio-format'
  | 'audio-detect'
  | 'audio-stream-source'
  | 'audio-recorder'
  | 'recorder-song'
  // Lighting Control
  | 'lighting-stage'
  | 'lighting-fixture-builder'
  | 'lighting-smart-lights'
  | 'lighting-acceptance'
  | 'lighting-gdtf-import'
  | 'lighting-save-template';
