/*
 * Draws the form for describing media and the action that fits it. The inputs write to the shared
 * library state, and the actions take the prompt from there, receiving only `isBlank` as a prop. A
 * video request leads to a notice; otherwise the provider key decides between `Generation`, which
 * asks the media generator, and `WithoutProvider`, which builds a layer from the prompt.
 */
import { Film, Image, type LucideIcon, Wallpaper, Wind } from 'lucide-react';
import { buildLayerFromPrompt } from '../../compositor/operations/add-layers.ts';
import { Badge, Button, Choice, Icon, Notice, Panel, Row, StatusLine, TextArea } from '../../kit/index.ts';
import { changeRequest } from '../../library/operations/change-request.ts';
import { changeWorkspace } from '../../shell/operations/workspace.ts';
import { useSettings } from '../../shell/views/settings.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { mediaGenerator } from '../engine/media-generator.ts';
import { type MediaKind, mediaKinds, sizesOf, videoLengths } from '../model/request.ts';
import { chooseMediaKind } from '../operations/request.ts';
import { Jobs } from './jobs.tsx';
import { OutputNotes } from './output-notes.tsx';
import css from './studio.module.css';

/**
 * A full record, so a new kind of media doesn't compile without an icon.
 */
const icons: Readonly<Record<MediaKind, LucideIcon>> = {
  image: Image,
  background: Wallpaper,
  animation: Wind,
  video: Film,
};

/**
 * The kind goes through `chooseMediaKind` and not `changeRequest`, because the size has to change
 * with it: going from a square image at 1024x1024 to video sets 1280x720, which `sizesOf` then
 * offers. The other inputs change one field each.
 */
export function Generator() {
  const shell = useShell();
  const { aiKind, aiPrompt, aiStyle, aiSize, aiVideoDuration } = useSelected((state) => state.library);
  const { aiBusy } = useSelected((state) => state.aiStudio);
  const { hasAiKey } = useSettings();
  // Picks a component, not an element. `useEngine(mediaGenerator)` is called inside `Generation`,
  // so without a key this form never asks for that engine.
  const Action = hasAiKey ? Generation : WithoutProvider;
  return (
    <Panel
      overline="AI Studio"
      title="Generate Media From Prompts"
      tools={hasAiKey && <Badge>{aiBusy ? 'Working' : 'Ready'}</Badge>}
    >
      <div className={css.form}>
        <fieldset aria-label="Kind of media" className={css.kinds}>
          {mediaKinds.map((kind) => (
            <Button key={kind} size="large" pressed={kind === aiKind} onClick={() => shell.run(chooseMediaKind, kind)}>
              <Icon of={icons[kind]} />
              {kind}
            </Button>
          ))}
        </fieldset>
        <TextArea
          label="Prompt"
          rows={3}
          grow
          placeholder="Example: warm cinematic worship background with soft stained glass light, gold dust, space for lyrics, 16:9 broadcast"
          value={aiPrompt}
          onChange={({ target }) => shell.run(changeRequest, { aiPrompt: target.value })}
        />
        <TextArea
          label="Style"
          rows={2}
          placeholder="Style, lighting, camera, mood, brand notes"
          value={aiStyle}
          onChange={({ target }) => shell.run(changeRequest, { aiStyle: target.value })}
        />
        <div className={css.formats}>
          <Choice
            label="Size"
            of={sizesOf(aiKind)}
            value={aiSize}
            onValue={(size) => shell.run(changeRequest, { aiSize: size })}
          />
          {aiKind === 'video' && (
            <Choice
              label="Length"
              of={videoLengths.map((seconds) => [seconds, `${seconds} seconds`] as const)}
              value={aiVideoDuration}
              onValue={(seconds) => shell.run(changeRequest, { aiVideoDuration: seconds })}
            />
          )}
        </div>
        {aiKind === 'video' ? <NoVideo /> : <Action isBlank={aiPrompt.trim() === ''} />}
        <Jobs />
      </div>
      <OutputNotes />
    </Panel>
  );
}

/**
 * Stands in for both actions when the kind is video, whether or not there is a key. Its button is
 * permanently disabled and has no handler.
 */
function NoVideo() {
  return (
    <>
      <Row>
        <Button tone="primary" size="large" disabled>
          Video creation unavailable
        </Button>
      </Row>
      <Notice>
        Video creation needs a supported provider. Shared motion backgrounds are in Live, under “Shared Gallery”; or
        import an existing video.
      </Notice>
    </>
  );
}

/**
 * Worked out from the trimmed prompt, so one of only spaces counts as blank and disables either
 * action.
 */
type ActionProps = { readonly isBlank: boolean };

/**
 * The promise of `generateAiMedia` is dropped on purpose: progress and failure come back through
 * `aiStatus` and `hasFailed` in the shared state. The button is disabled while busy, so a second
 * click can't start another generation.
 */
function Generation({ isBlank }: ActionProps) {
  const generator = useEngine(mediaGenerator);
  const { aiBusy, aiStatus, hasFailed } = useSelected((state) => state.aiStudio);
  // Used only when nothing has failed; a failure takes precedence even while the generator is
  // busy.
  const tone = aiBusy ? 'working' : 'news';
  return (
    <>
      <Row>
        <Button
          tone="primary"
          size="large"
          disabled={aiBusy || isBlank}
          onClick={() => void generator.generateAiMedia()}
        >
          {aiBusy ? 'Generating' : 'Generate'}
        </Button>
      </Row>
      <div className={css.status}>
        <StatusLine tone={hasFailed ? 'failure' : tone}>{aiStatus}</StatusLine>
      </div>
    </>
  );
}

/** Without a generator the words still make a layer, from the shipped catalogues. */
function WithoutProvider({ isBlank }: ActionProps) {
  const shell = useShell();
  // Runs two operations in turn: the first brings the compositor to the front, the second adds the
  // layer there. The prompt isn't passed, since each keystroke has already put it into the shared
  // state. `shell.account` is read at the click, not when the button was drawn.
  const build = (): void => {
    shell.run((state) => changeWorkspace(state, { active: 'compositor' }));
    shell.run(buildLayerFromPrompt, shell.account);
  };
  return (
    <>
      <Row>
        <Button tone="primary" size="large" disabled={isBlank} onClick={build}>
          Create From Prompt
        </Button>
      </Row>
      <Notice>
        No media generator is connected: the prompt builds a layer from the built-in designs. To connect one, start the
        program with your provider’s key in CORVELLAN_AI_KEY.
      </Notice>
    </>
  );
}
