import { BlockList, isIPv4, isIPv6 } from 'node:net';
import { networkInterfaces } from 'node:os';

function rangesOf(...ranges: readonly (readonly [string, number])[]): (address: string) => boolean {
  const list = new BlockList();
  for (const [start, bits] of ranges) list.addSubnet(start, bits, isIPv4(start) ? 'ipv4' : 'ipv6');
  return (address) => {
    // A listener for both families writes the older addresses in the newer form; a link-local one names its interface.
    const bare = address.replace(/^::ffff:(?=\d+\.)|%.*$/g, '');
    return isIPv4(bare) ? list.check(bare) : isIPv6(bare) && list.check(bare, 'ipv6');
  };
}

const isPrivate = rangesOf(['10.0.0.0', 8], ['172.16.0.0', 12], ['192.168.0.0', 16], ['fc00::', 7]);
const isLinkLocal = rangesOf(['169.254.0.0', 16], ['fe80::', 10]);
export const isLoopback = rangesOf(['127.0.0.0', 8], ['::1', 128]);

/** Anybody else has come through a port that the router forwards. */
export const isInBuilding = (address: string): boolean =>
  isPrivate(address) || isLinkLocal(address) || isLoopback(address);

/** Whose an address is: an IPv6 device chooses the second half of its own anew as often as it likes. */
export function deviceAt(address: string): string {
  if (!isIPv6(address) || address.startsWith('::ffff:')) return address;
  const [first = [], last = []] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const left = Array<string>(8 - first.length - last.length).fill('0');
  return [...first, ...left, ...last].slice(0, 4).join(':');
}

/** Of containers, virtual machines and tunnels: no phone is in those networks. */
const VIRTUAL = /^(docker|br-|veth|virbr|vboxnet|vmnet|lxc|lxd|cni|podman|u?tun|tap|wg|zt)/i;

/** This computer in the building's network. Nothing without one. */
export function addressInBuilding(interfaces = networkInterfaces()): string | undefined {
  const addresses = Object.entries(interfaces)
    .flatMap(([name, own = []]) => (VIRTUAL.test(name) ? [] : own))
    .map(({ address }) => address)
    .filter((address) => isIPv4(address));
  return addresses.find(isPrivate) ?? addresses.find(isLinkLocal);
}

/** A setting names an address with or without its scheme. */
export function addressOf(setting: string): URL | undefined {
  const written = setting.includes('://') ? setting : `https://${setting}`;
  return URL.canParse(written) ? new URL(written) : undefined;
}
