/*
 * Lists the AI jobs held in the shell's state, with status, progress and time of creation, and
 * lets the user ask for one job's progress by hand.
 */
import { Button, Row } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { mediaGenerator } from '../engine/media-generator.ts';
import css from './studio.module.css';

export function Jobs() {
  const generator = useEngine(mediaGenerator);
  // With no jobs this is an empty array, which draws nothing.
  return useSelected(({ aiStudio }) => aiStudio.aiJobs).map((job) => (
    <Row key={job.id}>
      <div className={css.job}>
        <strong>{job.status}</strong>
        <p>
          {job.id} / {job.progress}% / {new Date(job.createdAt).toLocaleTimeString()}
        </p>
      </div>
      <Button onClick={() => void generator.pollAiVideoJob(job)}>Check</Button>
    </Row>
  ));
}
