/*
 * Edits a cue's link to a lighting scene as a controlled form. It keeps no state: the raw link is
 * read afresh on each render, and each edit sends a whole new link, or undefined for none, to
 * `onChange`. The fields for scene, policy and fade appear only while there is a link.
 */
import { isNumber, isText } from '../../../../shared/check.ts';
import type { LightingScene } from '../../../../shared/lighting/show.ts';
import { asRecord, type Loose } from '../../../../shared/record.ts';
import { CheckBox, Choice, NumberField, Row } from '../../../kit/index.ts';

type CueLinkFieldsProps = {
  /** As the cue holds it: a bad one must be shown too, so that it can be mended. */
  readonly link: unknown;
  readonly scenes: readonly LightingScene[];
  /**
   * Undefined takes the link away; anything else replaces it whole.
   */
  readonly onChange: (link: Loose | undefined) => void;
};

export function CueLinkFields({ link, scenes, onChange }: CueLinkFieldsProps) {
  // Split off so that clearing the override can send the link without the key, since a present
  // `fadeMs` is what ticks the box.
  const { fadeMs, ...unfaded } = asRecord(link);
  // An id that is not text becomes '' and asks to choose a scene; text that matches no scene is
  // kept and named as missing.
  const sceneId = isText(unfaded.lightingSceneId) ? unfaded.lightingSceneId : '';
  // Needed only for the fade that a new override starts from; without a scene that is 1500 ms.
  const scene = scenes.find(({ id }) => id === sceneId);
  // Starts from the full link, `fadeMs` included, so choosing another scene keeps an override of,
  // say, 2000 ms, and fields not shown here survive.
  const change = (part: Loose) => onChange({ ...asRecord(link), ...part });
  const newLink = { version: 1, lightingSceneId: scenes[0]?.id ?? '', missingLighting: 'stop' };
  return (
    <>
      <CheckBox
        label="Link lighting scene"
        checked={link !== undefined}
        onChange={({ target }) => onChange(target.checked ? newLink : undefined)}
      />
      {link !== undefined && (
        <>
          <Row>
            <Choice
              grow
              label="Lighting scene"
              aria-label="Rehearsal lighting scene"
              of={scenes.map(({ id, name }) => [id, name] as const)}
              value={sceneId}
              missing={sceneId ? 'Missing scene' : 'Choose scene'}
              onValue={(lightingSceneId) => change({ lightingSceneId })}
            />
            <Choice
              grow
              label="Missing lighting"
              aria-label="Missing lighting policy"
              of={[
                ['stop', 'Stop cue'],
                ['presentation-only', 'Continue presentation only'],
              ]}
              value={String(unfaded.missingLighting)}
              missing="Choose policy"
              onValue={(missingLighting) => change({ missingLighting })}
            />
          </Row>
          <Row style={{ alignItems: 'end' }}>
            <CheckBox
              grow
              label="Override fade"
              checked={fadeMs !== undefined}
              onChange={({ target }) =>
                target.checked ? change({ fadeMs: scene?.fadeMs ?? 1500 }) : onChange(unfaded)
              }
            />
            {fadeMs !== undefined && (
              <NumberField
                grow
                label="Fade (seconds)"
                aria-label="Rehearsal fade seconds"
                min={0}
                max={60}
                step={0.1}
                value={isNumber(fadeMs) ? fadeMs / 1000 : null}
                onValue={(seconds) => change({ fadeMs: Math.round(seconds * 1000) })}
              />
            )}
          </Row>
        </>
      )}
    </>
  );
}
