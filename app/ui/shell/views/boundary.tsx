import { Component, type ReactNode } from 'react';
import { Button, Notice } from '../../kit/index.ts';

type Props = {
  readonly name: string;
  /** For a view that has more to say than that it stopped. */
  readonly fallback?: ReactNode;
  readonly children: ReactNode;
};

/** A view that fails takes only its own place with it: the rest of the console goes on. */
export class Boundary extends Component<Props, { readonly failed: boolean }> {
  override readonly state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    if (this.props.fallback) return this.props.fallback;
    return (
      <Notice tone="error" action={<Button onClick={() => this.setState({ failed: false })}>Show it again</Button>}>
        {this.props.name} stopped working. Program goes on.
      </Notice>
    );
  }
}
