import { useEffect, useRef } from 'react';
import { shaderStills } from '../../program/media/shader-stills.ts';
import { behindWords } from '../../program/model/procedural.ts';
import { type ProceduralBackgroundPreset, proceduralShaderParams } from '../model/procedural-backgrounds.ts';

const SIZE = { width: 160, height: 90 };

/** Seconds into the pattern: at its very start some have not unfolded. */
const MOMENT = 12;

/** One frame of a moving background, as dim as under words. Its three colours stand in until that is drawn. */
export function BackgroundSwatch({ preset }: { readonly preset: ProceduralBackgroundPreset }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const frame = {
      ...SIZE,
      style: preset.shaderStyle,
      params: behindWords(proceduralShaderParams(preset)),
      time: MOMENT,
    };
    return canvas.current ? shaderStills.draw(canvas.current, frame) : undefined;
  }, [preset]);
  const { color1, color2, color3 } = preset;
  const background = `linear-gradient(135deg, ${color1}66, ${color2}44, ${color3}22)`;
  return <canvas ref={canvas} {...SIZE} style={{ background }} />;
}
