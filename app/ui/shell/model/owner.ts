/** The account's e-mail as records name their owner by it. */
export function normalizeOwner(email: string): string {
  return email.trim().toLowerCase();
}

/** Between an account and one of its projects, where a snapshot belongs to both. */
export const PROJECT_SCOPE = '::project::';

/** Who owns the snapshots inside a project file; without a project, the account itself. */
export function projectSnapshotOwner(email: string, projectId: string): string {
  const owner = normalizeOwner(email);
  return projectId ? `${owner}${PROJECT_SCOPE}${projectId}` : owner;
}
