import { Endings } from '../../../shared/endings.ts';
import { isCompanionArmReady, isCompanionOutputReady } from '../../../shared/lighting/companion-status.ts';
import { lightsWithNamedChoices } from '../../../shared/lighting/fixtures.ts';
import { HANDING_OVER } from '../../shell/engine/console-lock.ts';
import { storeWriter } from '../../shell/engine/store-writer.ts';
import type { Engines } from '../../shell/engines.ts';
import { isTabShown } from '../../shell/model/tabs.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { outputNow } from '../model/output-now.ts';
import { manualPreviewOnly } from '../model/programmer.ts';
import { setLightingActive } from '../operations/runtime-status.ts';
import type { CompanionClient } from './companion/companion-client.ts';
import { fromOlderCompanion } from './companion/older-companions.ts';
import type { LinkNews } from './companion-link.ts';
import type { EngineNews } from './engine-host.ts';
import { KeptPlayback } from './kept-playback.ts';
import { type LightingConsole, lightingConsole } from './lighting-console.ts';
import { lightsAtStart } from './lights-at-start.ts';

type News<Type = (LinkNews | EngineNews)['type']> = Extract<LinkNews | EngineNews, { readonly type: Type }>;
type NewsType = News['type'];

type Step<Type> = {
  readonly follows?: (desk: LightingConsole, news: News<Type>) => void;
  readonly says?: (news: News<Type>) => string;
  readonly fails?: (news: News<Type>) => string;
};

/** The companion's next status starts it again, while output is wanted. It goes on with what played last. */
const stopEngine = (desk: LightingConsole): void => desk.stopEngine();

/** What happened, what follows, and what is said in the status line. */
const steps: { readonly [Type in NewsType]: Step<Type> } = {
  // A simulation gives way only now: a search that finds nothing leaves it running.
  'companion-paired': { follows: stopEngine, says: ({ usb }) => `Local companion paired / output disarmed${usb}` },
  'companion-left': { follows: stopEngine, says: () => 'Lighting companion disconnected / DMX output off' },
  'companion-lost': { follows: stopEngine, fails: () => 'Companion connection lost / lighting engine disabled' },
  'companion-refuses': { fails: ({ text }) => text },
  'pairing-failed': { fails: () => 'Companion pairing failed / output off' },
  'engine-started': {
    follows: ({ link }, { kind }) => kind === 'simulation' && link.disarm(),
    says: ({ kind }) =>
      kind === 'simulation' ? 'Simulation running / no physical DMX output' : 'Local companion engine active',
  },
  'companion-engine-stopped': { follows: ({ link }) => link.disarm() },
  'engine-failed': { follows: stopEngine, fails: ({ text }) => text },
  'engine-reported': { follows: (desk, { hand }) => desk.followHand(hand) },
  'command-refused': { follows: (desk, { text }) => desk.refusePress(text) },
};

function take<Type extends NewsType>(desk: LightingConsole, type: Type, news: News<Type>): void {
  const { follows, says, fails } = steps[type];
  follows?.(desk, news);
  if (says) desk.status.say(says(news));
  if (fails) desk.status.fail(fails(news));
}

const isOffered = ({ state }: Shell) => isTabShown(state.workspace, 'lighting');

/** Also behind a hidden tab, while there is something to play. */
export const needsCompanion = (shell: Shell, desk: LightingConsole): boolean => isOffered(shell) || desk.isInUse;

/**
 * What the console does by itself: it looks for the companion, runs the engine where it can run, turns output on when
 * all is ready, and saves on leaving. Console, engine and link only tell what happens to them; what follows stands here.
 */
export function keepLightsGoing(shell: Shell, services: Services, engines: Engines): () => void {
  const desk = engines.get(lightingConsole);
  const { engine, link, state } = desk;
  const kept = new KeptPlayback(services.storage, engines.get(storeWriter), shell.account.email);
  engine.lastPlayed ??= kept.read(state.get());

  let seen = { needed: false, enabled: false };
  const followNeed = (): void => {
    const before = seen;
    seen = { needed: needsCompanion(shell, desk), enabled: state.get().engineEnabled };
    if (before.needed && !seen.needed) link.drop();
    if ((seen.needed && !before.needed) || (seen.enabled && !before.enabled)) void link.connectCompanion();
    lightsAtStart.set(isOffered(shell) && state.get().outputWanted);
  };
  const tellShell = (): void => {
    const active = state.get().engineEnabled || link.status.get()?.armed === true;
    if (active !== shell.state.lighting.active) shell.run(setLightingActive, active);
  };

  let told = '';
  /** News once it comes on, and no longer than it is true. */
  const tellOutput = (): void => {
    const { show, outputWanted } = state.get();
    const { isOn, text } = outputNow(show, link.status.get(), outputWanted);
    if (text !== told && (isOn || desk.status.get().text === told)) desk.status.say(text);
    told = text;
  };

  const hear = (news: News | undefined) => news && take(desk, news.type, news);

  const ended = new AbortController();
  const { signal } = ended;
  // Not when it is merely hidden: the lights go on while the window is in the tray.
  for (const leaving of ['pagehide', HANDING_OVER]) window.addEventListener(leaving, () => link.drop(true), { signal });
  window.addEventListener('pagehide', desk.autosave.flush, { signal });
  document.addEventListener('visibilitychange', desk.autosave.flush, { signal });
  const endings = new Endings([
    () => ended.abort(),
    () => lightsAtStart.set(false),
    shell.watch(({ workspace }) => workspace.hiddenTabs, followNeed),
    ...[link.news, engine.news].map((news) => news.subscribe(() => hear(news.get()))),
    state.subscribe(() => {
      runEngine(desk);
      followNeed();
      tellShell();
      link.setWanted(desk.meansToPlay);
    }),
    link.status.subscribe(() => {
      runEngine(desk);
      followStatus(desk);
      tellShell();
      tickArming(desk);
      tellOutput();
      kept.note(engine.lastPlayed);
    }),
  ]);
  link.setWanted(desk.meansToPlay);
  followNeed();
  return endings.end;
}

/** The paired companion, if it can play this show. */
function playingCompanion({ link, show }: LightingConsole): CompanionClient | undefined {
  const { client } = link.state.get();
  const isPlayable = lightsWithNamedChoices(show).length === 0 && !manualPreviewOnly(show, link.status.get());
  return isPlayable ? client : undefined;
}

function runEngine(desk: LightingConsole): void {
  if (desk.state.get().engineEnabled) desk.engine.run(playingCompanion(desk));
  else desk.engine.stop();
}

function followStatus(desk: LightingConsole): void {
  const { engine, link } = desk;
  const status = link.status.get();
  const client = playingCompanion(desk);
  if (engine.kind.get() === 'companion' && status?.snapshot && !status.snapshot.error)
    engine.hear(client?.isOlder ? fromOlderCompanion(status.snapshot) : status.snapshot);

  if (desk.meansToPlay && client && isCompanionOutputReady(status)) desk.startEngine();
}

/** Only with a status in hand: in the middle of an edit, its commands aren't queued yet. */
function tickArming(desk: LightingConsole): void {
  const { engine, link, meansToPlay } = desk;
  const plays = engine.kind.get() === 'companion' && playingCompanion(desk)?.commandsPending === false;
  link.tick(meansToPlay && plays && isCompanionArmReady(link.status.get()));
}
