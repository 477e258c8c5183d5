/** A video that the provider is still making. */
export type AiGenerationJob = {
  readonly id: string;
  readonly status: string;
  /** Percent. */
  readonly progress: number;
  /** ISO 8601. */
  readonly createdAt: string;
  readonly prompt: string;
};

/** How the generator stands. Nothing of it is saved. */
export type StudioState = {
  readonly aiStatus: string;
  /** The status tells of a failure. */
  readonly hasFailed: boolean;
  readonly aiBusy: boolean;
  /** Newest first. */
  readonly aiJobs: readonly AiGenerationJob[];
};

export const initialStudio: StudioState = {
  aiStatus: 'OpenAI media generator ready',
  hasFailed: false,
  aiBusy: false,
  aiJobs: [],
};
