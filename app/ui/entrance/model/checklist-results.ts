export const checkStates = {
  'not-tested': 'Not tested',
  pass: 'Owner observed pass',
  fail: 'Owner observed fail',
  blocked: 'Blocked / prerequisite missing',
  incomplete: 'Incomplete implementation',
} as const;

export type CheckState = keyof typeof checkStates;

/** By `<section>:<index>`. A check that nobody has touched has no entry. */
export type CheckResults = Readonly<Record<string, CheckState>>;

export type FeatureChecklistResults = {
  readonly version: 1;
  readonly sourceAudit: string;
  readonly recordedAt: string;
  /** Every result is what a person saw: the program vouches for none. */
  readonly applicationVerifiedHardware: false;
  readonly results: CheckResults;
};

export const exportedResults = (results: CheckResults, now: number): FeatureChecklistResults => ({
  version: 1,
  sourceAudit: 'Source audit v237',
  recordedAt: new Date(now).toISOString(),
  applicationVerifiedHardware: false,
  results,
});
