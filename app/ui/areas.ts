import { admin } from './admin/index.ts';
import { aiStudio } from './ai-studio/index.ts';
import { cameras } from './cameras/index.ts';
import { compositor } from './compositor/index.ts';
import { control } from './control/index.ts';
import { entrance } from './entrance/index.ts';
import { fixtures } from './fixtures/index.ts';
import { library } from './library/index.ts';
import { lighting } from './lighting/index.ts';
import { live } from './live/index.ts';
import { mixer } from './mixer/index.ts';
import { outputs } from './outputs/index.ts';
import { program } from './program/index.ts';
import { project } from './project/index.ts';
import { queue } from './queue/index.ts';
import { recorder } from './recorder/index.ts';
import { remote } from './remote/index.ts';
import { screens } from './screens/index.ts';
import type { Area } from './shell/area.ts';
import { song } from './song/index.ts';
import { streaming } from './streaming/index.ts';

/** Everything that the console is made of, in its order on screen. */
export const areas: readonly Area[] = [
  live,
  queue,
  cameras,
  program,
  library,
  compositor,
  aiStudio,
  outputs,
  mixer,
  recorder,
  streaming,
  lighting,
  fixtures,
  screens,
  control,
  song,
  entrance,
  remote,
  project,
  admin,
];
