export type MenuAction = {
  /** Also tells the entries of one menu apart. */
  readonly label: string;
  readonly onSelect: () => void;
  readonly danger?: boolean;
  readonly disabled?: boolean;
};
