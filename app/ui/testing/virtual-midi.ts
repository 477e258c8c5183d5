import type { MidiAccess, MidiEvent, MidiInput, MidiOutput, MidiPort } from '../shell/engine/midi-access.ts';

export type VirtualController = {
  /** Sends these bytes to the computer. */
  play(...data: number[]): void;
  /** What its lamps and motor faders were sent. */
  readonly received: number[][];
  isBroken: boolean;
  plug(): void;
  unplug(): void;
};

/**
 * A computer's MIDI system with controllers to plug in. As in a browser, every access has events of its own.
 * It uses nothing from outside itself, so that its text can be run in the page of the real program.
 */
export function virtualMidi() {
  type Device = { readonly name: string; readonly wire: EventTarget; readonly controller: VirtualController };
  const states = new Map<Device, MidiPort['state']>();
  const system = new EventTarget();

  function portOf(device: Device, sysex: boolean): MidiInput & MidiOutput {
    const { name, wire, controller } = device;
    return {
      id: `port-${name}`,
      name,
      manufacturer: null,
      get state() {
        return states.get(device) ?? 'disconnected';
      },
      addEventListener(type, listener: (event: MidiEvent) => void, until) {
        const pass = (data: number[]) => (sysex || data[0] !== 0xf0) && listener({ data });
        wire.addEventListener(type, (event) => event instanceof MessageEvent && pass(event.data), until);
      },
      send(data) {
        if (controller.isBroken) throw new Error('The port refuses');
        controller.received.push(data);
      },
    };
  }

  async function request({ sysex } = { sysex: false }): Promise<MidiAccess> {
    const known = new Map<Device, MidiInput & MidiOutput>();
    const ports = {
      values() {
        for (const device of states.keys()) if (!known.has(device)) known.set(device, portOf(device, sysex));
        return known.values();
      },
    };
    return {
      sysexEnabled: sysex,
      inputs: ports,
      outputs: ports,
      addEventListener: system.addEventListener.bind(system),
    };
  }

  function plug(name: string): VirtualController {
    const wire = new EventTarget();
    const become = (state: MidiPort['state']) => () => {
      states.set(device, state);
      system.dispatchEvent(new Event('statechange'));
    };
    const controller: VirtualController = {
      play: (...data) => wire.dispatchEvent(new MessageEvent('midimessage', { data })),
      received: [],
      isBroken: false,
      plug: become('connected'),
      unplug: become('disconnected'),
    };
    const device = { name, wire, controller };
    controller.plug();
    return controller;
  }

  return { request, plug };
}
