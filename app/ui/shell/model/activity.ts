/** What the activity line says, and the sentences before it, newest first. */
export type Activity = { readonly latest: string; readonly earlier: readonly string[] };

export const initialActivity: Activity = { latest: 'Ready for service', earlier: [] };

const KEPT = 20;

export function reported(activity: Activity, sentence: string): Activity {
  return { latest: sentence, earlier: [activity.latest, ...activity.earlier].slice(0, KEPT - 1) };
}
