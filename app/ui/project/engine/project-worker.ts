import { Refusal } from '../../../shared/refusal.ts';
import { readProjectDocument } from './project-document.ts';

self.onmessage = ({ data: { file, email } }: MessageEvent<{ file: Blob; email: string }>) =>
  readProjectDocument(file, email).then(
    (document) => {
      const transfer = [...document.parts.values()].map(({ buffer }) => buffer);
      self.postMessage({ document }, { transfer });
    },
    (problem) => self.postMessage({ refusal: problem instanceof Refusal ? problem.message : undefined }),
  );
