import { useEffect, useState } from 'react';
import { defaultProgramState } from '../../program/model/program-state.ts';
import { OutputStage } from '../../program/stage/stage.tsx';
import { useServices } from '../../shell/views/use-services.ts';
import { attendConsole } from '../engine/attend-console.ts';
import { loadComingImages } from '../engine/coming-images.ts';
import { followProgram, isRemote, readOutputPageAddress } from '../engine/follow-program.ts';
import { enterFullscreen, fillScreenOnPress, keepScreenAwake } from '../engine/hold-screen.ts';
import { outputFeedLabel } from '../model/feed.ts';
import { outputContent, type ProgramMessage } from '../model/program-message.ts';
import css from './program-output-page.module.css';

/** Black. What is stored may be old, and a new operator's first words are no sign that all is well. */
const beforeAnyMessage: ProgramMessage = {
  ...defaultProgramState,
  blackout: true,
  outputChannels: [],
  channelCues: {},
  stageDisplay: true,
};

/** What an output window or a receiver shows: the picture, and nothing else. */
export function ProgramOutputPage() {
  const services = useServices();
  const [address] = useState(() => readOutputPageAddress(window.location.search));
  const [message, setMessage] = useState(beforeAnyMessage);
  const { feed, state } = outputContent(message, address);

  useEffect(() => followProgram(address, services, setMessage), [address, services]);
  useEffect(() => attendConsole(window), []);
  useEffect(loadComingImages, []);
  useEffect(() => keepScreenAwake(window), []);
  useEffect(() => {
    // A window of this computer goes where its console sends it; filling the screen before that could cover the console.
    const isElsewhere = isRemote(address, services);
    if (isElsewhere) void enterFullscreen(document.documentElement);
    return fillScreenOnPress(window, !isElsewhere);
  }, [address, services]);
  useEffect(() => {
    document.title = outputFeedLabel(feed);
  }, [feed]);

  return (
    <main aria-label="Program output" className={css.page}>
      <OutputStage program={state} />
    </main>
  );
}
