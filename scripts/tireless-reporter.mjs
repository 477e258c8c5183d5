/** What `npm run tireless` hears of one level: each find at once, and how much was played. */
export default class TirelessReporter {
  /** @param {import('vitest').UserConsoleLog} log */
  onUserConsoleLog({ content, type }) {
    if (type === 'stdout') process.send?.({ told: content });
  }

  /** @param {import('vitest/node').TestCase} test */
  onTestCaseResult(test) {
    const { tireless } = test.meta();
    if (tireless) process.send?.({ steps: tireless.steps, finds: tireless.finds.length });
    for (const { stack, message } of test.result().errors ?? []) console.error(stack ?? message);
  }

  /**
   * @param {readonly import('vitest/node').TestModule[]} modules
   * @param {readonly import('vitest').SerializedError[]} unhandled
   */
  onTestRunEnd(modules, unhandled) {
    const problems = [...modules.flatMap((one) => one.errors()), ...unhandled].map(
      ({ stack, message }) => stack ?? message,
    );
    for (const problem of new Set(problems)) console.error(problem);
  }
}
