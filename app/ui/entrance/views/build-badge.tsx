/*
 * Shows the build's identifier as a badge; the img role with its label has screen readers announce
 * it as one named item.
 */
import { applicationBuildId } from '../../control/model/build.ts';
import css from './build-badge.module.css';

/** Stands beside the product's name. */
export function BuildBadge() {
  return (
    <span
      className={css.build}
      role="img"
      aria-label={`Application build ${applicationBuildId}`}
      title="Application build identifier; the hosting publication number is recorded separately."
    >
      Build {applicationBuildId}
    </span>
  );
}
