import { Button, Column, Disclosure, Grid, Row, Tile } from '../../kit/index.ts';
import { outputWindows } from '../../outputs/engine/output-windows.ts';
import { displayIdFor, displayLabel } from '../../outputs/model/displays.ts';
import { outputFeedLabel } from '../../outputs/model/feed.ts';
import { programWindowLink } from '../../outputs/model/links.ts';
import { programDisplay } from '../../outputs/model/program-display.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import css from './parts.module.css';

/** Which display Program goes to, and a window for each output. */
export function OutputRouting() {
  const windows = useEngine(outputWindows);
  const outputs = useSelected((state) => state.outputs);
  const { channels, displays } = outputs;
  const chosen = programDisplay(outputs);
  const openLink = () => window.open(programWindowLink(window.location.href, Date.now()), '_blank');
  return (
    <Disclosure aria-label="Program monitor routing" title="Program Output" state={chosen?.label ?? 'Display 2'}>
      <Column gap={8}>
        <Row wrap>
          <Button title="Look for displays again" onClick={() => void windows.detectDisplays()}>
            Detect
          </Button>
          <Button onClick={openLink}>Open Program Link</Button>
          <Button onClick={() => void windows.openAllOutputs()}>Open All Outputs</Button>
        </Row>
        <Grid least={216}>
          {channels.map((channel) => (
            <Tile
              key={channel.id}
              title={channel.label}
              detail={`${outputFeedLabel(channel.feed)} / Open output`}
              onClick={() => void windows.openOutputChannelWindow(channel)}
            />
          ))}
          {displays.map((display, index) => (
            <Tile
              key={displayIdFor(display, index)}
              title={displayLabel(display, index)}
              detail={`${display.width} x ${display.height} / ${display.isPrimary ? 'Console' : 'Output'}`}
              chosen={index === chosen?.index}
              onClick={() => void windows.chooseProgramDisplay(index)}
            />
          ))}
        </Grid>
        {displays.length === 1 && (
          <p className={css.hint}>Display 2 is selected automatically as soon as the browser can see it.</p>
        )}
      </Column>
    </Disclosure>
  );
}
