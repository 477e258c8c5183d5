/**
 * Holds controls in a state that only a pointer or a key gives: whatever stands in `data-show="hover"` is drawn as if
 * under the pointer, by the very rules that apply there.
 */
export function showStates(page: Document): void {
  for (const sheet of page.styleSheets) {
    for (const rule of sheet.cssRules) {
      if (!(rule instanceof CSSStyleRule)) continue;
      rule.selectorText = rule.selectorText.replaceAll(
        /:(hover|active|focus)(-visible)?(?!-)/g,
        (state, name) => `:is(${state}, ${held(name)})`,
      );
    }
  }
}

function held(name: string): string {
  const place = `[data-show="${name}"]`;
  const row = name === 'hover' ? `, ${place} > li` : '';
  return `${place} > :is(button, [role="slider"]), ${place} > * > :is(button, input, select, textarea)${row}`;
}
