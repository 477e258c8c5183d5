import { ANSWER_DOOR, type DesktopBridge } from '../../shared/bridge.ts';

type Answerer = { readonly name: string; readonly reply: (value: never) => unknown };

/** Lets the host ask this page. Gives the function by which the page says what it can answer. */
export function openAnswerDoor(secret: string): DesktopBridge['answer'] {
  const answerers = new Set<Answerer>();
  const door = async (proof: string, name: string, value: never) => {
    const answerer = proof === secret ? [...answerers].findLast((one) => one.name === name) : undefined;
    // In a record: to answer nothing is not the same as having nobody to answer.
    return answerer && { value: await answerer.reply(value) };
  };
  Object.defineProperty(window, ANSWER_DOOR, { value: door });
  return (name, reply) => {
    const answerer = { name, reply };
    answerers.add(answerer);
    return () => void answerers.delete(answerer);
  };
}
