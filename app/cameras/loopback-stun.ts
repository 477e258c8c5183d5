import { createSocket } from 'node:dgram';

const HEADER = 20;
const [BINDING_REQUEST, BINDING_SUCCESS, XOR_MAPPED_ADDRESS, IPV4] = [0x0001, 0x0101, 0x0020, 0x0001];
const COOKIE = 0x2112a442;
const LOOPBACK = 0x7f000001;

/**
 * Tells a window its own address (RFC 5389). On a computer without a router the browser finds none by itself, and a shared
 * screen would never reach the projector.
 */
export function openLoopbackStun(port: number): void {
  const socket = createSocket('udp4').on('error', console.error);
  socket.on('message', (request, sender) => {
    if (request.length < HEADER || request.readUInt16BE(0) !== BINDING_REQUEST) return;
    const answer = Buffer.concat([request.subarray(0, HEADER), Buffer.alloc(12)]);
    answer.writeUInt16BE(BINDING_SUCCESS, 0);
    answer.writeUInt16BE(12, 2);
    answer.writeUInt16BE(XOR_MAPPED_ADDRESS, 20);
    answer.writeUInt16BE(8, 22);
    answer.writeUInt16BE(IPV4, 24);
    answer.writeUInt16BE(sender.port ^ (COOKIE >>> 16), 26);
    answer.writeUInt32BE(LOOPBACK ^ COOKIE, 28);
    socket.send(answer, sender.port, sender.address);
  });
  socket.bind(port, '127.0.0.1').unref();
}
