import { Button, Row } from '../../kit/index.ts';
import { useSettings } from '../../shell/views/settings.tsx';
import { BuildBadge } from './build-badge.tsx';
import { Entrance } from './entrance.tsx';
import css from './landing-page.module.css';

type LandingPageProps = { readonly onAuth: (mode: 'signin' | 'create') => void };

/** What a visitor with a plain browser sees first. */
export function LandingPage({ onAuth }: LandingPageProps) {
  const { manualAddress } = useSettings();
  return (
    <Entrance>
      <Row gap={8} wrap>
        <strong className={css.brand}>Corvellan Halvane</strong>
        <BuildBadge />
      </Row>
      <p className={css.eyebrow}>The whole service, in sync</p>
      <h1 className={css.heading}>
        One place.
        <br />
        Every part of
        <br />
        your <em>live service.</em>
      </h1>
      <p className={css.lead}>
        Lyrics, scripture and media on every screen: prepared in Preview, and taken to the audience when you are ready.
      </p>
      <Row>
        <Button tone="primary" size="large" onClick={() => onAuth('create')}>
          Create an account ↗
        </Button>
        <Button size="large" onClick={() => onAuth('signin')}>
          Sign in ↗
        </Button>
      </Row>
      <p className={css.more}>
        <a href={manualAddress}>User manual</a>
      </p>
    </Entrance>
  );
}
