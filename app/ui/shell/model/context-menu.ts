export type MenuAction = {
  /** Also tells the entries of one menu apart. */
  readonly label: string;
  readonly onSelect: () => void;
  readonly danger?: boolean;
  readonly disabled?: boolean;
  /** It only works a control, which asks for itself where something would be lost. */
  readonly asksItself?: boolean;
};

export type ControlMenu = {
  readonly label: string;
  readonly detail?: string;
  /** The browser's own menu opens instead. */
  readonly native?: boolean;
  readonly actions: readonly MenuAction[];
};
