import { PictureInPicture2, SquareArrowOutUpRight, X } from 'lucide-react';
import { type PointerEvent, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { clamp } from '../../../shared/clamp.ts';
import { holdPointer } from '../../kit/hold-pointer.ts';
import { Button, Icon, Panel } from '../../kit/index.ts';
import { HoldingPage } from '../../kit/own-document.ts';
import { elementOf } from '../engine/controls.ts';
import { openToolPopup, type ToolPopup } from '../engine/tool-popup.ts';
import { workspaceUndo } from '../engine/workspace-undo.ts';
import css from './audio-tool-window.module.css';
import { useEngine } from './use-engine.ts';
import { useShell } from './use-shell.ts';

/** So much of the heading stays in the window, to pull it back by. */
const GRIP = 80;

let toolWindowZCounter = 500;

type AudioToolWindowProps = {
  readonly title: string;
  readonly kind: 'recorder' | 'builtin' | 'fx';
  readonly onClose: () => void;
  /** It keeps what was typed into it. */
  readonly hidden?: boolean;
  /** Stands where it is written, instead of floating. */
  readonly docked?: boolean;
  /** Pixels, while it floats. Without a height it is as high as its content. */
  readonly width?: number;
  readonly height?: number;
  /** Stands in the heading. */
  readonly tools?: ReactNode;
  readonly children: ReactNode;
};

/** A tool that floats over the workspace or moves into a window of its own, and is the same living view in both. */
export function AudioToolWindow(props: AudioToolWindowProps) {
  const { title, kind, onClose, hidden = false, docked = false, width = 720, height, tools, children } = props;
  const shell = useShell();
  const undo = useEngine(workspaceUndo);
  const instance = useId().replaceAll(/[^\w-]/g, '');
  // React draws into this element wherever it stands, and hears its events there.
  const [holder] = useState(() => Object.assign(document.createElement('div'), { className: css.holder }));
  const home = useRef<HTMLDivElement>(null);
  const [popup, setPopup] = useState<ToolPopup>();
  const [place, setPlace] = useState({ x: 80, y: 100 });
  const raise = () => holder.style.setProperty('--stacked', String(++toolWindowZCounter));

  useLayoutEffect(() => {
    if (hidden) return setPopup(undefined);
    (popup?.window.document.body ?? (docked ? home.current : document.body))?.append(holder);
    holder.style.setProperty('--stacked', String(++toolWindowZCounter));
    return () => void document.adoptNode(holder);
  }, [holder, hidden, docked, popup]);

  // Also when its workspace leaves the front.
  useLayoutEffect(
    () => () => {
      popup?.close();
      setPopup((current) => (current === popup ? undefined : current));
    },
    [popup],
  );

  const popOut = () => {
    const onGone = () => {
      document.adoptNode(holder);
      setPopup(undefined);
    };
    const name = `corvellan-audio-${kind === 'fx' ? `fx-${instance}` : kind}`;
    setPopup(openToolPopup(shell, undo, { name, title, onGone }));
  };

  const drag = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0 || elementOf(press.target)?.closest('button, input, select')) return;
    holdPointer(press.currentTarget, press, {
      move: ({ clientX, clientY }) =>
        setPlace({
          x: clamp(place.x + clientX - press.clientX, 0, innerWidth - GRIP),
          y: clamp(place.y + clientY - press.clientY, 0, innerHeight - GRIP),
        }),
      giveBack: () => setPlace(place),
    });
  };

  const floats = !popup && !docked;
  const move = popup ? 'Dock window' : 'Move to another screen';
  const maxHeight = `max(240px, 100vh - ${place.y + 8}px)`;
  const tool = (
    <div
      className={floats ? css.floating : css.filling}
      style={floats ? { left: place.x, top: place.y, width, height, maxHeight } : undefined}
      data-midi-scope={`audio-tool:${title}`}
      onPointerDownCapture={raise}
    >
      <Panel
        title={title}
        aria-label={title}
        onGrab={floats ? drag : undefined}
        tools={
          <>
            {tools}
            <Button tone="quiet" onClick={popup ? () => setPopup(undefined) : popOut}>
              <Icon of={popup ? PictureInPicture2 : SquareArrowOutUpRight} />
              {move}
            </Button>
            <Button tone="quiet" icon title="Close" aria-label="Close" onClick={onClose}>
              <Icon of={X} />
            </Button>
          </>
        }
      >
        {children}
      </Panel>
    </div>
  );
  return (
    <>
      {docked && <div ref={home} className={css.holder} />}
      <HoldingPage value={popup?.window.document ?? document}>{createPortal(tool, holder)}</HoldingPage>
    </>
  );
}
