/*
 * A mixer for the thumb: one strip per channel, with the monitor and master faders kept in the
 * foot. The chosen section is this phone's own state and only decides whether a channel's fader
 * sets its level or its pan; solo and mute stay in reach in both. Levels, pans and switches are
 * shown from the computer's view and changed by commands, with the fader holding its own value
 * while it is being moved.
 */
import { useState } from 'react';
import type { RemoteItem } from '../../../../shared/remote-state.ts';
import { decibels, panReading } from '../../../mixer/model/readings.ts';
import { Sections, Sheet, Strip } from './parts.tsx';
import { Press } from './press.tsx';
import { ThumbFader } from './thumb-fader.tsx';
import type { AreaProps } from './use-paired.ts';

const sections = ['Levels', 'Pan'] as const;
/**
 * Shared by the channel, monitor and master faders so that they have the same scale. The top is
 * 1.25, above the fader's default of 1; the bottom of 0 and the step of 0.01 are the defaults.
 */
const level = { max: 1.25, reading: decibels };

export function SoundTab({ view: { items, master, monitor, muted } }: AreaProps) {
  // The section is also part of each channel's key below. Changing it mounts new faders, so a
  // level that a fader still holds as its own never appears as a pan.
  const [section, setSection] = useState<(typeof sections)[number]>('Levels');
  // Lights the clear key and also enables it: without a solo its command is undefined, and Press
  // disables a control that has none.
  const isAnySolo = items.some(({ solo }) => solo);
  return (
    <Sheet
      head={
        <Strip>
          <Sections names={sections} value={section} onValue={setSection} />
          <Press pressed={isAnySolo} command={isAnySolo ? { type: 'audio.solo.clear' } : undefined}>
            Clear solos
          </Press>
        </Strip>
      }
      foot={
        <>
          <ThumbFader
            {...level}
            label="Monitor"
            value={monitor}
            command={(value) => ({ type: 'audio.monitor', value })}
          />
          <Strip>
            <ThumbFader
              {...level}
              label="Master"
              value={master}
              command={(value) => ({ type: 'audio.master', value })}
            />
            <Press
              tone="mute"
              aria-label="Mute master"
              pressed={muted}
              command={{ type: 'audio.master.mute', value: !muted }}
            >
              Mute
            </Press>
          </Strip>
        </>
      }
    >
      {items.map((channel) => (
        <Channel key={`${section} ${channel.id}`} channel={channel} pans={section === 'Pan'} />
      ))}
    </Sheet>
  );
}

function Channel({ channel, pans }: { readonly channel: RemoteItem; readonly pans: boolean }) {
  // Solo and mute send the state wanted, the opposite of the one shown, and not a bare toggle. Pan
  // runs from -1 to the fader's default top of 1, so a missing pan, shown as 0, sits in the
  // middle, while a missing level sits at the bottom.
  const { id, name, value, pan, solo, muted } = channel;
  return (
    <Strip>
      {pans ? (
        <ThumbFader
          label={name}
          min={-1}
          step={0.02}
          reading={panReading}
          value={pan}
          command={(value) => ({ type: 'audio.pan', id, value })}
        />
      ) : (
        <ThumbFader {...level} label={name} value={value} command={(value) => ({ type: 'audio.fader', id, value })} />
      )}
      <Press icon aria-label={`Solo ${name}`} pressed={solo} command={{ type: 'audio.solo', id, value: !solo }}>
        S
      </Press>
      <Press
        icon
        tone="mute"
        aria-label={`Mute ${name}`}
        pressed={muted}
        command={{ type: 'audio.mute', id, value: !muted }}
      >
        M
      </Press>
    </Strip>
  );
}
