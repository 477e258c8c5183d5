import { Refusal } from '../../../shared/refusal.ts';
import { dividedSnapshot, type PartBytes, type Parts } from '../../shell/engine/snapshot-parts.ts';
import type { GlobalSnapshot } from '../../shell/model/global-snapshot.ts';
import { LONGEST_PROJECT, type ProjectFile, parseProjectFile, refuseLongProject } from '../model/project-file.ts';

/** A project as it is kept: what its snapshots share stands once, beside it. */
export type ProjectDocument = { readonly project: ProjectFile; readonly parts: Parts };

const checkLength = ({ project, parts }: ProjectDocument, length: number): void =>
  refuseLongProject(project, length, (snapshot: GlobalSnapshot) =>
    (snapshot.parts ?? []).reduce((sum, sha256) => sum + (parts.get(sha256)?.length ?? 0), 0),
  );

/** What a file holds. The parts are JSON already, and hardly anything is written out: this page runs the service. */
export function projectFileOf(document: ProjectDocument): Blob {
  const text = JSON.stringify(document.project);
  const parts = [...document.parts].flatMap(([sha256, bytes], index) => [`${index ? ',' : ''}"${sha256}":`, bytes]);
  const pieces = parts.length > 0 ? [text.slice(0, -1), ',"parts":{', ...parts, '}}'] : [text];
  const file = new Blob(pieces, { type: 'application/json' });
  checkLength(document, file.size);
  return file;
}

/** Reads a file of any version, and divides what earlier ones have written whole. It takes seconds: for a worker. */
export async function readProjectDocument(file: Blob, email: string): Promise<ProjectDocument> {
  if (file.size > LONGEST_PROJECT) throw new Refusal('Project exceeds 128 MB');
  const project = parseProjectFile(await file.text(), email);
  const parts = new Map<string, PartBytes>();
  const divide = async (whole: GlobalSnapshot): Promise<GlobalSnapshot> => {
    const divided = await dividedSnapshot(whole);
    for (const [sha256, bytes] of divided.parts) parts.set(sha256, bytes);
    return divided.snapshot;
  };
  const workspace = await divide(project.workspace);
  const snapshots: GlobalSnapshot[] = [];
  for (const snapshot of project.snapshots) snapshots.push(await divide(snapshot));
  const document = { project: { ...project, workspace, snapshots }, parts };
  checkLength(document, file.size);
  return document;
}
