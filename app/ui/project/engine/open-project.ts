import { Refusal } from '../../../shared/refusal.ts';
import type { ProjectDocument } from './project-document.ts';

/** In a worker that lives for this one file: the lyrics must step while it is read. */
export function openProjectDocument(file: Blob, email: string): Promise<ProjectDocument> {
  const worker = new Worker(new URL('./project-worker.ts', import.meta.url), { type: 'module' });
  const fail = (sentence = 'The project could not be read') => new Refusal(sentence);
  return new Promise<ProjectDocument>((resolve, reject) => {
    worker.onmessage = ({ data }) => ('document' in data ? resolve(data.document) : reject(fail(data.refusal)));
    worker.onerror = () => reject(fail());
    worker.postMessage({ file, email });
  }).finally(() => worker.terminate());
}
