import { sameContent } from '../../../shared/keep.ts';
import type { AudioChannel } from '../../mixer/model/channel.ts';
import { guestOfSource } from '../../mixer/model/devices.ts';
import { QUIETEST_DB } from '../../mixer/model/master.ts';
import { programState } from '../../program/model/derived.ts';
import { guestHost } from '../../streaming/engine/guests/guest-host.ts';
import { reachesAudience } from '../hand.ts';
import type { Rule } from './operator.ts';
import type { Page } from './page.ts';

/** Of a steady tone: more than any meter trembles. */
const HEARD_DB = 3;
const AUDIBLE_DB = -50;

/** Who else acted while somebody wrote counts as well. */
const whoActs = (step: string): string => step.replace(/^write › [^›]+ › /, '');

/** Whether the step speaks of that strip, or of the whole desk. */
function isNamed(
  { shell, underHand }: Page,
  step: string,
  { name, id, inputSource }: AudioChannel,
  hasGoneOnOrOffAir: boolean,
  hasStarted: boolean,
): boolean {
  const deed = whoActs(step);
  if (deed.startsWith('cable') || hasGoneOnOrOffAir) return true;
  // Who has come since stands in no snapshot, and in no scene. They only hear the desk start again.
  if (/^(snapshot|press in audio-scenes)/.test(deed)) return hasStarted || guestOfSource(inputSource) === undefined;
  if (/^(pad|phone)/.test(deed)) return /audio|guest/i.test(deed);
  if (deed.startsWith('key')) return deed.includes('Ctrl');
  if (deed.startsWith('a guest')) return deed.endsWith(name);
  if (underHand?.strip) return underHand.strip === id || /solo/i.test(step);
  // Streaming has the desk's switch, too, and looks for another input where the desk's has gone.
  if (/(^|: )((Start|Stop) Audio$|Detect)/i.test(underHand?.name ?? '')) return true;
  return shell.state.workspace.active === 'audio';
}

export const pageRules: readonly Rule<Page>[] = [
  {
    sentence: 'The page shows no error',
    watch({ errors }) {
      const before = errors.length;
      return () => errors[before];
    },
  },
  {
    sentence: 'What somebody types stays in its field, and commands nothing',
    watch({ writing }) {
      const before = writing.strays.length;
      return () => writing.strays[before];
    },
  },
  {
    sentence: 'Program changes only by what goes on air',
    watch(page, step) {
      const before = programState(page.shell.state);
      return () => {
        const now = programState(page.shell.state);
        const changed = Object.entries(now).filter(([key, value]) => !sameContent(value, Reflect.get(before, key)));
        if (changed.length === 0) return undefined;
        if (/^(phone|pad|key|snapshot)/.test(whoActs(step))) return undefined;
        const hand = page.underHand;
        if (hand && (reachesAudience(hand.name) || /Program|on air|LIVE|TAKE|^Undo recall|^Moment/i.test(hand.words)))
          return undefined;
        return `Program has another ${changed.map(([key]) => key).join(', ')} ${JSON.stringify(hand)}`;
      };
    },
  },
  {
    sentence: 'Who wasn’t named by a step sounds as before',
    watch(page, step) {
      const before = page.levels();
      const wasRunning = page.shell.state.mixer.running;
      const onAir = new Map(page.engines.get(guestHost).calls.all.map(({ member, live }) => [member.id, live]));
      return () => {
        const now = page.levels();
        const hasStarted = !wasRunning && page.shell.state.mixer.running;
        const changed = page.shell.state.mixer.channels.flatMap((channel) => {
          const [was, is] = [before.get(channel.id) ?? QUIETEST_DB, now.get(channel.id) ?? QUIETEST_DB];
          const isSame = Math.max(was, is) < AUDIBLE_DB || Math.abs(is - was) < HEARD_DB;
          const guest = guestOfSource(channel.inputSource) ?? '';
          const isOnAir = page.engines.get(guestHost).calls.get(guest)?.live ?? false;
          return isSame || isNamed(page, step, channel, isOnAir !== (onAir.get(guest) ?? false), hasStarted)
            ? []
            : `${channel.name}: ${Math.round(was)} dB, then ${Math.round(is)}`;
        });
        return changed[0];
      };
    },
  },
];
