import { OutputPanel } from './output-panel.tsx';

export default function LibraryOutput() {
  return <OutputPanel inLibrary />;
}
