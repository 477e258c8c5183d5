import { isOneOf } from '../../../shared/check.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { type MidiWorkspace, midiWorkspaces } from '../model/commands.ts';
import {
  isMidiParameterId,
  isRelative,
  midiInputKey,
  midiMappingFileText,
  type ProjectMidiBinding,
  parseProjectMidiMappings,
} from '../model/mapping-file.ts';
import { isMidiValue } from '../model/midi-message.ts';

/** A control that takes MIDI by an id of its own, whether it is on screen or not. */
export type StableMidiParameter = {
  readonly id: string;
  readonly workspace: MidiWorkspace;
  readonly kind: 'continuous' | 'trigger';
  readonly label: string;
  readonly min: number;
  readonly max: number;
  enabled(): boolean;
  apply(value: number): void;
};

export type MidiParameterRouteResult = {
  readonly parameter: string;
  readonly result: 'applied' | 'blocked' | 'missing' | 'failed';
};

type Message = Omit<ProjectMidiBinding, 'parameter' | 'mode'> & { readonly value: number };

const isSound = ({ id, workspace, kind, label, min, max }: StableMidiParameter): boolean =>
  isMidiParameterId(id) &&
  isOneOf(midiWorkspaces)(workspace) &&
  isOneOf(['continuous', 'trigger'])(kind) &&
  label.trim() !== '' &&
  label.length <= 160 &&
  [min, max].every(Number.isFinite) &&
  min < max;

/** Routes a message to the parameters that are bound to its exact input. Until it is enabled, nothing acts. */
export class MidiParameterRegistry {
  readonly #parameters = new Map<string, StableMidiParameter>();
  readonly #held = new Set<string>();
  #isActive = false;

  /** The returned function removes this registration only. */
  register(parameter: StableMidiParameter): () => void {
    const own = { ...parameter };
    refuseUnless(isSound(own) && !this.#parameters.has(own.id), 'Invalid or duplicate stable MIDI parameter');
    this.#parameters.set(own.id, own);
    return () => {
      if (this.#parameters.get(own.id) !== own) return;
      this.#parameters.delete(own.id);
      this.#held.clear();
    };
  }

  catalog(): readonly Omit<StableMidiParameter, 'enabled' | 'apply'>[] {
    return Array.from(this.#parameters.values(), ({ id, label, workspace, kind, min, max }) => ({
      id,
      label,
      workspace,
      kind,
      min,
      max,
    }));
  }

  enable(isActive: boolean): void {
    this.#isActive = isActive;
    this.#held.clear();
  }

  reset(): void {
    this.enable(false);
  }

  route(message: Message, bindings: readonly ProjectMidiBinding[]): readonly MidiParameterRouteResult[] {
    if (!this.#isActive) return [];
    refuseUnless(isMidiValue(message.value), 'Invalid MIDI value');
    return parseProjectMidiMappings(midiMappingFileText(bindings))
      .filter((binding) => midiInputKey(binding) === midiInputKey(message))
      .flatMap((binding) => {
        const result = this.#apply(binding, message.value);
        return result ? { parameter: binding.parameter, result } : [];
      });
  }

  #apply(binding: ProjectMidiBinding, value: number): MidiParameterRouteResult['result'] | undefined {
    const parameter = this.#parameters.get(binding.parameter);
    if (!parameter) return 'missing';
    if (isRelative(binding)) return 'blocked';
    const key = JSON.stringify(binding);
    const isDown = value >= (binding.kind === 'note' ? 1 : 64);
    const wasHeld = this.#held.delete(key);
    if (isDown) this.#held.add(key);
    const { kind, min, max } = parameter;
    if (kind === 'trigger' && (!isDown || wasHeld)) return undefined;
    try {
      if (!parameter.enabled()) return 'blocked';
      parameter.apply(kind === 'trigger' ? max : min + (value / 127) * (max - min));
      return 'applied';
    } catch {
      return 'failed';
    }
  }
}
