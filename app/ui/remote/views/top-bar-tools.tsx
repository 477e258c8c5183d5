import { Bot, Smartphone } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { AgentStatus } from '../../../shared/agent-control.ts';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { poll } from '../../../shared/waiting.ts';
import { lazyView } from '../../kit/lazy-view.ts';
import { Loading } from '../../kit/loading.tsx';
import { TopTool } from '../../shell/views/top-tool.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { remoteHost } from '../engine/remote-host.ts';

const RemoteDialog = lazyView(() => import('./remote-dialog.tsx'));
const AgentDialog = lazyView(() => import('./agent-dialog.tsx'));

const STATUS_MS = 2000;

export function TopBarTools() {
  const { bridge } = useServices();
  return (
    <>
      <RemoteHostPanel />
      {bridge && <AgentControlPanel bridge={bridge} />}
    </>
  );
}

function RemoteHostPanel() {
  const { session, devices } = useSignal(useEngine(remoteHost).state);
  const [open, setOpen] = useState(false);
  return (
    <>
      <TopTool
        sign={Smartphone}
        words="Remote"
        state={session && devices.filter(({ approved }) => approved).length}
        onClick={() => setOpen(true)}
      />
      <Loading>{open && <RemoteDialog onClose={() => setOpen(false)} />}</Loading>
    </>
  );
}

function AgentControlPanel({ bridge }: { readonly bridge: DesktopBridge }) {
  const [open, setOpen] = useState(false);
  const [status, setStatus] = useState<AgentStatus>();
  useEffect(() => {
    const look = () => bridge.agents({ op: 'status' }).then(setStatus, () => {});
    if (open) return poll(STATUS_MS, look);
    void look();
  }, [bridge, open]);
  return (
    <>
      <TopTool sign={Bot} words="AI Agent Control" state={status?.enabled && 'On'} onClick={() => setOpen(true)} />
      <Loading>
        {open && <AgentDialog bridge={bridge} status={status} onStatus={setStatus} onClose={() => setOpen(false)} />}
      </Loading>
    </>
  );
}
