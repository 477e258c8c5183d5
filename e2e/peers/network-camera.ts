import { writeFileSync } from 'node:fs';
import type { Server } from 'node:net';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { cameraLogin, OnvifCamera, probeMatch } from '../../app/cameras/testing/onvif-camera.ts';
import type { Namespace } from './network.ts';
import { Peer } from './peer.ts';

const script = fileURLToPath(new URL('rtsp-camera.py', import.meta.url));

/** GStreamer's RTSP server, with a green picture: on this computer, or at a camera's port in a namespace. */
export async function openRtspServer(space?: Namespace) {
  const peer = new Peer('rtsp');
  const command = ['/usr/bin/python3', script, space?.address ?? '127.0.0.1', space ? '8554' : '0'] as const;
  await peer.start(space?.enter(command) ?? command, {
    env: { CAMERA_USER: cameraLogin.username, CAMERA_PASSWORD: cameraLogin.password },
    isReady: () => /port \d+\n/.test(peer.log),
  });
  return { port: Number(peer.log.match(/port (\d+)/)?.[1]), close: () => peer.close() };
}

/** Lets a server of this process answer at a port in the namespace. */
export async function serveIn(space: Namespace, port: number, server: Server): Promise<Peer> {
  const peer = new Peer('port');
  const socket = join(peer.folder, 'socket');
  server.listen(socket).unref();
  await peer.start(space.enter(['socat', '-dd', `TCP4-LISTEN:${port},fork,reuseaddr`, `UNIX-CONNECT:${socket}`]), {
    isReady: () => peer.log.includes('listening'),
  });
  return peer;
}

/** A whole camera on the venue's network: it answers searches, moves, and sends video. */
export async function openNetworkCamera(space: Namespace) {
  const onvif = new OnvifCamera();
  const search = new Peer('search');
  writeFileSync(join(search.folder, 'answer'), probeMatch);
  const group = 'UDP4-RECVFROM:3702,ip-add-membership=239.255.255.250:eth0,fork';
  const [control, video] = await Promise.all([
    serveIn(space, 80, onvif.server),
    openRtspServer(space),
    search.start(space.enter(['socat', '-dd', group, 'OPEN:answer,rdonly!!OPEN:/dev/null']), {
      isReady: () => search.log.includes('receiving'),
    }),
  ]);
  const address = (change: string) => space.run('ip', 'address', change, `${space.address}/24`, 'dev', 'eth0');
  return {
    onvif,
    /** Behind a switch: the booth's own link stays up, and hears nothing. */
    pull: () => address('delete'),
    plug: () => address('add'),
    close: async () => void (await Promise.all([control.close(), video.close(), search.close()])),
  };
}
