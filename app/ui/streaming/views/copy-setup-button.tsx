/*
 * Draws a button that copies the encoder setup text and then tells the outcome through the
 * streaming status. The text is built from the shell's state at the click, so it holds the
 * settings of that moment.
 */
import { Button } from '../../kit/index.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { encoderSetupText } from '../model/setup-text.ts';
import { streamSourceLabel } from '../model/stream-picture.ts';
import { changeStreaming } from '../operations/change-streaming.ts';

export function CopySetupButton({ children }: { readonly children: string }) {
  const shell = useShell();
  async function copyEncoderSetup(): Promise<void> {
    try {
      // Awaited, so that "copied" is told after the browser has taken the text; a refusal lands in
      // the catch.
      await navigator.clipboard.writeText(encoderSetupText(shell.state.streaming, streamSourceLabel(shell.state)));
      shell.run(changeStreaming, { status: 'Encoder setup copied' });
    } catch {
      shell.run(changeStreaming, { status: 'Copy blocked by browser permissions' });
    }
  }
  return (
    <Button title="For another encoder. The text holds the stream keys." onClick={copyEncoderSetup}>
      {children}
    </Button>
  );
}
