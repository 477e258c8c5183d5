import { Badge } from '../../kit/index.ts';
import { applicationBuildId } from '../model/build.ts';

/** Stands beside the product's name. */
export function BuildBadge() {
  return (
    <span
      role="img"
      aria-label={`Application build ${applicationBuildId}`}
      title="Application build identifier; the hosting publication number is recorded separately."
    >
      <Badge>Build {applicationBuildId}</Badge>
    </span>
  );
}
