/*
 * Reads a plug-in's parameters over the bridge and shows them as sliders. A turned slider moves at
 * once, the value is sent through `knobTurner`, and the answer brings the new text for the
 * reading. Failed reads and failed changes share one status line.
 */
import { useEffect, useMemo, useState } from 'react';
import type { Vst3Parameter } from '../../../shared/vst3-request.ts';
import { Slider, Spinner, StatusLine } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { knobTurner } from '../engine/knob-turner.ts';
import type { Vst3Rack } from '../engine/vst3-rack.ts';
import css from './plugins.module.css';
import { usePlugins } from './use-rack.ts';

type PluginParametersProps = { readonly rack: Vst3Rack; readonly chainId: string; readonly index: number };

/** A slider for each parameter: for a plug-in without an editor, for the keys, and for a MIDI controller. */
export function PluginParameters({ rack, chainId: chain, index }: PluginParametersProps) {
  const { bridge } = rack.library;
  const { list, process } = usePlugins(rack, chain);
  const insert = list[index];
  // Undefined until a first read succeeds, which is what the spinner waits for. An empty list
  // counts as read and simply shows no sliders.
  const [parameters, setParameters] = useState<readonly Vst3Parameter[]>();
  const status = useStatus();
  const hasFailed = useSignal(status).tone === 'failure';

  // Again whenever its settings were stored: its editor may have moved them.
  useEffect(() => {
    if (!process || !insert) return;
    // An answer may arrive after the chain, the index or the insert has changed. The cleanup
    // clears this flag, so a late list or failure cannot overwrite the newer one.
    let isCurrent = true;
    bridge?.({ op: 'parameters', chain, index }).then(
      (found) => isCurrent && setParameters(found),
      (failure) => isCurrent && status.fail(failure, 'The parameters could not be read'),
    );
    return () => {
      isCurrent = false;
      status.say('');
    };
  }, [bridge, chain, index, process, insert, status]);

  // The memo keeps one `knobTurner` over the renders that each turn causes; it is made anew only
  // when something it sends to changes.
  const turn = useMemo(() => {
    // Changes one parameter by its id and leaves a list that has not been read yet undefined.
    const show = (id: number, change: Partial<Vst3Parameter>) =>
      setParameters((all) => all?.map((one) => (one.id === id ? { ...one, ...change } : one)));
    // The rack hears of the edit before the request goes out. A refused request is reported on the
    // status line here, so it does not reject the function given to `knobTurner`.
    const send = knobTurner(async (parameter, value) => {
      rack.noteEdit(chain);
      await bridge?.({ op: 'parameter', chain, index, parameter, value }).then(
        (text) => {
          show(parameter, { text });
          status.say('');
        },
        (failure) => status.fail(failure, 'The parameter could not be changed'),
      );
    });
    // The value is shown before it is sent, so the slider does not wait for the bridge. Its text
    // stays the old one until the answer comes.
    return (id: number, value: number) => {
      show(id, { value });
      send(id, value);
    };
  }, [rack, bridge, chain, index, status]);

  return (
    <>
      <StatusLine of={status} />
      {process && !parameters && !hasFailed && <Spinner>Loading effect controls…</Spinner>}
      <div className={css.parameters}>
        {parameters?.map(({ id, name, value, text, readonly }) => (
          <Slider
            key={id}
            label={name}
            aria-label={name}
            aria-valuetext={text}
            reading={text}
            max={1}
            step={0.001}
            value={value}
            disabled={readonly}
            onChange={({ target }) => turn(id, target.valueAsNumber)}
          />
        ))}
      </div>
    </>
  );
}
