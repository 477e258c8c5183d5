/*
 * Works out one graded colour. The primaries go first, channel by channel, then the luma and
 * channel curves; the hue and saturation curves act on hue, saturation and value, and strength
 * blends the result with the colour given. The curves are read from a table sampled beforehand,
 * which has to belong to the same grade.
 */
import { type ColorGrade, clampGradeValue as unit } from './color-grade.ts';
import { CURVE_COLUMNS, type GradeCurveKey, type GradeCurveTable, gradeCurveKeys } from './grade-curves.ts';
import { eachChannel, type Rgb } from './rgb.ts';

const turn = (hue: number): number => hue - Math.floor(hue);

/** One colour through a grade. `engine/grade-shader.ts` does the same for a picture, and a test holds the two together. */
export function gradeColor(grade: ColorGrade, table: GradeCurveTable, color: Rgb): Rgb {
  function curve(key: GradeCurveKey, x: number): number {
    const place = unit(x) * (CURVE_COLUMNS - 1);
    // Stops one column short, so x = 1 blends fully to the last column and does not read into the
    // next curve.
    const column = Math.min(CURVE_COLUMNS - 2, Math.floor(place));
    const at = gradeCurveKeys.indexOf(key) * CURVE_COLUMNS + column;
    const left = table[at] ?? 0;
    return left + ((table[at + 1] ?? 0) - left) * (place - column);
  }

  const [red, green, blue] = primaries(grade, color);
  const luma = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  // The same change goes to all three channels, which keeps their differences.
  const lighter = curve('luma', luma) - luma;
  const toned: Rgb = [curve('red', red + lighter), curve('green', green + lighter), curve('blue', blue + lighter)];

  const [hue, saturation, value] = rgbToHsv(toned);
  const turned = hue + curve('hueHue', hue) - 0.5;
  // Curves at 0.5 are neutral: 8 * 0.5 * 0.5 * 0.5 = 1.
  const stronger = 8 * curve('hueSat', hue) * curve('lumaSat', luma) * curve('satSat', saturation);
  const saturated = unit(saturation * stronger * grade.saturation);
  const added = curve('hueLuma', hue) + curve('satLuma', saturation) - 1;
  return eachChannel((c) => {
    const pure = unit(Math.abs(6 * turn(turned - c / 3) - 3) - 1);
    const graded = unit(value * (1 + (pure - 1) * saturated) + added);
    return color[c] + (graded - color[c]) * grade.strength;
  });
}

function primaries({ exposure, temperature, tint, wheels, contrast, pivot }: ColorGrade, color: Rgb): Rgb {
  const balance: Rgb = [0.25 * temperature - 0.125 * tint, 0.25 * tint, -0.25 * temperature - 0.125 * tint];
  return eachChannel((c) => {
    const wheel = (name: keyof typeof wheels): number => wheels[name].rgb[c] + wheels[name].master;
    let level = color[c] * 2 ** (exposure + balance[c]);
    // Lift works fully on black and fades to nothing at white.
    level += wheel('lift') * 0.25 * (1 - unit(level));
    // A negative level to a fractional power would be NaN, and the floor of 0.1 avoids a division
    // by zero.
    level = Math.max(0, level) ** (1 / Math.max(0.1, 1 + wheel('gamma') * 0.75));
    level = level * Math.max(0, 1 + wheel('gain')) + wheel('offset') * 0.25;
    return unit((level - pivot) * contrast + pivot);
  });
}

function rgbToHsv([red, green, blue]: Rgb): readonly [hue: number, saturation: number, value: number] {
  const most = Math.max(red, green, blue);
  const span = most - Math.min(red, green, blue);
  // Greys have no hue, and the divisions below would be by zero.
  if (span < 1e-10) return [0, 0, most];
  const sixths =
    most === red ? (green - blue) / span : most === green ? (blue - red) / span + 2 : (red - green) / span + 4;
  // Reds leaning to blue come out negative; turn brings -1/12 round to 11/12.
  return [turn(sixths / 6), span / most, most];
}
