const required: readonly (readonly [missing: string, pattern: RegExp])[] = [
  ['one uppercase letter', /[A-Z]/],
  ['one number', /[0-9]/],
  ['one special character', /[^A-Za-z0-9\s]/],
];

/** What keeps a password from being chosen, as a sentence; empty when it is good. The form and the service both ask. */
export function passwordPolicyMessage(password: unknown): string {
  if (typeof password !== 'string' || password.length < 8) return 'Use at least 8 characters.';
  if (password.length > 128) return 'Use no more than 128 characters.';
  const missing = required.filter(([, pattern]) => !pattern.test(password)).map(([name]) => name);
  return missing.length ? `Add ${missing.join(', ')}.` : '';
}
