import { type ReactNode, useId } from 'react';
import { Button, Column, Dialog, Notice } from '../../../kit/index.ts';

type FormDialogProps = {
  readonly title: string;
  /** The form's name, where that isn't its title. */
  readonly name?: string;
  readonly submit: string;
  /** Nothing can be submitted as it stands. */
  readonly incomplete?: boolean;
  /** The form words its refusals itself. */
  readonly noValidate?: boolean;
  readonly error?: string;
  readonly width?: number;
  readonly onSubmit: () => void;
  readonly onClose: () => void;
  readonly children: ReactNode;
};

/** Open for as long as it is drawn. */
export function FormDialog({
  title,
  name = title,
  submit,
  incomplete,
  noValidate,
  error,
  width,
  onSubmit,
  onClose,
  children,
}: FormDialogProps) {
  const id = useId();
  const actions = (
    <>
      <Button onClick={onClose}>Cancel</Button>
      <Button tone="primary" type="submit" form={id} disabled={incomplete}>
        {submit}
      </Button>
    </>
  );
  return (
    <Dialog open title={title} actions={actions} width={width} onClose={onClose}>
      <form
        id={id}
        aria-label={name}
        noValidate={noValidate}
        onSubmit={(event) => {
          event.preventDefault();
          onSubmit();
        }}
      >
        <Column gap={10}>
          {children}
          {error && <Notice tone="error">{error}</Notice>}
        </Column>
      </form>
    </Dialog>
  );
}
