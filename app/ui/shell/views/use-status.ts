import { useState } from 'react';
import { Status } from '../status.ts';

/** A view's own, for what nobody else needs to know. */
export function useStatus(text?: string): Status {
  const [status] = useState(() => new Status(text));
  return status;
}
