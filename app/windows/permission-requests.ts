import type { Handler } from '../bridge/bridge-server.ts';
import { asRecord } from '../shared/record.ts';
import type { PermissionPolicy } from './permissions.ts';

export function permissionRequests(permissions: PermissionPolicy): Handler {
  return (request, window) => {
    const { kind, mediaTypes: named } = asRecord(request);
    const mediaTypes = (['audio', 'video'] as const).filter((type) => Array.isArray(named) && named.includes(type));
    return permissions.request(window.url, { kind: String(kind), mediaTypes });
  };
}
