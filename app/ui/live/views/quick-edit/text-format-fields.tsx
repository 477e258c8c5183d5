/*
 * Sets the program's text format: bold, italic, capitals, alignment and size for the whole, plus a
 * font and a color for songs and for scripture. Values are read from `program.textFormat` and
 * written back one key at a time through `setTextFormat`, with no draft or confirming step
 * between. `Face` serves both kinds of text, told by its props which two keys to use.
 */
import { controlMappingProps } from '../../../control/model/control-mapping.ts';
import { Badge, Button, Choice, ColorField, Column, Row, Slider } from '../../../kit/index.ts';
import { textFonts } from '../../../program/model/text-format.ts';
import { setTextFormat } from '../../../program/operations/text-format.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';
import css from '../parts.module.css';

export function TextFormatFields() {
  const shell = useShell();
  // The toggles are worked out from the values of this render: with `bold` true the button is
  // bound to send false. Alignment goes between two values, and anything other than 'left' turns
  // to 'left'.
  const { bold, italic, uppercase, align, size } = useSelected(({ program }) => program.textFormat);
  return (
    <div className={css.foot}>
      <Column>
        <Row>
          <span className={css.hint}>Text style shows on Program at once</span>
          <Badge tone="live">LIVE</Badge>
        </Row>
        <Row>
          <Button title="Bold" pressed={bold} onClick={useRun(setTextFormat, 'bold', !bold)}>
            <b>B</b>
          </Button>
          <Button title="Italic" pressed={italic} onClick={useRun(setTextFormat, 'italic', !italic)}>
            <i>I</i>
          </Button>
          <Button title="Capitals" pressed={uppercase} onClick={useRun(setTextFormat, 'uppercase', !uppercase)}>
            AA
          </Button>
          <Button
            title="Left or centered"
            onClick={useRun(setTextFormat, 'align', align === 'left' ? 'center' : 'left')}
          >
            Align
          </Button>
          <Slider
            {...controlMappingProps('text-size')}
            grow
            label="Text size"
            aria-label="Text size"
            min={30}
            max={90}
            value={size}
            reading={size}
            onChange={({ target }) => shell.run(setTextFormat, 'size', target.valueAsNumber)}
          />
        </Row>
        <Row gap={12}>
          <Face of="Song" font="songFont" color="songColor" />
          <Face of="Scripture" font="scriptureFont" color="scriptureColor" />
        </Row>
      </Column>
    </div>
  );
}

type FaceProps = {
  readonly of: string;
  /**
   * Names a key of the text format, not a font: it both picks the value to show and tells the
   * operation what to write.
   */
  readonly font: 'songFont' | 'scriptureFont';
  /**
   * Must belong to the same kind of text as `font`; the type would also accept 'songFont' with
   * 'scriptureColor'.
   */
  readonly color: 'songColor' | 'scriptureColor';
};

function Face({ of, font, color }: FaceProps) {
  const shell = useShell();
  const format = useSelected(({ program }) => program.textFormat);
  return (
    <Row grow gap={4} style={{ alignItems: 'flex-end' }}>
      <Choice
        grow
        label={`${of} font`}
        of={textFonts}
        value={format[font]}
        onValue={(name) => shell.run(setTextFormat, font, name)}
      />
      <ColorField
        aria-label={`${of} text color`}
        title={`${of} text color`}
        value={format[color]}
        onChange={({ target }) => shell.run(setTextFormat, color, target.value)}
      />
    </Row>
  );
}
