import { askForNumber, tellAbout } from '../../kit/index.ts';
import { buildControlMenu } from '../engine/control-menu.ts';
import { controlAround } from '../engine/controls.ts';
import type { ControlMenu } from '../model/context-menu.ts';
import { useEngines } from './use-engine.ts';
import { useShell } from './use-shell.ts';

/** The menu of the control at an element: its own entries, or none of them, and then what the areas add. */
export function useControlMenu(): (element: Element, own?: boolean) => ControlMenu | undefined {
  const shell = useShell();
  const engines = useEngines();
  return (element, own = true) => {
    const control = controlAround(element);
    const menu = buildControlMenu(element, { askForNumber, tellAbout });
    if (!control || !menu || menu.native) return menu;
    return engines.areas.reduce<ControlMenu>(
      (soFar, area) => area.controlMenu?.(soFar, control, shell, engines) ?? soFar,
      own ? menu : { ...menu, actions: [] },
    );
  };
}
