export type EncoderSendState = 'sending' | 'warning' | 'reconnecting';

/** How one destination fares on air. */
export type Delivery = {
  readonly state: 'connecting' | 'sending' | 'slow' | 'failed';
  /** Its last trouble; empty when it has none. */
  readonly reason: string;
  /** What comes of it. */
  readonly advice?: string;
};

export const withAdvice = ({ reason, advice }: Delivery): string => (advice ? `${reason}; ${advice}` : reason);

/** By destination id. */
export type Deliveries = Readonly<Record<string, Delivery>>;

/** What the console itself knows of one output. */
export type EncoderDestinationDiagnostics = {
  readonly id: string;
  readonly pendingChunks: number;
  readonly retries: number;
  readonly failed: boolean;
  readonly busy: boolean;
  readonly softwareFallback: boolean;
  readonly recorderState: 'inactive' | 'recording' | 'paused';
  readonly lastChunkAgeMs: number;
};
