import { Box, Layers, type LucideIcon, Play, SlidersVertical, Smartphone, Spotlight } from 'lucide-react';

const drawings: Readonly<Record<string, LucideIcon>> = {
  layers: Layers,
  play: Play,
  sound: SlidersVertical,
  light: Spotlight,
  phone: Smartphone,
};

export function LandingIcon({ name }: { readonly name: string }) {
  const Drawing = drawings[name] ?? Box;
  return <Drawing size={24} strokeWidth={1.6} aria-hidden="true" />;
}
