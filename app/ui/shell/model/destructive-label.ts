/** Whether a menu entry takes something away for good, so that it asks first. Leaving a selection or a stream does not. */
export function isDestructiveLabel(label: string): boolean {
  return /^\s*(delete|unlink|remove(?!\s+from\s+(selection|favorites|stream)\b))\b/i.test(label);
}
