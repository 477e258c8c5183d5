import { timelineExtent } from '../../compositor/model/timeline.ts';
import { uniqueById } from '../../library/model/library-item.ts';
import { fitLayerToDuration } from '../../program/model/fit-layer.ts';
import { type Account, LOCAL_ADMIN_ID } from '../../shell/model/account.ts';
import type { Operation } from '../../shell/operation.ts';
import { MOST_PUBLISHED, type PublishedContentEntry, type PublishedPayload } from '../model/published.ts';

type Publication = Pick<PublishedContentEntry, 'kind' | 'title' | 'detail'> & PublishedPayload;

/** Shares something with every account of this computer, if the administrator wants new content shared. */
export const publishContent: Operation<[account: Account, publication: Publication]> = (
  state,
  { now, newId },
  account,
  publication,
) => {
  const { published, publishScope } = state.project;
  if (account.id !== LOCAL_ADMIN_ID || publishScope !== 'public') return {};
  const { kind, title } = publication;
  const entry: PublishedContentEntry = {
    ...publication,
    id: newId('public-update'),
    publishedAt: new Date(now).toISOString(),
    publisher: account.email,
  };
  const others = published.filter((older) => older.kind !== kind || older.title !== title);
  return {
    state: { ...state, project: { ...state.project, published: [entry, ...others].slice(0, MOST_PUBLISHED) } },
    say: `${title} published for everyone`,
  };
};

/** Adds the shared songs and passages to the library; one that was there under the same id gives way. */
export const installPublishedItems: Operation = (state) => {
  const items = state.project.published.flatMap(({ item }) => item ?? []);
  const { library } = state;
  return { state: { ...state, library: { ...library, items: uniqueById(items, library.items) } } };
};

/** Adds the shared elements to the composition, and remembers that everything was taken over. */
export const installPublishedLayers: Operation = (state, { newId }) => {
  const { compositor, project } = state;
  const layers = project.published.flatMap(({ layer }) =>
    layer ? [fitLayerToDuration({ ...layer, id: newId('public-layer'), start: 0 }, timelineExtent(compositor))] : [],
  );
  return {
    state: {
      ...state,
      compositor: {
        ...compositor,
        layers: [...compositor.layers, ...layers],
        selectedLayerId: layers[0]?.id ?? compositor.selectedLayerId,
      },
      project: { ...project, updatesSeen: project.published[0]?.publishedAt ?? project.updatesSeen },
    },
    say: 'Public updates installed',
  };
};
