/** A camera or a capture card. Until the operator allows cameras, the browser tells neither its id nor its label. */
export type VideoDevice = { readonly deviceId: string; readonly label: string };

export const cameraName = ({ label }: VideoDevice, index: number): string => label || `Camera ${index + 1}`;
