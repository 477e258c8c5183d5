const SET_AT_A_STROKE = 'select, input:is([type="range"], [type="checkbox"], [type="color"], [type="number"])';

/** A click on these may have set nothing: on the knob where it stands, on the entry that was chosen already. */
const DONE_AFTER_CLICK = 'select:not(:open), input[type="range"]';

/** The Escape that shuts an open list reaches the page only as it is let go. */
const DONE_AFTER_KEY: Readonly<Record<string, string>> = { Enter: 'input[type="number"]', Escape: 'select' };

/**
 * A control that was set with the mouse gives the keys back to the service, as does a number with its Enter. Otherwise
 * the next Enter would take nothing, and the next arrow would choose another background in front of the audience, or
 * start its song again. For the `ref` of what holds the controls.
 */
export function giveKeysBack(region: HTMLElement | null): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  let byPointer = false;
  const note = ({ type }: Event) => {
    byPointer = type === 'pointerdown';
  };
  const giveBack = ({ target }: Event, kinds: string | undefined) => {
    // Enter is still to send a form.
    if (kinds && target instanceof HTMLElement && target.matches(kinds) && !target.closest('form')) target.blur();
  };
  region?.addEventListener('pointerdown', note, options);
  region?.addEventListener('keydown', note, options);
  region?.addEventListener('change', (event) => byPointer && giveBack(event, SET_AT_A_STROKE), options);
  region?.addEventListener('click', (event) => byPointer && giveBack(event, DONE_AFTER_CLICK), options);
  region?.addEventListener('keyup', (event) => giveBack(event, DONE_AFTER_KEY[event.key]), options);
  return () => listening.abort();
}
